/*
 * Takes the file of an open database away and checks that its notes survive, either in a new file
 * at the same place or, when something else lies there, among the backups. `notes` is open during
 * each test and closed after it, so a test that closes it has to open it again. The regular check
 * for the file runs on a faked interval that the tests move on by hand.
 */
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AccountDatabase, accountNotesPlace, openAccountDatabase } from '../account-database.ts';
import { connectDatabase } from './connection.ts';
import { copyLostNotes } from './lost-file.ts';

let folder: string;
let file: string;
let notes: AccountDatabase;

beforeEach(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // Has to come before the database is opened, so that its interval is made on the faked clock.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-lost-'));
  file = path.join(folder, 'database', 'notes.db');
  mkdirSync(path.dirname(file));
  writeFileSync(path.join(folder, 'other'), 'of somebody else');
  notes = await openIn(file);
});

afterEach(async () => {
  await notes.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

function openIn(place: string): Promise<AccountDatabase> {
  return openAccountDatabase(place, 'ann');
}

const add = (id: string) =>
  notes.dataStore.execute("INSERT INTO folders (id, name, path) VALUES (?, '', '/')", [id]);

async function foldersIn(place: string): Promise<unknown[]> {
  const opened = await openIn(place);
  const rows = await opened.dataStore.getAll<{ id: string }>('SELECT id FROM folders ORDER BY id');
  await opened.close();
  return rows.map(({ id }) => id);
}

test('notes whose file is deleted go on in a new one, and a crash takes none of them', async () => {
  await add('1 before');
  // An open file lives on without its name on Unix-like systems, so the connection can still write
  // the next folder though nothing is left at the path.
  rmSync(path.dirname(file), { recursive: true });
  await add('2 without');
  vi.advanceTimersByTime(5000);
  await vi.waitFor(() => expect(existsSync(file)).toBe(true), 20_000);
  await add('3 after');
  const crashed = path.join(folder, 'crashed.db');
  // The file and its log are copied while the connection is open, which is the state a crash would
  // leave. Rows that are still only in the log count as kept.
  for (const suffix of ['', '-wal']) copyFileSync(file + suffix, crashed + suffix);
  expect(await foldersIn(crashed)).toEqual(['1 before', '2 without', '3 after']);

  // Only the database itself, and in the last moment.
  rmSync(file);
  // The clock isn't moved after this, so it falls to `close` to bring the notes back.
  await add('4 last');
  await notes.close();
  expect(await foldersIn(file)).toEqual(['1 before', '2 without', '3 after', '4 last']);
  notes = await openIn(file);
});

test('nothing counts as lost while its place can’t be looked at', async () => {
  const [place, elsewhere] = [path.dirname(file), path.join(folder, 'elsewhere')];
  renameSync(place, elsewhere);
  // A link to itself makes looking at the path fail with an error other than "not found". The
  // folder still exists elsewhere, so a new file must not be made.
  symlinkSync(place, place);
  vi.advanceTimersByTime(5000);
  rmSync(place);
  renameSync(elsewhere, place);
  await add('still');
  expect(await foldersIn(file)).toEqual(['still']);
  // No copy was set aside either, which would be the sign of a false alarm.
  expect(existsSync(accountNotesPlace(file).backupDir)).toBe(false);
});

test('a file that somebody has put there stays, and the notes lie among their copies', async () => {
  await add('own');
  rmSync(file);
  copyFileSync(path.join(folder, 'other'), file);
  await notes.close();
  expect(readFileSync(file, 'utf8')).toBe('of somebody else');
  const { backupDir } = accountNotesPlace(file);
  const [kept = ''] = readdirSync(backupDir);
  expect(await foldersIn(path.join(backupDir, kept))).toEqual(['own']);
  // The foreign text is no database and couldn't be opened, so it goes before `notes` is opened
  // again for the cleanup.
  rmSync(file);
  notes = await openIn(file);
});

test('a connection that stays with its lost file copies it once, and over nobody else’s', async () => {
  const place = accountNotesPlace(path.join(folder, 'synced.db'));
  const { dbPath, backupDir } = place;
  const connection = connectDatabase(dbPath);
  connection.exec('CREATE TABLE words (word)');
  // Unlike the account's notes above, this connection isn't exchanged for one to the new file. It
  // keeps writing to the lost one, so the copy at the old place doesn't follow its later changes.
  const end = copyLostNotes(place, connection, () => 0);
  rmSync(dbPath);
  // As while a large file is copied.
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(existsSync(dbPath)).toBe(true), 20_000);
  // The same file by its number, as one that somebody copies back often is.
  writeFileSync(dbPath, 'of somebody else');
  // The last copy can't go to the old place, where foreign content now lies, so it ends up in the
  // backup folder as the single file there.
  await end();
  connection.close();
  expect(readFileSync(dbPath, 'utf8')).toBe('of somebody else');
  expect(readdirSync(backupDir)).toHaveLength(1);
  expect(vi.mocked(console.error)).toHaveBeenCalledTimes(2);
});
