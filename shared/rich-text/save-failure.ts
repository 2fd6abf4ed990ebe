const DISK_FULL = /disk is full|ENOSPC|SQLITE_FULL|no space left/i;

/** The text that tells why a note could not be saved; `lookup` reads the `memo` texts. */
export function saveFailureMessage(
  error: unknown,
  lookup: (key: 'saveFailedDiskFull' | 'saveFailed') => string,
): string {
  let reason = '';
  if (error instanceof Error) reason = `${error.name} ${error.message}`;
  else if (typeof error === 'string') reason = error;
  return lookup(DISK_FULL.test(reason) ? 'saveFailedDiskFull' : 'saveFailed');
}
