import { hash } from 'node:crypto';

/** The store of the signed-out device, in the folder of databases; each account's store stands beside it. */
export const DEFAULT_ACCOUNT_STORE_FILENAME = 'synced_notes.db';

/** `notes.db` becomes `notes.account-ba7816bf8f01cfea.db`; without a user it stays. */
export function accountStoreFilename(base: string, userId: string | null | undefined): string {
  if (!userId) return base;
  const mark = `.account-${hash('sha256', userId).slice(0, 16)}`;
  const dot = base.lastIndexOf('.');
  return dot > 0 ? base.slice(0, dot) + mark + base.slice(dot) : base + mark;
}

/** What the names of all files of an account's store have in common. */
export function accountMarkOf(storeFile: string): string {
  const mark = /\.account-[0-9a-f]{16}/.exec(storeFile)?.[0];
  if (!mark) throw new Error(`${storeFile} belongs to no account`);
  return mark;
}

/** Also of an account that nobody remembers; copies and what was put aside as damaged lie beside it. */
export function isAccountStoreFile(base: string, name: string): boolean {
  const mark = /\.account-[0-9a-f]{16}/.exec(name)?.[0];
  return mark !== undefined && name.replace(mark, '') === base;
}

/** The folder of an account's stored files: its own for every account of every cloud; null is the signed-out device. */
export function accountStorageKey(apiBaseUrl: string, accountId: string | null): string {
  return hash('sha256', JSON.stringify([apiBaseUrl.replace(/\/+$/, ''), accountId])).slice(0, 32);
}
