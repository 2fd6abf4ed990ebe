const SQLITE_FULL = 13;
/** The index beside the notes' log could not be made any longer. */
const SQLITE_IOERR_SHMSIZE = 4874;

/** Whether room on the disk would have helped. SQLite has codes of its own for that. */
export function isDiskFull(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { code, errcode = 0, cause } = error as { code?: string; errcode?: number; cause?: unknown };
  if (code === 'ENOSPC' || code === 'EDQUOT') return true;
  // The lowest byte is the kind of an error, the others tell more about it.
  return (errcode & 0xff) === SQLITE_FULL || errcode === SQLITE_IOERR_SHMSIZE || isDiskFull(cause);
}
