/*
 * Plays through lost notes, damaged notes, a full disk and the daily copy with real SQLite files
 * in a temporary folder. A test sets `answer` to the text of a button and starts the database; the
 * fake message box presses that button and keeps the question in `asked`. Nobody waits for time to
 * pass: file times are moved back instead, since the copying code judges age by them. `close`
 * holds the open device database, so that a test that fails halfway still lets go of the file
 * before its folder is deleted.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import type { Desktop, MessageBoxOptions } from '#platform/desktop/desktop.ts';
import { accountNotesPlace, openAccountDatabase } from '../account-database.ts';
import { startDatabase } from '../database.ts';
import { type DatabasePaths, databasePathsIn } from '../paths.ts';
import { deviceDataStore } from '../store/sqlite-data-store.ts';
import { copyNotesWhenDue, findDamage, listNotesCopies } from './copies.ts';
import { StartRefusedError } from './damage.ts';

const DAY_MS = 24 * 60 * 60 * 1000;

let folder: string;
let paths: DatabasePaths;
let asked: MessageBoxOptions[];
/** The button that the user presses. */
let answer: string;
let close: (() => Promise<void>) | undefined;

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  folder = mkdtempSync(join(tmpdir(), 'orvo-rescue-'));
  paths = databasePathsIn(folder);
  // startDatabase takes no path and finds its files through the user data folder, so this has to
  // point there before the first start. `paths` names the same files for the test itself.
  locateUserData(() => folder);
  asked = [];
});

afterEach(async () => {
  await close?.();
  close = undefined;
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

async function start(): Promise<void> {
  const messageBox = async (options: MessageBoxOptions) => {
    asked.push(options);
    // A text that the box doesn't offer gives -1, which `ask` in rescue.ts turns into undefined,
    // neither restore nor quit. So `answer` must match the English button word for word.
    return options.buttons?.indexOf(answer) ?? -1;
  };
  close = await startDatabase({
    process: { version: '1.0.0' },
    desktop: { dialogs: { messageBox } } as unknown as Desktop,
    language: () => 'en',
  });
}

async function stop(): Promise<void> {
  await close?.();
  close = undefined;
}

const addFolder = (name: string) =>
  deviceDataStore.execute("INSERT INTO folders (id, name, path) VALUES (?, ?, '/')", [name, name]);
const folders = async () =>
  (await deviceDataStore.getAll<{ id: string }>('SELECT id FROM folders')).map(({ id }) => id);

/** Nobody has written for a while. */
function letTimePass(file: string, milliseconds: number): void {
  const before = new Date(Date.now() - milliseconds);
  utimesSync(file, before, before);
}

async function writeAndCopy(): Promise<void> {
  await start();
  await addFolder('copied');
  // The database is still open, so its log exists; utimesSync would throw without it. Both files
  // must look old, because the later of their times counts as the last write: 2 minutes ago is
  // past the minute of idleness.
  for (const suffix of ['', '-wal']) letTimePass(paths.dbPath + suffix, 2 * 60_000);
  expect(await copyNotesWhenDue(paths)).toBe('copied');
  // Written after the copy, so a restored database can be told from the original: it holds
  // 'copied' alone.
  await addFolder('later');
  await stop();
}

test('notes that are gone are missed: the copy comes back, or the user looks for them, or begins anew', async () => {
  await writeAndCopy();
  rmSync(paths.dbPath);
  answer = 'Quit Orvo';
  await expect(start()).rejects.toThrow(StartRefusedError);
  answer = 'Put the copy back';
  await start();
  expect(await folders()).toEqual(['copied']);
  expect(asked[1]).toMatchObject({ title: 'Your notes are missing', defaultButton: 0, cancelButton: 1 });
  expect(asked[1]?.detail).toMatch(/^The newest copy is from \w+ \d+, \d{4}/);

  await stop();
  // A database without tables holds no notes either.
  rmSync(paths.dbPath);
  const empty = new DatabaseSync(paths.dbPath);
  // Makes SQLite write a single page of 4096 bytes. That is not above EMPTY_DATABASE_BYTES and no
  // log lies beside it, so the filled backup folder decides that notes are missing.
  empty.exec('PRAGMA user_version = 1');
  empty.close();
  answer = 'Start without notes';
  await start();
  expect([await folders(), asked.length]).toEqual([[], 3]);
  await stop();
  await start();
  expect(asked).toHaveLength(3);
});

test('damaged notes that can’t be opened make way for the newest whole copy, and are kept', async () => {
  await writeAndCopy();
  const damaged = readFileSync(paths.dbPath).fill(7, 0, 5000);
  writeFileSync(paths.dbPath, damaged);
  // Written last, so its file time puts it first in the list; the restore tries it, fails and goes
  // on to the older, whole copy.
  writeFileSync(join(paths.backupDir, 'lecture_notes.copy.newer.db'), damaged);
  answer = 'Put the copy back';
  await start();
  expect(await folders()).toEqual(['copied']);
  const kept = readdirSync(paths.dbDir).find((name) => name.startsWith('lecture_notes.damaged-'));
  expect(readFileSync(join(paths.dbDir, kept ?? '')).equals(damaged)).toBe(true);
});

test('damage inside is found while the notes are in use, and never gets into a copy', async () => {
  await writeAndCopy();
  await start();
  expect(await findDamage(paths)).toBeNull();
  await stop();
  const page = 4096;
  const database = new DatabaseSync(paths.dbPath);
  const root = database.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'folders'").get()?.rootpage;
  database.close();
  const bytes = readFileSync(paths.dbPath);
  // Pages count from 1: root page 5 would lie at bytes 16384 to 20480. The first page stays whole,
  // so the database still opens and it takes a check to find the damage.
  writeFileSync(paths.dbPath, bytes.fill(0, (Number(root) - 1) * page, Number(root) * page));

  await start();
  expect(await findDamage(paths)).toMatch(/./);
  const before = listNotesCopies(paths.backupDir);
  // Two days exceed the one-day interval, and a change an hour ago is newer than the copies yet
  // past the idle minute. So a copy is due and the worker really runs.
  for (const { path } of before) letTimePass(path, 2 * DAY_MS);
  letTimePass(paths.dbPath, 60 * 60_000);
  expect(await copyNotesWhenDue(paths)).toBe('damaged');
  // The check fails on the unfinished file, which is removed without getting its final name, and
  // pruning is not reached.
  expect(listNotesCopies(paths.backupDir).map(({ path }) => path)).toEqual(before.map(({ path }) => path));
});

test('without room for the notes the user is asked to make some, and the start goes on', async () => {
  // Only the first exec fails; later calls go through to SQLite, so the second round of the loop
  // in startDatabase succeeds.
  vi.spyOn(DatabaseSync.prototype, 'exec').mockImplementationOnce(() => {
    throw Object.assign(new Error('database or disk is full'), { code: 'ERR_SQLITE_ERROR', errcode: 13 });
  });
  answer = 'Try again';
  await start();
  expect(asked).toMatchObject([{ detail: expect.stringContaining(paths.dbDir) }]);
  expect(await folders()).toEqual([]);
});

test('a copy is made once a day when something was written and nobody writes; three are kept', async () => {
  await start();
  expect(await copyNotesWhenDue(paths)).toBe('later');
  const outcomes: string[] = [];
  for (let day = 1; day <= 5; day++) {
    await addFolder(`day ${day}`);
    for (const suffix of ['', '-wal']) letTimePass(paths.dbPath + suffix, 60 * 60_000);
    outcomes.push(await copyNotesWhenDue(paths), await copyNotesWhenDue(paths));
    for (const { path, madeAt } of listNotesCopies(paths.backupDir)) {
      // Moves each copy back by a day and a second from its own time, so their order stays and the
      // newest is just past the interval on the next round.
      letTimePass(path, Date.now() - madeAt.getTime() + DAY_MS + 1000);
    }
  }
  expect(outcomes).toEqual(Array(5).fill(['copied', 'none']).flat());
  expect(listNotesCopies(paths.backupDir)).toHaveLength(3);
  // Nothing was written since the last copy.
  for (const suffix of ['', '-wal']) letTimePass(paths.dbPath + suffix, 3 * DAY_MS);
  // The newest copy looks a day and a second old, so the interval no longer holds it back. What
  // answers 'none' is the last write, 3 days ago and thus before that copy.
  expect(await copyNotesWhenDue(paths)).toBe('none');
});

test('damaged notes of an account are replaced by their copy when the user wants it', async () => {
  const file = join(folder, 'synced_notes.account-1.db');
  const place = accountNotesPlace(file);
  // Copying asks for the free space of this folder, so it must exist; careLater would make it only
  // after 10 seconds.
  mkdirSync(place.backupDir, { recursive: true });
  const ask = async ({ buttons }: MessageBoxOptions) => buttons?.indexOf(answer) ?? -1;
  const care = { dialogs: { messageBox: ask }, language: () => 'en' as const, restart() {} };
  const first = await openAccountDatabase(file, 'ann', care);
  await first.dataStore.execute("INSERT INTO folders (id, name, path) VALUES ('kept', 'kept', '/')", []);
  await first.close();
  utimesSync(file, new Date(Date.now() - DAY_MS), new Date(Date.now() - DAY_MS));
  expect(await copyNotesWhenDue(place)).toBe('copied');

  writeFileSync(file, 'no database '.repeat(1000));
  answer = 'Not now';
  await expect(openAccountDatabase(file, 'ann', care)).rejects.toThrow('not a database');
  answer = 'Put the copy back';
  const again = await openAccountDatabase(file, 'ann', care);
  expect(await again.dataStore.getAll('SELECT id FROM folders')).toEqual([{ id: 'kept' }]);
  await again.close();
});
