/*
 * Opens synced stores in temporary folders and hands them to the tests through `runTestsOn`. One
 * is opened while the module loads; a test that takes it leaves the place empty, and the next
 * `beforeEach` fills it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { fileURLToPath } from 'node:url';
import { getPowerSyncExtensionFilename } from '@powersync/node/worker.js';
import { afterAll, beforeEach } from 'vitest';
import { runTestsOn, type TestStore } from '#main/notes/test-library.ts';
import { openDesktopSyncStore } from './open-store.ts';

/** Has the libraries of a file's tests live in the sync engine. A store opens slowly, so one always stands ready. */

const extension = path.join(
  path.dirname(fileURLToPath(import.meta.resolve('@powersync/node'))),
  getPowerSyncExtensionFilename(),
);
const closing: Promise<void>[] = [];
let ready: TestStore | undefined = await open();

async function open(): Promise<TestStore> {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-synced-'));
  const storePath = path.join(folder, 'notes.db');
  const store = await openDesktopSyncStore({
    storePath,
    backendFingerprint: null,
    owner: { accountId: null },
  });
  // What a test writes by hand meets the same triggers.
  const database = new DatabaseSync(storePath, { allowExtension: true, timeout: 5000 });
  // The triggers call functions of the engine's extension, which each connection has to load for
  // itself.
  database.loadExtension(extension, 'sqlite3_powersync_init');
  database.exec('PRAGMA foreign_keys = OFF; PRAGMA synchronous = OFF');
  return {
    store: store.dataStore,
    database,
    close() {
      database.close();
      // Closing isn't waited for here; the promise is kept for `afterAll`, and the folder goes
      // once the store is closed.
      closing.push(store.close().then(() => rmSync(folder, { recursive: true, force: true })));
    },
  };
}

runTestsOn(() => {
  if (!ready) throw new Error('A test has one synced store');
  const store = ready;
  // Given away once: a second request within the same test throws.
  ready = undefined;
  return store;
});

beforeEach(async () => {
  ready ??= await open();
});

afterAll(async () => {
  ready?.close();
  await Promise.all(closing);
});
