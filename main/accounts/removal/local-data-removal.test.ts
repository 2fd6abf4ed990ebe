/*
 * Runs removals on SQLite files and folders of a test program that is signed in to a test cloud.
 * Each test begins with one note, a copy in `account-copies`, a waiting `.restored` copy and a
 * storage folder, and has to queue the sign-out first, because `remove` refuses while there is a
 * session. The trash is a plain folder with numbered entries, so a test can open what was removed
 * and read its titles. `isMoving` and `cleaned` are shared with the needs given to the removal:
 * the first steers it, the second records its calls.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openAccountDatabase } from '#main/database/account-database.ts';
import { getDatabasePaths } from '#main/database/paths.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { getAccountAuthServices } from '../sign-in/auth-service.ts';
import type { AccountSessionStore } from '../sign-in/session-store.ts';
import { signInForTest } from '../sign-in/test-sign-in.ts';
import {
  accountStorageKey,
  accountStoreFilename,
  DEFAULT_ACCOUNT_STORE_FILENAME,
} from '../stores/store-files.ts';
import { isEmptiedStore } from './local-copy.ts';
import { LocalDataRemoval } from './local-data-removal.ts';

let cloud: Cloud;
let program: TestProgram;
let sessions: AccountSessionStore;
let removal: LocalDataRemoval;
let ann: string;
let notes: string;
let storage: string;
let trash: string;
let isMoving: boolean;
let cleaned: string[];

beforeEach(async () => {
  cloud = await startCloud();
  program = createTestProgram(cloud.settings);
  ann = String(signInForTest(cloud, program.userData).getCurrentUserId());
  sessions = getAccountAuthServices()?.store as AccountSessionStore;
  const { dbDir, storageDir } = getDatabasePaths();
  notes = path.join(dbDir, accountStoreFilename(DEFAULT_ACCOUNT_STORE_FILENAME, ann));
  storage = path.join(storageDir, 'stores', accountStorageKey(cloud.url, ann));
  trash = path.join(program.userData, 'trash');
  for (const folder of [dbDir, path.join(storage, 'slides'), trash]) mkdirSync(folder, { recursive: true });
  const copies = path.join(dbDir, 'account-copies', path.parse(notes).name);
  mkdirSync(copies, { recursive: true });
  writeFileSync(path.join(copies, 'copy.db'), 'Copy');
  writeFileSync(`${notes}.restored`, 'Copy that waits');
  await writeNote('First');
  isMoving = false;
  cleaned = [];
  // The null backend has to agree with the store, which must hold no fingerprint, or `remove`
  // fails with a mismatch. With `isPersonalSynced` true, notes without a channel don't count as
  // unsent.
  removal = new LocalDataRemoval(
    sessions,
    {
      backend: () => null,
      isPersonalSynced: () => true,
      isMoving: async () => isMoving,
      removeAccountData: async (accountId) => cleaned.push(accountId),
    },
    () => false,
  );
});
afterEach(async () => {
  await cloud.stop();
  program.remove();
});

async function writeNote(title: string): Promise<void> {
  // A waiting copy would take its place.
  const waiting = `${notes}.restored`;
  // Opening the store would put the waiting copy in the place of the notes, so it steps aside
  // until the store is closed.
  if (existsSync(waiting)) renameSync(waiting, `${waiting}-aside`);
  const { dataStore, close } = await openAccountDatabase(notes, ann);
  await dataStore.execute("INSERT INTO lecture_notes (id, title, lecture_date) VALUES (?, ?, '2026-03-02')", [
    title,
    title,
  ]);
  await close();
  if (existsSync(`${waiting}-aside`)) renameSync(`${waiting}-aside`, waiting);
}

/**
 * The name is the number of entries already there: the first removal becomes `0`, the next `1`.
 */
const intoTrash = async (folder: string) =>
  renameSync(folder, path.join(trash, `${readdirSync(trash).length}`));
/**
 * The confirmation also checks the address that `remove` passes on: with a wrong one it would
 * return false.
 */
const remove = (move = intoTrash) => removal.remove(ann, async (email) => email === 'ann@example.com', move);
const titles = (file: string) => {
  using database = new DatabaseSync(file, { readOnly: true });
  return database
    .prepare('SELECT title FROM lecture_notes')
    .all()
    .map(({ title }) => title);
};
/**
 * Gathered files carry their index before their own name, so the notes are found by how the name
 * ends. That leaves out the `.restored` copy.
 */
const removedNotes = (index: number) => {
  const folder = path.join(trash, String(index));
  return path.join(folder, String(readdirSync(folder).find((name) => name.endsWith(path.basename(notes)))));
};

test('all of an account goes, copies too, and it can begin anew', async () => {
  await expect(remove()).rejects.toThrow('local_data_sign_out_required');
  sessions.queueSignOut(ann);
  isMoving = true;
  await expect(remove()).rejects.toThrow('local_data_transfer_active');
  isMoving = false;
  // A refusal comes before anything is gathered, so the note is still in place.
  expect(await removal.remove(ann, async () => false, intoTrash)).toBe(false);
  expect(titles(notes)).toEqual(['First']);

  expect(await remove()).toBe(true);
  expect(titles(removedNotes(0))).toEqual(['First']);
  expect(cleaned).toEqual([ann]);
  expect([existsSync(storage), existsSync(`${notes}.restored`), isEmptiedStore(notes)]).toEqual([
    false,
    false,
    true,
  ]);
  expect(readdirSync(path.join(path.dirname(notes), 'account-copies'))).toEqual([]);
  // The emptied store doesn't count as notes, and the journal went into the trash with its folder,
  // so there is nothing left to remove.
  await expect(remove()).rejects.toThrow('local_data_missing');
});

test('a removal that fails on its last step is finished by the next, with what was written since', async () => {
  sessions.queueSignOut(ann);
  const fail = async () => {
    throw new Error('No trash');
  };
  // The trash comes last: by now the folder is gathered, its journal says `cleaned`, and an
  // emptied store stands in for the notes.
  await expect(remove(fail)).rejects.toThrow('No trash');
  // Signed in again: the empty store has become one with a note.
  using database = new DatabaseSync(notes);
  // A second table is enough for `isEmptiedStore` to say no, so the next removal has notes to
  // gather again.
  database.exec(
    "CREATE TABLE lecture_notes (title TEXT, deleted_at TEXT, channel_id TEXT); INSERT INTO lecture_notes (title) VALUES ('Second')",
  );
  // Closed by hand, since `using` would hold it open until the test ends, past the removal.
  database.close();
  expect(await remove()).toBe(true);
  // The folder left over goes into the trash before the new one is gathered, hence First at 0 and
  // Second at 1.
  expect([titles(removedNotes(0)), titles(removedNotes(1))]).toEqual([['First'], ['Second']]);
  // One call for each removal: the leftover was already `cleaned`, so it isn't cleaned a second
  // time.
  expect(cleaned).toEqual([ann, ann]);
});

test('a crash on the way puts everything back, and never over what is new', async () => {
  sessions.queueSignOut(ann);
  await expect(
    remove(async (folder) => {
      const journal = path.join(folder, 'removal.json');
      // Turning the phase back to `moving` imitates a crash before the commit; the throw keeps the
      // folder where it is.
      writeFileSync(journal, readFileSync(journal, 'utf8').replace('"cleaned"', '"moving"'));
      throw new Error('Killed');
    }),
  ).rejects.toThrow('Killed');
  const emptied = readFileSync(notes);
  // An empty file has no tables, so it isn't the store that the removal left, and `recover` must
  // not delete it. It fails before it moves anything, so the next attempt still finds everything.
  writeFileSync(notes, '');
  expect(() => removal.recover(ann)).toThrow('local_data_restore_conflict');
  writeFileSync(notes, emptied);
  removal.recover(ann);
  expect(titles(notes)).toEqual(['First']);
  expect(existsSync(path.join(storage, 'slides'))).toBe(true);
  expect(readFileSync(`${notes}.restored`, 'utf8')).toBe('Copy that waits');
});

// Each statement adds one row that matches a condition in `UNSENT`. The first test removes the
// same store without it, so the added row alone makes the removal fail.
test.each([
  [
    'a film',
    "INSERT INTO file_metadata (inode, file_path, file_name, file_size) VALUES (1, 'a', 'a', 1); INSERT INTO note_components (id, note_id, component_type, title, file_inode) VALUES ('a', 'First', 'video', '', 1)",
  ],
  [
    'a file that was never sent',
    "INSERT INTO file_refs (id, kind, r2_key) VALUES ('a', 'image', 'sync-blobs/v1/users/__local__/files/a')",
  ],
  [
    'keywords',
    "CREATE TABLE note_transcription_context (note_id, context); INSERT INTO note_transcription_context VALUES ('First', 'Newton')",
  ],
  ['a removal that waits', "INSERT INTO pending_sync_removals (table_name, row_id) VALUES ('folders', 'a')"],
])('%s keeps the notes here', async (_what, statement) => {
  sessions.queueSignOut(ann);
  // The block closes the database before the removal reads it.
  {
    using database = new DatabaseSync(notes);
    database.exec(statement);
  }
  await expect(remove()).rejects.toThrow('local_data_unapplied');
  expect(titles(notes)).toEqual(['First']);
});
