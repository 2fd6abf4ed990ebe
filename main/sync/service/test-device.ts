/*
 * Builds a signed-in device for sync tests out of real parts: a started cloud, a test program,
 * database files and a `DesktopSyncService`. `createTestDevice` sets them up in order of need and
 * keeps the running service in one variable, which `run`, the getters and the note helpers read
 * anew at every call, so they go on working after `restart`. `addOtherDevice` derives a second
 * device from the first: the same account and cloud, but a store file and a storage folder of its
 * own. Whoever makes devices must close the second service before `remove`, which stops the shared
 * cloud.
 */
import { mkdirSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { DesktopSyncClaimState } from '#bridge/contract/desktop-sync.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { accountStoreFilename, DEFAULT_ACCOUNT_STORE_FILENAME } from '#main/accounts/stores/store-files.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { DesktopSyncClaimStateStore } from '../claim/claim-state.ts';
import { DESKTOP_SYNC_SETTINGS } from '../settings.ts';
import { DesktopSyncService } from './desktop-sync-service.ts';
import type { SyncServiceOptions } from './profile.ts';

export const ANN = 'ann@example.com';

/** For tests: a device on which Ann is signed in, with her notes open, and the cloud that it syncs with. */
export interface TestDevice {
  readonly cloud: Cloud;
  readonly accountId: string;
  readonly storePath: string;
  readonly storageRoot: string;
  /** The running one: each start has its own. */
  readonly service: DesktopSyncService;
  /**
   * Taken from the running service at every read; a copy kept across `restart` belongs to the
   * closed one.
   */
  readonly store: DataStore;
  /** Inside the account. */
  run<T>(work: () => T | Promise<T>): Promise<T>;
  /** With a text. */
  addNote(id: string, title?: string): Promise<void>;
  /** Of notes that aren't deleted, by their ids. */
  titles(): Promise<string[]>;
  setClaim(change: Partial<DesktopSyncClaimState>): void;
  /** Ends the service, as Orvo does, and starts it again. */
  restart(options?: Partial<SyncServiceOptions>): Promise<void>;
  remove(): Promise<void>;
}

/** Another computer of the same account, on which sync was never turned on. */
export interface OtherDevice {
  readonly service: DesktopSyncService;
  readonly store: DataStore;
  readonly storageRoot: string;
  run<T>(work: () => T | Promise<T>): Promise<T>;
}

/** Both read what is noted down about turning sync on; each has notes, files and an engine of its own. */
export async function addOtherDevice(
  device: Pick<TestDevice, 'accountId' | 'storePath' | 'cloud'>,
  options: (run: OtherDevice['run']) => Partial<SyncServiceOptions> = () => ({}),
): Promise<OtherDevice> {
  const { accountId, storePath, cloud } = device;
  const storageRoot = path.join(path.dirname(storePath), 'other');
  mkdirSync(storageRoot, { recursive: true });
  const auth = signInForTest(cloud, storageRoot, ANN);
  // `service` is declared further down, so `options` may pass `run` on but not call it: until the
  // constructor has returned, a call rejects.
  const run: OtherDevice['run'] = async (work) => {
    const dataStore = service.getDataStore() as DataStore;
    return runWithAccountOperation({ accountId, dataStore, storageRoot, auth }, work);
  };
  const service = new DesktopSyncService({
    accountId,
    auth,
    storePath: path.join(storageRoot, 'notes.db'),
    storageRoot,
    appVersion: '1.0.0',
    run,
    ...options(run),
  });
  // The store is read once, after this. Unlike that of `TestDevice` it is a fixed value, as this
  // device has no restart.
  await service.initializeStore();
  return { service, store: service.getDataStore() as DataStore, storageRoot, run };
}

export async function createTestDevice(options: Partial<SyncServiceOptions> = {}): Promise<TestDevice> {
  const cloud = await startCloud();
  const running = createTestProgram(cloud.settings);
  settingsStorage.registerNamespace(DESKTOP_SYNC_SETTINGS);
  const auth = signInForTest(cloud, running.userData, ANN);
  const accountId = auth.getCurrentUserId() as string;
  const { dbDir, dbPath, storageDir } = getDatabasePaths();
  mkdirSync(dbDir, { recursive: true });
  // Stays open during the first start and closes when this function returns or throws. The
  // account's notes lie in another file of the same folder.
  using own = new DatabaseSync(dbPath);
  createLatestSchema(own);
  const storePath = path.join(dbDir, accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, accountId));
  const storageRoot = path.join(storageDir, 'stores', 'ann');
  let service: DesktopSyncService;

  async function run<T>(work: () => T | Promise<T>): Promise<T> {
    // Looked up at each call, so work after a restart runs on the new store.
    const dataStore = service.getDataStore() as DataStore;
    return runWithAccountOperation({ accountId, dataStore, storageRoot, auth }, work);
  }

  // `more` wins over `options`, and both over the defaults, but `more` counts for this start
  // alone. Created with `appVersion` '1.1.0', a device restarted with '2.0.0' runs as '2.0.0', and
  // after a plain `restart()` as '1.1.0' again.
  async function start(more: Partial<SyncServiceOptions> = {}): Promise<void> {
    const started = new DesktopSyncService({
      accountId,
      auth,
      storePath,
      storageRoot,
      appVersion: '1.0.0',
      run,
      ...options,
      ...more,
    });
    // Set before the store is initialised: a `run` called during that finds this service, and
    // `remove` can close it even if initialising fails.
    service = started;
    await started.initializeStore();
  }
  await start();

  return {
    cloud,
    accountId,
    storePath,
    storageRoot,
    run,
    // A getter, since a plain property would go on naming the first service after a restart.
    // Destructuring the device loses this.
    get service() {
      return service;
    },
    get store() {
      return service.getDataStore() as DataStore;
    },
    // Both rows go into one transaction. `addNote('a')` makes note 'a' with the title 'a' and a
    // component 'a text' that holds 'Text of a'.
    async addNote(id, title = id) {
      await service.getDataStore()?.writeTransaction(async (store) => {
        await store.execute(
          "INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, ?, '2026-03-02')",
          [id, title],
        );
        await store.execute(
          "INSERT INTO note_components (id, note_id, component_type, title, content_text) VALUES (?, ?, 'meeting_notes', '', ?)",
          [`${id} text`, id, `Text of ${title}`],
        );
      });
    },
    // After `addNote('b', 'x')` and `addNote('a', 'y')` it gives ['y', 'x']. Without a store the
    // list is empty.
    async titles() {
      const notes = await service
        .getDataStore()
        ?.getAll<{ title: string }>('SELECT title FROM lecture_notes WHERE deleted_at IS NULL ORDER BY id');
      return notes?.map(({ title }) => title) ?? [];
    },
    // Written under the account's id, which the other device reads too. `change` is spread last,
    // so a `userId` in it wins.
    setClaim: (change) => new DesktopSyncClaimStateStore(accountId).write({ userId: accountId, ...change }),
    async restart(more) {
      // Closed first, because both services open the same `storePath`, and two open stores must
      // never share one.
      await service.close();
      await start(more);
    },
    async remove() {
      // The service ends while its cloud still answers, and the program's own things go last, when
      // nothing uses them any more.
      await service.close();
      await cloud.stop();
      running.remove();
    },
  };
}
