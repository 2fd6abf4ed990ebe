import {
  type AccountOperationContext,
  type AuthService,
  runWithAccountOperation,
  runWithoutAccount,
} from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { CodedError } from '#shared/coded-error.ts';

export interface AccountStoreHandle {
  readonly dataStore: DataStore;
  readonly storageRoot: string;
  /** The last writes. When they fail, the store stays open and goes on as before. */
  finish?(): Promise<void>;
  close(): Promise<void>;
}

export type OpenAccountStore = (
  accountId: string | null,
  auth: AuthService | null,
) => Promise<AccountStoreHandle>;

export interface RunOptions {
  /**
   * For the last saves of open editors and the stopping of a recording. They go through until the store really
   * closes, although the cloud has ended the session or the account is being left: else what the user just wrote or
   * said would be lost.
   */
  readonly lastSave?: boolean;
}

/**
 * Whether an account's notes stay open to everything although the cloud has ended the session: while it is on screen or
 * being recorded into.
 */
export type OutlivesSession = (accountId: string) => boolean;

interface Entry {
  readonly auth: AuthService | null;
  readonly opening: Promise<AccountStoreHandle>;
  acceptingOperations: boolean;
  /** From here on not even a last save gets in. */
  storeIsClosing: boolean;
  /** Runs in progress and holds not yet released. */
  activeOperations: number;
  drained: (() => void) | null;
  closing: Promise<void> | null;
  /** Replaced when the store stays open after all. */
  leaving: AbortController;
}

const unavailable = () => new CodedError('account_store_unavailable', 'Account store is unavailable');

/**
 * The open stores: one for each signed-in account, and one for the signed-out device (account id null). All work on
 * an account's data runs inside its store's context; a store closes only once that work has ended.
 */
export class AccountStoreRegistry {
  readonly #openStore: OpenAccountStore;
  readonly #outlivesSession: OutlivesSession;
  readonly #entries = new Map<string | null, Entry>();
  #closed = false;

  constructor(openStore: OpenAccountStore, outlivesSession: OutlivesSession = () => false) {
    this.#openStore = openStore;
    this.#outlivesSession = outlivesSession;
  }

  /** Opens the store, or waits for it when it is opening or open. One that is closing closes first. */
  async open(accountId: string | null, auth: AuthService | null): Promise<void> {
    if (this.#closed) throw new Error('Account stores are closed');
    const matches = accountId === null ? auth === null : auth?.getCurrentUserId() === accountId;
    if (!matches) throw new Error('Account store authentication mismatch');

    const existing = this.#entries.get(accountId);
    if (existing) {
      if (!existing.acceptingOperations) {
        await this.closeAccount(accountId);
        return this.open(accountId, auth);
      }
      if (existing.auth !== auth) throw new Error('Account store authentication changed');
      await existing.opening;
      return;
    }

    const entry: Entry = {
      auth,
      // Outside the caller's account: what the store starts would otherwise run in it for good.
      opening: runWithoutAccount(async () => {
        await undefined;
        return this.#openStore(accountId, auth);
      }),
      acceptingOperations: true,
      storeIsClosing: false,
      activeOperations: 0,
      drained: null,
      closing: null,
      leaving: new AbortController(),
    };
    this.#entries.set(accountId, entry);
    try {
      await entry.opening;
    } catch (error) {
      this.#forget(accountId, entry);
      throw error;
    }
  }

  isOpen(accountId: string | null): boolean {
    return this.#acceptsOperations(this.#entries.get(accountId));
  }

  /** Runs work inside the account's store, which has to be open or opening. */
  async run<T>(accountId: string | null, work: () => T | Promise<T>, options: RunOptions = {}): Promise<T> {
    const entry = this.#entries.get(accountId);
    const accepts = options.lastSave ? entry && !entry.storeIsClosing : this.#acceptsOperations(entry);
    if (!entry || !accepts) throw unavailable();
    this.#requireSession(accountId, entry, options);

    entry.activeOperations += 1;
    try {
      const store = await entry.opening;
      this.#requireSession(accountId, entry, options);
      return await runWithAccountOperation(this.#contextOf(accountId, entry, store, options), work);
    } finally {
      endOperation(entry);
    }
  }

  /**
   * Refuses new work, waits for the running work, then closes this store. Never to be awaited from inside work of the
   * same account, which would wait for itself.
   */
  closeAccount(accountId: string | null): Promise<void> {
    const entry = this.#entries.get(accountId);
    if (!entry) return Promise.resolve();
    entry.closing ??= this.#close(accountId, entry);
    return entry.closing;
  }

  /** Closes every store, for good. */
  async close(): Promise<void> {
    this.#closed = true;
    const results = await Promise.allSettled([...this.#entries.keys()].map((id) => this.closeAccount(id)));
    const failures = results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []));
    if (failures.length > 0) throw new AggregateError(failures, 'Failed to close account stores');
  }

  async #close(accountId: string | null, entry: Entry): Promise<void> {
    entry.acceptingOperations = false;
    entry.leaving.abort();
    try {
      // A last save may come in while the work drains.
      while (entry.activeOperations > 0) {
        await new Promise<void>((resolve) => {
          entry.drained = resolve;
        });
      }
      entry.storeIsClosing = true;
      const store = await entry.opening.catch(() => null);
      await runWithoutAccount(async () => store?.finish?.()).catch((error) => {
        entry.storeIsClosing = false;
        entry.acceptingOperations = true;
        entry.leaving = new AbortController();
        throw error;
      });
      await runWithoutAccount(() => store?.close());
      this.#forget(accountId, entry);
    } catch (error) {
      entry.closing = null;
      throw error;
    }
  }

  #contextOf(
    accountId: string | null,
    entry: Entry,
    store: AccountStoreHandle,
    options: RunOptions,
  ): AccountOperationContext {
    // The account may have been closed and opened again; old work must not get into the new store.
    const isCurrent = () => this.#entries.get(accountId) === entry;
    return {
      accountId,
      dataStore: store.dataStore,
      storageRoot: store.storageRoot,
      auth: entry.auth,
      retainStore: () => {
        if (!isCurrent() || !this.#acceptsOperations(entry) || !this.#hasAccess(accountId, entry)) {
          throw unavailable();
        }
        entry.activeOperations += 1;
        let held = true;
        return () => {
          if (held) endOperation(entry);
          held = false;
        };
      },
      runBackground: async (work) => {
        if (!isCurrent()) throw unavailable();
        return this.run(accountId, work, options);
      },
      // Work that goes on after a sign-out that failed may be long again.
      get leaving() {
        return entry.leaving.signal;
      },
    };
  }

  /** Somebody else's session never opens an account. */
  #hasAccess(accountId: string | null, { auth }: Entry, { lastSave = false }: RunOptions = {}): boolean {
    if (accountId === null) return true;
    const userId = auth?.getCurrentUserId() ?? null;
    return userId === accountId || (userId === null && (lastSave || this.#outlivesSession(accountId)));
  }

  #requireSession(accountId: string | null, entry: Entry, options: RunOptions): void {
    if (!this.#hasAccess(accountId, entry, options)) throw new Error('Account store requires authentication');
  }

  #acceptsOperations(entry: Entry | undefined): boolean {
    return entry?.acceptingOperations === true && !this.#closed;
  }

  #forget(accountId: string | null, entry: Entry): void {
    if (this.#entries.get(accountId) === entry) this.#entries.delete(accountId);
  }
}

function endOperation(entry: Entry): void {
  entry.activeOperations -= 1;
  if (entry.activeOperations > 0) return;
  entry.drained?.();
  entry.drained = null;
}
