/*
 * Kills a child process after its first database commit, its second and so on, and checks that the
 * data left on disk can still be brought to a good end. For each commit number the child runs in
 * its own temporary folder, then this process opens that folder, recovers the reservations and
 * goes on with the move or its cancelling. Afterwards one place must have everything, the other
 * nothing, and no row may still be held. The loop ends at the first child that finishes before its
 * commit number is reached, so the number of commits isn't fixed here.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { memoryFolder } from '#tests/killed-process.ts';
import { isFinal } from './journal/journal.ts';
import { runMove, takeBackMove } from './move.ts';
import { recoverReservations } from './recovery.ts';
import { openPlaces, type TestPlaces } from './test-places.ts';

const SCRIPT = path.join(import.meta.dirname, 'fixtures', 'move-until-killed.ts');

const read = (database: DatabaseSync, query: string) =>
  database
    .prepare(query)
    .all()
    .map((row) => ({ ...row }));
/**
 * Takes the first column of the first row, whatever it is called.
 */
const count = (database: DatabaseSync, query: string) =>
  Number(Object.values(read(database, query)[0] ?? {})[0]);
const living = (database: DatabaseSync) =>
  Object.fromEntries(
    ['folders', 'lecture_notes', 'note_components', 'chat_sessions', 'chat_messages', 'file_refs'].map(
      (table) => [table, count(database, `SELECT count(*) FROM ${table} WHERE deleted_at IS NULL`)],
    ),
  );
const WHOLE = { folders: 2, lecture_notes: 1, note_components: 5, chat_sessions: 1, chat_messages: 1 };
/**
 * Unlike WHOLE this names file_refs too: the emptied place is compared with toEqual, so a file
 * reference left alive there fails the test.
 */
const NOTHING = { ...Object.fromEntries(Object.keys(WHOLE).map((table) => [table, 0])), file_refs: 0 };

/** Everything is in this place, can be written to, and all files are whole. */
function expectWhole(database: DatabaseSync): void {
  expect(living(database)).toMatchObject(WHOLE);
  // Files are reached in two ways, from a component itself and through a file reference, and UNION
  // names a file found both ways once.
  const files = read(
    database,
    `SELECT file_path, file_name FROM file_metadata WHERE inode IN (
      SELECT file_inode FROM note_components WHERE deleted_at IS NULL
      UNION SELECT file_inode FROM file_ref_local_files)`,
  );
  const contents = files.map(({ file_path }) => readFileSync(String(file_path), 'utf8'));
  expect(contents).toEqual(
    expect.arrayContaining(['Bytes of recordings/forces.wav', 'Bytes of slides/forces.pdf']),
  );
  expect(contents).toEqual(expect.arrayContaining(['Bytes of videos/forces.mp4', 'Small picture']));
  // Fails with transfer_in_progress if a note is still held, which is how "can be written to" is
  // proved.
  database.exec("UPDATE lecture_notes SET title = 'Free'");
  expect(read(database, 'PRAGMA foreign_key_check')).toEqual([]);
}

async function recover(places: TestPlaces): Promise<void> {
  const { journal, source, target } = places;
  for (const { accountId, dataStore } of [source, target]) {
    await recoverReservations(dataStore, journal, accountId, () => true);
  }
}

interface Killed {
  readonly folder: string;
  /** False when it came to its end before. */
  readonly wasKilled: boolean;
}

async function killAfter(commit: number, what: string): Promise<Killed> {
  const folder = mkdtempSync(path.join(memoryFolder(), 'orvo-move-'));
  // With setpriv the kernel kills the child when its parent dies, so an aborted test run leaves no
  // process behind.
  const child = spawn(
    'setpriv',
    ['--pdeathsig', 'KILL', process.execPath, SCRIPT, folder, String(commit), what],
    {
      stdio: ['ignore', 'ignore', 'pipe'],
      env: { ...process.env, NODE_COMPILE_CACHE: path.join(tmpdir(), 'orvo-tests-compiled') },
    },
  );
  // Read from the start: a full pipe would block the child, and "close" waits for this stream to
  // end.
  const errors = text(child.stderr);
  const [, signal] = await once(child, 'close');
  // SIGKILL means the chosen commit was reached, SIGTERM that the script was through before it.
  // Any other end is a failure of the script itself, told by what it wrote to stderr.
  if (signal !== 'SIGKILL' && signal !== 'SIGTERM') throw new Error(await errors);
  return { folder, wasKilled: signal === 'SIGKILL' };
}

async function expectGoodEnd({ folder }: Killed): Promise<void> {
  const places = openPlaces(folder);
  try {
    await recover(places);
    // There is no job if the child died before it was written down; then everything must still be
    // on the device.
    const [left] = places.journal.involving(null);
    if (left && !isFinal(left)) {
      const title = () => places.databases.device.exec("UPDATE lecture_notes SET title = 'Lost'");
      // Without living notes the source has already been removed, and no hold on them is left to
      // be tested.
      if (count(places.databases.device, 'SELECT count(*) FROM lecture_notes WHERE deleted_at IS NULL')) {
        expect(title).toThrow('transfer_in_progress');
      }
      await (left.isCancelling ? takeBackMove : runMove)(places, left);
    }
    // Read anew, as the job has moved on. A cancelled move may end as completed too: once the
    // source is gone, takeBackMove finishes the move instead.
    const isMoved = places.journal.involving(null)[0]?.state === 'completed';
    const { device, ann } = places.databases;
    expectWhole(isMoved ? ann : device);
    expect(living(isMoved ? device : ann)).toEqual(NOTHING);
    for (const database of [device, ann]) {
      // A child killed early may not have created this table yet, and counting its rows would then
      // throw.
      const held = read(
        database,
        "SELECT name FROM sqlite_schema WHERE name = 'account_transfer_reservations'",
      );
      if (held.length > 0)
        expect(count(database, 'SELECT count(*) FROM account_transfer_reservations')).toBe(0);
    }
  } finally {
    places.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

test.each(['move', 'cancel'] as const)(
  'whenever the core dies in a %s, all is in one place and free',
  async (what) => {
    let commits = 0;
    for (let isOver = false; !isOver; ) {
      // Six children run at once, but their results are checked in order. With 15 commits the
      // third round tries 13 to 18: 13, 14 and 15 are killed, 16 comes to its end and stops the
      // loop.
      const next = Array.from({ length: 6 }, (_, index) => commits + index + 1);
      for (const killed of await Promise.all(next.map((commit) => killAfter(commit, what)))) {
        await expectGoodEnd(killed).catch((cause) => {
          throw new Error(`Killed after commit ${commits + 1}`, { cause });
        });
        isOver ||= !killed.wasKilled;
        if (killed.wasKilled) commits++;
      }
    }
    // Guards against a script that ends too early, with which the loop would pass after testing
    // hardly anything.
    expect(commits).toBeGreaterThan(what === 'move' ? 12 : 4);
  },
  120_000,
);
