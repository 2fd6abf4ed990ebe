/*
 * Tries the two repairs of a store, and the copying of a device's notes into it, on a store opened
 * from a new file in a temporary folder. Before each test the store is opened without a cloud, and
 * afterwards it is closed before its folder goes. The tests write faulty rows by hand, call the
 * function and look at the tables or at the queue in `ps_crud`. A second call then has to find
 * nothing left to do.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLatestSchema } from '#main/database/schema/schema.ts';
import { migrateAppDbIntoStore } from './device-copy.ts';
import { type DesktopSyncStore, openDesktopSyncStore } from './open-store.ts';
import { repairFileReferenceScopes, repairMissingSyncIds } from './store-repairs.ts';

let folder: string;
let store: DesktopSyncStore;

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-repairs-'));
  const storePath = path.join(folder, 'notes.db');
  store = await openDesktopSyncStore({ storePath, backendFingerprint: null, owner: { accountId: 'ann' } });
});
afterEach(async () => {
  await store.close();
  rmSync(folder, { recursive: true, force: true });
  vi.restoreAllMocks();
});

const all = (sql: string) => store.dataStore.getAll(sql);

test('a row without an id gets one, and goes up', async () => {
  // The id is two spaces, not NULL, so it meets the second half of the repair's condition: a space
  // sorts before '!', and trimmed it is empty.
  await store.dataStore.execute("INSERT INTO folders (id, name, path) VALUES ('  ', 'Nameless', '/')");
  await store.dataStore.execute('DELETE FROM ps_crud');
  expect(await repairMissingSyncIds(store.dataStore)).toMatchObject({ folders: 1, lecture_notes: 0 });
  expect(await all('SELECT id, name FROM folders')).toEqual([
    { id: expect.stringMatching(/^[0-9a-f-]{36}$/), name: 'Nameless' },
  ]);
  // The new id is not blank, so the same search comes back empty.
  expect(await repairMissingSyncIds(store.dataStore)).toMatchObject({ folders: 0 });
});

test('a recording has a file reference in the space of its note, and two of them the same', async () => {
  // The note lies in 'team', the reference 'own' doesn't. Component 'one' names 'own' and so
  // points out of its space; 'two' names none and is led to 'own' by inode 7, which they share.
  await store.dataStore.writeTransaction(async (transaction) => {
    for (const statement of [
      "INSERT INTO lecture_notes (id, lecture_date, channel_id) VALUES ('n', '', 'team')",
      "INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (7, '/a', 'a', 1)",
      "INSERT INTO file_refs (id, kind, r2_key) VALUES ('own', 'recording', 'key')",
      "INSERT INTO file_ref_local_files (file_ref_id, file_inode) VALUES ('own', 7)",
      `INSERT INTO note_components (id, note_id, channel_id, component_type, title, file_inode, file_ref_id)
        VALUES ('one', 'n', 'team', 'recording', '', 7, 'own'), ('two', 'n', 'team', 'recording', '', 7, NULL)`,
    ]) {
      await transaction.execute(statement);
    }
  });
  // Two components are mended with one new reference: the first has it made, the second finds it.
  expect(await repairFileReferenceScopes(store.dataStore, 'ann')).toBe(2);
  const [{ id = '' } = {}] = await store.dataStore.getAll<{ id: string }>(
    "SELECT id FROM file_refs WHERE channel_id = 'team'",
  );
  expect(await all('SELECT file_ref_id FROM note_components')).toEqual([
    { file_ref_id: id },
    { file_ref_id: id },
  ]);
  expect(await all(`SELECT r2_key FROM file_refs WHERE id = '${id}'`)).toEqual([
    { r2_key: `sync-blobs/v1/users/__local__/files/${id}` },
  ]);
  expect(await repairFileReferenceScopes(store.dataStore, 'ann')).toBe(0);
});

test('the notes of the device are copied once, folders behind those that they lie in', async () => {
  // '%20', '#' and '?' have a meaning of their own inside a URI; here they are plain parts of the
  // file name.
  const source = path.join(folder, '100%20 #1?.db');
  {
    using device = new DatabaseSync(source);
    createLatestSchema(device);
    // With foreign keys on, SQLite would refuse a child before its parent, the circle of 'x' and
    // 'y', and a component whose note 'gone' doesn't exist.
    device.exec(`PRAGMA foreign_keys = OFF;
      INSERT INTO folders (id, parent_id, name, path) VALUES ('child', 'parent', 'c', '/p/c'), ('parent', NULL, 'p', '/p'),
        ('x', 'y', 'x', ''), ('y', 'x', 'y', '');
      INSERT INTO lecture_notes (id, folder_id, lecture_date) VALUES ('n', 'child', '');
      INSERT INTO note_components (id, note_id, component_type, title) VALUES ('c', 'n', 'memo', ''), ('lost', 'gone', 'memo', '');
      INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (9223372036854775807, '/a', 'a', 1)`);
  }
  expect(await migrateAppDbIntoStore(store, source)).toEqual({ migrated: true });
  expect(await migrateAppDbIntoStore(store, source)).toEqual({ migrated: false });
  const queued = await store.dataStore.getAll<{ id: string }>(
    "SELECT data ->> 'id' AS id FROM ps_crud ORDER BY ps_crud.id",
  );
  // 'parent' comes before 'child' though it was inserted after it, the circle still gets through,
  // and 'lost' is left out. Each id is there once, so the second call queued nothing.
  expect(queued.map(({ id }) => id)).toEqual(['parent', 'child', 'x', 'y', 'n', 'c']);
  // Read as text, since a JavaScript number would round this largest 64-bit integer up to
  // 9223372036854775808.
  expect(await all('SELECT CAST(inode AS TEXT) AS inode FROM file_metadata')).toEqual([
    { inode: '9223372036854775807' },
  ]);
});
