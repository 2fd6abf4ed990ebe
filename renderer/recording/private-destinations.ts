import type { AccountSummary } from '#bridge/contract/accounts.ts';
import type { PrivateNoteDestination } from '#bridge/contract/app.ts';

/** Where a recording goes that is started outside a note: to the own notes of an account, or of this device. */

const STORAGE_KEY = 'orvo.recordingDestination';

/** The same for two destinations exactly when they are the same notes. */
export const destinationKey = ({ accountId }: PrivateNoteDestination): string => JSON.stringify(accountId);

export function listPrivateDestinations(accounts: readonly AccountSummary[]): PrivateNoteDestination[] {
  const signedIn = accounts.filter(({ hasSession }) => hasSession);
  return [...signedIn.map(({ id }) => ({ accountId: id })), { accountId: null }];
}

export function findDestination(
  options: readonly PrivateNoteDestination[],
  wanted: PrivateNoteDestination | null,
): PrivateNoteDestination | undefined {
  return options.find((option) => wanted && destinationKey(option) === destinationKey(wanted));
}

/** For the next one, in any window. */
export function rememberRecordingDestination(destination: PrivateNoteDestination): void {
  localStorage.setItem(STORAGE_KEY, JSON.stringify(destination));
}

export function readRecordingDestination(): PrivateNoteDestination | null {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null');
    const { accountId } = stored as PrivateNoteDestination;
    return accountId === null || (typeof accountId === 'string' && accountId !== '') ? { accountId } : null;
  } catch {
    return null;
  }
}
