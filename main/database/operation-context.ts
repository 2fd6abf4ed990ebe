import { AsyncLocalStorage } from 'node:async_hooks';
import { CodedError } from '#shared/coded-error.ts';
import type { DataStore } from './store/data-store.ts';

/** The account-bound session that signs requests; the accounts room implements it. */
export interface AuthService {
  getCurrentUserId(): string | null;
}

/** Names the account that the running work belongs to. */
export interface AccountOperationContext {
  /** Null names the store of the signed-out device. */
  readonly accountId: string | null;
  readonly dataStore: DataStore;
  readonly storageRoot: string;
  readonly auth: AuthService | null;
  /** Keeps the store open for work that outlives this call; absent when the context was made by hand. */
  readonly retainStore?: () => () => void;
  readonly runBackground?: <T>(work: () => T | Promise<T>) => Promise<T>;
  /** The user is leaving the account and waits for its work: what may take long and can be done again ends now. */
  readonly leaving?: AbortSignal;
}

const running = new AsyncLocalStorage<AccountOperationContext | undefined>();

export function getAccountOperationContext(): AccountOperationContext | undefined {
  return running.getStore();
}

export function runWithAccountOperation<T>(context: AccountOperationContext, work: () => T): T {
  return running.run(context, work);
}

export function runWithoutAccount<T>(work: () => T): T {
  return running.run(undefined, work);
}

/** Detached work in the same account; callers handle the failure of the promise themselves. */
export async function runAccountBackgroundOperation<T>(work: () => T | Promise<T>): Promise<T> {
  const context = running.getStore();
  if (!context) return work();
  if (!context.runBackground)
    throw new CodedError('account_store_unavailable', 'Account store is unavailable');
  return context.runBackground(work);
}
