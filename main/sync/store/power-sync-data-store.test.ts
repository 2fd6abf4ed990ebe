/*
 * Exercises the store on a real database file, in a new temporary folder for each test. The hooks
 * and tests share the module variables: a test that opens the store again has to assign both
 * opened and store, since the teardown closes whatever opened holds before it removes the folder.
 */
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { askingPage, runForPage } from '#bridge/server/events.ts';
import { onStoreChange } from '#main/database/store/store-changes.ts';
import { type DesktopSyncStore, openDesktopSyncStore } from './open-store.ts';
import type { PowerSyncDataStore } from './power-sync-data-store.ts';

let folder: string;
let opened: DesktopSyncStore;
let store: PowerSyncDataStore;

beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-store-'));
  const storePath = path.join(folder, 'notes.db');
  opened = await openDesktopSyncStore({ storePath, backendFingerprint: null, owner: { accountId: 'ann' } });
  store = opened.dataStore;
});
afterEach(async () => {
  await opened.close();
  rmSync(folder, { recursive: true, force: true });
});

const addFolder = (id: string) =>
  store.execute("INSERT INTO folders (id, name, path) VALUES (?, '', '')", [id]);
/**
 * The calling flow decides which connection answers: inside an open transaction its own, elsewhere
 * the reader of this thread.
 */
const folders = async () =>
  (await store.getAll<{ id: string }>('SELECT id FROM folders ORDER BY id')).map(({ id }) => id);

test('a transaction is whole, sees itself, and takes in nothing that was only started in it', async () => {
  let late: Promise<unknown> | undefined;
  let seenOutside: string[] = [];
  const outside = Promise.withResolvers<void>();
  // Attached before the transaction begins, this callback keeps the flow from outside. It runs
  // while the transaction is open, yet reads through the other connection and must not see the
  // uncommitted 'a'.
  const look = outside.promise.then(async () => {
    seenOutside = await folders();
  });
  await store.writeTransaction(async () => {
    await store.writeTransaction(() => addFolder('a'));
    expect(await folders()).toEqual(['a']);
    outside.resolve();
    await look;
    // The timer inherits this transaction's flow but fires after its end. Since isOpen is false by
    // then, the write queues for the writer, behind the failing transaction, and the rollback
    // there can't take it along.
    late = new Promise((resolve) => setTimeout(resolve, 50)).then(() => addFolder('late'));
  });
  expect(seenOutside).toEqual([]);
  const failing = store.writeTransaction(async () => {
    await addFolder('b');
    // It comes while this one is open.
    await new Promise((resolve) => setTimeout(resolve, 100));
    throw new Error('Undone');
  });
  await expect(failing).rejects.toThrow('Undone');
  await late;
  expect(await folders()).toEqual(['a', 'late']);
});

test('a file that is deleted while it is open is written anew: for a crash, and at the end', async () => {
  const { storePath } = opened;
  const openAgain = async () => {
    await opened.close();
    opened = await openDesktopSyncStore({
      storePath,
      backendFingerprint: null,
      owner: { accountId: 'ann' },
    });
    store = opened.dataStore;
  };
  // This has to come before the opening, as an interval that already runs would stay on the real
  // clock. setTimeout stays real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  await openAgain();
  await addFolder('before');
  for (const suffix of ['', '-wal', '-shm']) rmSync(storePath + suffix);
  const left = `${storePath}.left`;
  for (const id of ['then', 'without']) {
    await addFolder(id);
    await vi.waitFor(() => {
      vi.advanceTimersByTime(5000);
      // Only the main file is copied, without its -wal, so the row counts once it stands there. A
      // missing file or row throws, and waitFor tries again.
      copyFileSync(storePath, left);
      const crashed = new DatabaseSync(left);
      const found = crashed.prepare('SELECT id FROM folders WHERE id = ?').get(id);
      crashed.close();
      expect(found).toEqual({ id });
    }, 20_000);
  }
  // Intervals set under the fake clock tick no more, so 'x last' has to survive by way of the
  // close.
  vi.useRealTimers();
  await addFolder('x last');
  await openAgain();
  expect(await folders()).toEqual(['before', 'then', 'without', 'x last']);
});

test('a change names its notes, and the window that asked for it', async () => {
  const page = { id: 1, isDestroyed: () => false, send() {} };
  const told: unknown[] = [];
  const stop = onStoreChange((change) => told.push([change, askingPage()]));
  await runForPage(page, () =>
    store.writeTransaction(async () => {
      await store.execute("INSERT INTO lecture_notes (id, lecture_date) VALUES ('n', '')");
      await store.execute(
        "INSERT INTO note_components (id, note_id, component_type, title) VALUES ('c', 'n', 'memo', '')",
      );
    }),
  );
  await store.execute("UPDATE note_components SET title = 'x' WHERE id = 'nobody’s'");
  // What writes nothing must not pass for the engine's next write.
  await store.writeTransaction(async () => {});
  // This goes past the store, straight to the engine. If the empty transaction's mark still stood,
  // the commit would be told as the program's own, as a second entry without note ids.
  await opened.database.execute("UPDATE note_components SET title = 'y'");
  stop();
  expect(told).toEqual([
    [{ accountId: 'ann', tables: ['lecture_notes', 'note_components'], noteIds: ['n'] }, page],
  ]);
});

test('what foreign keys do elsewhere happens here, too, but for what a download may bring', async () => {
  await store.exec(`
    INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (9223372036854775807, '/a', 'a;b', 1);
    INSERT INTO file_refs (id, kind, r2_key) VALUES ('ref', 'image', ''); -- a remark; with a semicolon
    INSERT INTO file_ref_local_files (file_ref_id, file_inode) VALUES ('ref', 9223372036854775807)`);
  // Inside a transaction the engine's reader refuses this inode, so the values are read again as
  // marked text: 'i9223372036854775807' becomes a bigint, 'i1' the number 1 and 'ta;b' the text
  // 'a;b'.
  expect(
    await store.writeTransaction(() =>
      store.getOptional('SELECT inode, file_name, file_size FROM file_metadata'),
    ),
  ).toEqual({ inode: 9223372036854775807n, file_name: 'a;b', file_size: 1 });
  // The count covers the deleted row alone, not the reference that is set to null with it.
  expect(await store.execute('DELETE FROM file_metadata')).toEqual({ rowsAffected: 1 });
  expect(await store.getAll('SELECT file_inode FROM file_ref_local_files')).toEqual([{ file_inode: null }]);
  await store.execute("DELETE FROM file_refs WHERE id = 'ref'");
  expect(await store.getAll('SELECT * FROM file_ref_local_files')).toEqual([]);
  const orphan =
    "INSERT INTO note_components (id, note_id, component_type, title) VALUES ('c', 'gone', 'memo', '')";
  await expect(store.execute(orphan)).rejects.toThrow('FOREIGN KEY');
});
