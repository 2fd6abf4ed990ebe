/**
 * Proves that a packaged Orvo can keep notes that sync: makes a store, asks it something, and ends with 1 when anything of
 * that fails. Run by itself, with the folder of the resources as argument where it isn't the usual one.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import { migrateAppDbIntoStore } from '#main/sync/store/device-copy.ts';
import { type DesktopSyncStore, openDesktopSyncStore } from '#main/sync/store/open-store.ts';
import { packagedWorkerOpener } from '#main/sync/store/packaged-worker.ts';

const resources = process.argv[2] ?? path.resolve(import.meta.dirname, '..', 'resources');
const folder = mkdtempSync(path.join(tmpdir(), 'orvo-powersync-smoke-'));
let store: DesktopSyncStore | undefined;
try {
  const appDbPath = path.join(folder, 'app.db');
  {
    using app = new DatabaseSync(appDbPath);
    createLatestSchema(app);
  }
  const storePath = path.join(folder, 'powersync-store-smoke.db');
  store = await openDesktopSyncStore({
    storePath,
    backendFingerprint: 'v1:packaged-smoke',
    owner: { accountId: null },
    openWorker: await packagedWorkerOpener(resources),
  });
  await migrateAppDbIntoStore(store, appDbPath);
  const { thread } = await store.database.get<{ thread: unknown }>('SELECT node_thread_id() AS thread');
  if (typeof thread !== 'number') throw new Error('PowerSync store query did not run in a worker thread');
  if (!existsSync(storePath)) throw new Error('PowerSync store file was not created');
  console.log('[PackagedStoreSmoke] PowerSync store opened successfully');
} catch (error) {
  console.error('[PackagedStoreSmoke] Failed:', error);
  process.exitCode = 1;
} finally {
  await store?.close();
  rmSync(folder, { recursive: true, force: true });
}
// An engine that never got ready keeps a timer.
process.exit();
