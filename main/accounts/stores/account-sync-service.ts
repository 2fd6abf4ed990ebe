import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { safeBroadcast } from '#bridge/server/events.ts';
import { openAccountDatabase } from '#main/database/account-database.ts';
import type { CareOptions } from '#main/database/copies/care.ts';
import { getDatabasePaths, STORED_FILE_KINDS } from '#main/database/paths.ts';
import { invalidateRecordingPlayback } from '#main/database/recording-playback.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';
import { DESKTOP_SYNC_WATCHED_TABLE_NAMES } from '#main/foundation/records/watched-tables.ts';
import { captureError } from '#main/telemetry/error-reports.ts';
import { CodedError } from '#shared/coded-error.ts';
import { Emitter } from '#shared/emitter.ts';
import { LocalDataRemoval, type RemovalNeeds } from '../removal/local-data-removal.ts';
import type { AccountAuthServices, AuthService } from '../sign-in/auth-service.ts';
import { accountStorageKey, accountStoreFilename, DEFAULT_ACCOUNT_STORE_FILENAME } from './store-files.ts';
import { type AccountStoreHandle, AccountStoreRegistry, type RunOptions } from './store-registry.ts';

/** Where the notes of an account are, and who looks for them. */
export interface PlaceOfNotes {
  readonly accountId: string;
  readonly auth: AuthService;
  readonly file: string;
  readonly storageRoot: string;
  /** Works inside the account, once the notes are open. */
  run<T>(work: () => T | Promise<T>): Promise<T>;
}

export interface OpenedNotes {
  readonly dataStore: DataStore;
  close(): Promise<void>;
}

export interface AccountSyncOptions {
  /** The notes on screen are now these; whatever names no account works with them. */
  onDataStoreChanged(dataStore: DataStore): void;
  /** Lets windows save what the user typed last. */
  flushWindows(): Promise<unknown>;
  /** Whose notes a recording runs into; undefined while none does. */
  recordingAccount(): string | null | undefined;
  /** Ends long work in notes that are about to close, which would otherwise wait for it. */
  endLongWork(accountId: string): Promise<void>;
  /** Stores what is still being written in an account whose notes are about to close; they stay open when it fails. */
  finishWriting(accountId: string | null, options: LeaveOptions): Promise<void>;
  /** Opens the notes of an account with what keeps them in sync; absent, they stay on this device. */
  openNotes?(place: PlaceOfNotes): Promise<OpenedNotes>;
  /** Notes are opening; whatever must be settled before anybody writes into them. Never fails. */
  prepareNotes?(accountId: string | null, dataStore: DataStore): Promise<void>;
  /** Absent where nothing is ever removed. */
  readonly removal?: RemovalNeeds;
  /** Looks after the notes while they are open. */
  readonly care?: CareOptions;
}

export interface LeaveOptions {
  /** The user knows what can't be saved, and has given it up. */
  mayLoseText?: boolean;
}

type AccountId = string | null;

/**
 * Owns the notes of every account: those of all signed-in accounts are open, and those of one account, or of the device
 * itself (null), are on screen.
 */
export class AccountSyncService {
  readonly #accounts: AccountAuthServices;
  readonly #options: AccountSyncOptions;
  readonly #stores: AccountStoreRegistry;
  readonly #dataStores = new Map<AccountId, DataStore>();
  readonly #unopened = new Set<string>();
  /** Signed in, but not on screen: the start doesn't wait for their notes. */
  readonly #openedLater = new Set<string>();
  readonly #leaving = new Map<AccountId, LeaveOptions>();
  readonly #events = new Emitter<{ selected: undefined }>();
  readonly #removal: LocalDataRemoval | null;
  #tending: (() => Promise<void>) | null = null;
  #selectedAccountId: AccountId = null;

  constructor(accounts: AccountAuthServices, options: AccountSyncOptions) {
    this.#accounts = accounts;
    this.#options = options;
    this.#removal = options.removal
      ? new LocalDataRemoval(accounts.store, options.removal, (accountId) => this.#stores.isOpen(accountId))
      : null;
    this.#stores = new AccountStoreRegistry(
      (accountId) => this.#openStore(accountId),
      (accountId) => accountId === this.#selectedAccountId || accountId === options.recordingAccount(),
    );
  }

  /** The account on screen; null is the device. */
  get selectedUserId(): AccountId {
    return this.#selectedAccountId;
  }

  /** Accounts that are signed in, but whose notes could not be opened. */
  get unopenedAccounts(): ReadonlySet<string> {
    return this.#unopened;
  }

  /** Only the notes of the device itself may stop the start. */
  async initializeStore(): Promise<void> {
    const { store } = this.#accounts;
    await this.#stores.open(null, null);
    const selected = store.selectedUserId;
    for (const { user, hasSession } of store.listAccounts()) {
      if (hasSession && user.id !== selected) this.#openedLater.add(user.id);
    }
    if (selected !== null) await this.#open(selected).catch(() => {});
    if (selected !== null && !this.#stores.isOpen(selected)) store.selectAccount(null);
    this.#selectedAccountId = store.selectedUserId;
    this.publishSelection();
  }

  async run<T>(accountId: AccountId, work: () => T | Promise<T>, options?: RunOptions): Promise<T> {
    if (accountId !== null && this.#openedLater.has(accountId)) await this.#open(accountId);
    return this.#stores.run(accountId, work, options);
  }

  /** Other notes are on screen now. */
  onSelected(listener: () => void): () => void {
    return this.#events.on('selected', listener);
  }

  /** Also while another one is on screen. */
  openAccount(accountId: string): Promise<void> {
    return this.#open(accountId);
  }

  /** In the account on screen. */
  runSelected<T>(work: () => T | Promise<T>, options?: RunOptions): Promise<T> {
    return this.run(this.#selectedAccountId, work, options);
  }

  getDataStore(): DataStore | null {
    return this.#dataStores.get(this.#selectedAccountId) ?? null;
  }

  isRemoved(accountId: string): boolean {
    return this.#removal?.isRemoved(accountId) ?? false;
  }

  /** Of an account that has signed out. False when the user would rather keep its notes here. */
  async removeLocalData(
    ...[accountId, confirm, trash]: Parameters<LocalDataRemoval['remove']>
  ): Promise<boolean> {
    if (!this.#removal) throw new CodedError('local_data_missing');
    return this.#removal.remove(accountId, confirm, trash);
  }

  /** Opens what the start has left closed, and runs the work in all notes, now and whenever some open. */
  async tendStores(work: () => Promise<void>): Promise<void> {
    this.#tending = work;
    await Promise.all([...this.#dataStores.keys()].map((accountId) => this.#tend(accountId)));
    for (const accountId of this.#openedLater) await this.#open(accountId).catch(() => {});
    await this.#finishRemovals();
  }

  /** What a crash has left of them. Accounts that are signed in have had theirs looked after when they opened. */
  async #finishRemovals(): Promise<void> {
    for (const { user } of this.#accounts.store.listAccounts()) {
      try {
        if (!this.#stores.isOpen(user.id)) this.#removal?.recover(user.id);
        await this.#removal?.finish(user.id);
      } catch (error) {
        console.error('[Accounts] A removal of local data stays half done:', error);
      }
    }
  }

  async selectAccount(accountId: AccountId): Promise<void> {
    // It would stay on screen when its session ends.
    if (this.#leaving.has(accountId)) throw new Error('The account is being left');
    await this.#open(accountId);
    await this.run(accountId, () => {
      this.#accounts.store.selectAccount(accountId);
      this.#show(accountId);
    });
  }

  /** Tells everybody whose notes are on screen, in one step: no request of a window comes in between. */
  publishSelection(): void {
    invalidateRecordingPlayback();
    const dataStore = this.getDataStore();
    if (!dataStore) throw new Error('Selected account data store is unavailable');
    this.#options.onDataStoreChanged(dataStore);
    this.#events.emit('selected', undefined);
    const accountId = this.#selectedAccountId;
    safeBroadcast('accounts:changed', { selectedAccountId: accountId });
    safeBroadcast('desktopSync:storeChanged', { accountId, tables: [...DESKTOP_SYNC_WATCHED_TABLE_NAMES] });
  }

  /** After a sign-in, which has selected the account. */
  async activateAuthenticatedProfile(): Promise<void> {
    const { store } = this.#accounts;
    const { selectedUserId } = store;
    if (selectedUserId === null) return;
    try {
      await this.selectAccount(selectedUserId);
    } catch (error) {
      // Else signing out would end the session of an account that isn't on screen.
      store.selectAccount(this.#selectedAccountId);
      throw error;
    }
  }

  /** Its notes stay on this device for the next sign-in. Never to be awaited from inside work of the account. */
  async leaveAccount(accountId: string, options: LeaveOptions = {}): Promise<void> {
    this.#leaving.set(accountId, options);
    this.#openedLater.delete(accountId);
    try {
      if (accountId === this.#selectedAccountId) {
        await this.#open(null);
        if (accountId === this.#selectedAccountId) this.#show(null);
        // The screen has changed only now, and the user may have typed until then.
        await this.#options.flushWindows();
      }
      await this.#options.endLongWork(accountId);
      await this.#stores.closeAccount(accountId);
    } finally {
      this.#leaving.delete(accountId);
    }
  }

  async close(): Promise<void> {
    await this.#stores.close();
  }

  #show(accountId: AccountId): void {
    this.#selectedAccountId = accountId;
    this.publishSelection();
  }

  async #open(accountId: AccountId): Promise<void> {
    try {
      await this.#stores.open(accountId, accountId === null ? null : this.#accounts.get(accountId));
    } catch (error) {
      if (accountId !== null) this.#unopened.add(accountId);
      captureError(error, { failed_to_open: 'account_store' });
      console.error('[Accounts] The notes of an account could not be opened:', error);
      throw error;
    } finally {
      if (accountId !== null) this.#openedLater.delete(accountId);
    }
    if (accountId !== null) this.#unopened.delete(accountId);
  }

  async #tend(accountId: AccountId): Promise<void> {
    if (!this.#tending) return;
    await this.run(accountId, this.#tending).catch((error) =>
      console.error('[Accounts] Notes could not be looked after:', error),
    );
  }

  async #openStore(accountId: AccountId): Promise<AccountStoreHandle> {
    const handle = accountId === null ? openDeviceStore() : await this.#openAccountStore(accountId);
    await this.#options.prepareNotes?.(accountId, handle.dataStore);
    this.#dataStores.set(accountId, handle.dataStore);
    // Here, and so once, however many wait for the notes.
    void this.#tend(accountId);
    return {
      ...handle,
      finish: () => this.#options.finishWriting(accountId, this.#leaving.get(accountId) ?? {}),
      close: async () => {
        await handle.close();
        this.#dataStores.delete(accountId);
      },
    };
  }

  async #openAccountStore(accountId: string): Promise<AccountStoreHandle> {
    // What was to be removed must not go once there is something new.
    this.#removal?.recover(accountId);
    await this.#removal?.finish(accountId);
    const { dbDir, storageDir } = getDatabasePaths();
    const key = accountStorageKey(this.#accounts.store.apiBaseUrl, accountId);
    const storageRoot = path.join(storageDir, 'stores', key);
    for (const kind of STORED_FILE_KINDS) mkdirSync(path.join(storageRoot, kind), { recursive: true });
    const file = path.join(dbDir, accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, accountId));
    const { openNotes, care } = this.#options;
    const run: PlaceOfNotes['run'] = (work) => this.run(accountId, work);
    const notes = openNotes
      ? await openNotes({ accountId, auth: this.#accounts.get(accountId), file, storageRoot, run })
      : await openAccountDatabase(file, accountId, care);
    return { ...notes, storageRoot };
  }
}

/** The device's notes and files stay where they always were. */
function openDeviceStore(): AccountStoreHandle {
  return {
    dataStore: deviceDataStore,
    storageRoot: getDatabasePaths().storageDir,
    // The database itself stays open: it is closed last of all.
    close: () => deviceDataStore.writesSettled(),
  };
}
