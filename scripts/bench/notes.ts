/*
 * Fills libraries of three sizes and times how long listing, searching and opening notes take in
 * each. Operations are run directly in this process, and the list and the opened note are also
 * asked for from a page in a real window, which shows what the way there adds. One window serves
 * all sizes, while the folder, the database and the account are set up and taken down for each.
 * Figures that are to be compared are taken in turns by timeTogether.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { build } from 'vite';
import { windowlessEvent } from '#bridge/server/caller.ts';
import { openDoor, PAGE_ORIGIN } from '#bridge/server/door.ts';
import { runOperation, setAccountRunner } from '#bridge/server/registry.ts';
import { startBridgeServer } from '#bridge/server/server.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { initializeDatabase } from '#main/database/start/start.ts';
import { closeDatabase } from '#main/database/store/connection.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { locateUserData } from '#main/foundation/process/user-data.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { notesAlone } from '#main/notes/test-library.ts';
import { startDesktop } from '#platform/desktop/linux/adapter.ts';
import type { DesktopSession } from '../../tests/desktop-session.ts';
import { type Benchmark, median } from './benchmark.ts';

const root = path.resolve(import.meta.dirname, '../..');
const NOTES_IN_A_FOLDER = 20;
const SEGMENTS = 10_000;
const ROUNDS = 15;

/** What opening the program and a note cost a light and a heavy user, and how long a search takes them. */
export const measure: Benchmark = async ({ session, print }) => {
  // Registered once and before anything is asked; the sizes differ only in the database and
  // account behind the operations.
  setupNoteOperations(notesAlone);
  const window = await openWindow(session);
  for (const notes of [1000, 10_000, 50_000]) await measureLibrary(notes, window.time, print);
  await window.close();
};

/** How long an operation takes in the page, until it holds the answer. */
type TimeInWindow = (domain: string, operation: string, ...args: unknown[]) => Promise<number>;

/** A window with nothing in it but the bridge: drawing isn't what is measured. */
async function openWindow(
  session: DesktopSession,
): Promise<{ time: TimeInWindow; close: () => Promise<void> }> {
  const interfaceFolder = path.join(session.folder, 'notes-benchmark-page');
  // Bundles just the client side of the bridge, without the project's own Vite configuration. The
  // page below loads it as /client.js, so fileName and that address have to agree.
  await build({
    configFile: false,
    logLevel: 'error',
    root,
    build: {
      outDir: interfaceFolder,
      lib: { entry: 'bridge/client/window.ts', formats: ['es'], fileName: 'client' },
    },
  });
  writeFileSync(path.join(interfaceFolder, 'index.html'), '<script type="module" src="/client.js"></script>');

  // The door comes first, because the server is built on it and the desktop needs its port and
  // cookie.
  const door = await openDoor();
  const bridge = await startBridgeServer({ interfaceFolder, door });
  const desktop = await startDesktop({
    browserData: path.join(session.folder, 'notes-benchmark'),
    loopbackPort: door.port,
    cookie: door.cookie,
    languages: ['en'],
    resources: path.join(root, 'resources'),
  });
  const window = await desktop.windows.create({
    url: `${PAGE_ORIGIN}/`,
    bounds: { width: 800, height: 600 },
    globals: { __orvoPage: bridge.admit().token },
  });
  // The timed scripts call api in the page, so nothing may be timed before the page has loaded.
  await new Promise<void>((resolve) => window.on('loaded', resolve));
  return {
    // The clock runs inside the page, so sending the script there and its result back isn't
    // counted. Domain and operation are pasted in as code and the arguments as JSON: ('sidebar',
    // 'getLists') becomes api.sidebar.getLists(...[]). Only arguments that survive JSON can be
    // passed.
    time: (domain, operation, ...args) =>
      window.run<number>(`(async () => {
        const startedAt = performance.now();
        await api.${domain}.${operation}(...${JSON.stringify(args)});
        return performance.now() - startedAt;
      })()`),
    // The window goes first, while the server it talks to is still there.
    async close() {
      await desktop.close();
      await bridge.close();
    },
  };
}

/**
 * Runs all measurements for one size in a fresh temporary folder. The order matters: the tables
 * must exist before they are filled, the account must be set before anything is asked, and the
 * first search must come before the later ones.
 */
async function measureLibrary(
  notes: number,
  timeInWindow: TimeInWindow,
  print: Parameters<Benchmark>[0]['print'],
): Promise<void> {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-bench-'));
  const { log } = console;
  console.log = () => {};
  try {
    locateUserData(() => folder);
    const database = await initializeDatabase({ appVersion: 'bench' });
    const longNote = fill(database, notes);
    // As for a user who is signed in and works in two team spaces.
    const account = { accountId: 'user', dataStore: getDataStore().current, storageRoot: folder, auth: null };
    // Gives each operation the same account, whichever side asks. The id "user" is the one that
    // fill enters as a member of both teams.
    setAccountRunner((_operation, work) => runWithAccountOperation(account, work));
    const ask = (name: string, ...args: unknown[]) => runOperation(windowlessEvent(name), name, args);

    // The same list in three ways: the plain queries, the operation in this process and the
    // operation called from the window. The differences show what each layer adds.
    const [bare, tree, treeInWindow] = await timeTogether(
      () => timeOnce(() => readTreeBare(database)),
      () => timeOnce(() => ask('sidebar:getLists')),
      () => timeInWindow('sidebar', 'getLists'),
    );
    const size = `${notes} notes`;
    const rows = { what: 'the bare database', value: bare };
    print({
      name: `List of ${size}`,
      means: 'Until all names and folders of the sidebar are put together',
      value: tree,
      unit: 'ms',
      beside: rows,
    });
    // For 1,000 notes the condition is false, and spreading false adds no key, so that size has no
    // limit.
    print({
      name: '  until a window has it',
      means: 'With the way into the window',
      value: treeInWindow,
      unit: 'ms',
      beside: rows,
      // With few notes, waking the window takes longer than all the rest.
      ...(notes >= 10_000 && { atMostTimes: 3 }),
    });

    // Timed once and outside timeTogether, since a library has only one first search. The word
    // occurs in no title or text that fill writes, so nothing is found.
    const firstSearch = await timeOnce(() => ask('lectureNotes:search', 'zebra'));
    print({
      name: `First search of ${size}`,
      means: 'The first one after a start reads every text',
      value: firstSearch,
      unit: 'ms',
    });
    // Note 77 exists in all three sizes. The missing word is searched for again, this time after
    // the first search is done.
    const [title, missing, open, openInWindow] = await timeTogether(
      () => timeOnce(() => ask('lectureNotes:search', 'Lecture 77')),
      () => timeOnce(() => ask('lectureNotes:search', 'zebra')),
      () => timeOnce(() => ask('lectureNotes:getWithComponents', longNote)),
      () => timeInWindow('lectureNotes', 'getWithComponents', longNote),
    );
    print({
      name: `Later searches of ${size}`,
      means: 'For the title of a note',
      value: title,
      unit: 'ms',
      beside: { what: 'for a word that is nowhere', value: missing },
    });
    print({
      name: 'Opening three hours of text',
      means: `Until a window has the transcript of a long recording, among ${size}`,
      value: openInWindow,
      unit: 'ms',
      beside: { what: 'without the way into the window', value: open },
    });
  } finally {
    console.log = log;
    // The runner still points to this size's data store and must not outlive it. The database is
    // closed before its folder is removed.
    setAccountRunner(null);
    closeDatabase();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The median time of each. In turns, so that a busy machine slows all of them alike. */
async function timeTogether<Timed extends (() => Promise<number>)[]>(
  ...works: Timed
): Promise<{ [K in keyof Timed]: number }> {
  const times = works.map((): number[] => []);
  for (let round = 0; round < ROUNDS; round++) {
    // One after another and never at once: the first round runs each work in order, then the
    // second does, and so on. The medians come back in the order of the works, on which the
    // callers' destructuring relies.
    for (const [index, work] of works.entries()) times[index]?.push(await work());
  }
  return times.map(median) as { [K in keyof Timed]: number };
}

/**
 * Awaiting also accepts a plain value, so the synchronous readTreeBare can be timed like the
 * operations.
 */
async function timeOnce(work: () => unknown): Promise<number> {
  const startedAt = performance.now();
  await work();
  return performance.now() - startedAt;
}

function readTreeBare(database: DatabaseSync): void {
  // The length check in the third query passes over transcripts that are just an empty list, as
  // "[]" is two bytes long.
  for (const query of [
    'SELECT * FROM folders WHERE deleted_at IS NULL ORDER BY parent_id, name COLLATE NOCASE',
    'SELECT * FROM lecture_notes WHERE deleted_at IS NULL ORDER BY title COLLATE NOCASE',
    `SELECT DISTINCT note_id FROM note_components
      WHERE component_type = 'transcript' AND octet_length(content_text) > 2 AND deleted_at IS NULL`,
    "SELECT DISTINCT note_id FROM note_components WHERE component_type = 'slides' AND deleted_at IS NULL",
  ]) {
    // all() fetches the rows in full, so the reading itself is timed. An empty result would make
    // the comparison too fast to mean anything, so it stops the benchmark.
    if (database.prepare(query).all().length === 0) throw new Error(`Nothing to read: ${query}`);
  }
}

/** Answers the id of a note with a transcript of three hours. */
function fill(database: DatabaseSync, notes: number): string {
  // The transaction opened here is closed by the COMMIT at the end, so that hundreds of thousands
  // of rows aren't committed one by one.
  database.exec(`BEGIN;
    INSERT INTO channels (id, name) VALUES ('a', 'Team A'), ('b', 'Team B');
    INSERT INTO channel_members (id, channel_id, user_id, email) VALUES ('a', 'a', 'user', ''), ('b', 'b', 'user', '')`);
  const addFolder = database.prepare(
    "INSERT INTO folders (id, name, path, channel_id) VALUES (?, ?, '/', ?)",
  );
  const addNote = database.prepare(
    "INSERT INTO lecture_notes (id, folder_id, title, lecture_date, channel_id) VALUES (?, ?, ?, '2026-01-01', ?)",
  );
  const addComponent = database.prepare(
    `INSERT INTO note_components (id, note_id, component_type, title, content_text, channel_id)
      VALUES (?, ?, ?, ?, ?, ?)`,
  );
  const written = JSON.stringify(
    Array.from({ length: 20 }, (_, line) => ({
      type: 'p',
      children: [{ text: `Line ${line}: what was said about it.` }],
    })),
  );
  // One component of each type per note, so 50,000 notes have 250,000 components. Slides and
  // recordings have no text.
  const contents: Record<string, string | null> = {
    slides: null,
    recording: null,
    meeting_notes: written,
    summary: written,
    transcript: transcript(100),
  };
  let folderId = '';
  let firstNote = '';
  for (let note = 0; note < notes; note++) {
    // Of every four folders, two belong to no team, one to team a and one to team b: notes 0 to 39
    // have no channel, 40 to 59 are in a, 60 to 79 in b, and with 80 it starts over. A folder and
    // its notes share the channel.
    const channel = [null, null, 'a', 'b'][Math.floor(note / NOTES_IN_A_FOLDER) % 4] ?? null;
    if (note % NOTES_IN_A_FOLDER === 0) {
      folderId = createUuidV7();
      addFolder.run(folderId, `Course ${note / NOTES_IN_A_FOLDER}`, channel);
    }
    const noteId = createUuidV7();
    firstNote ||= noteId;
    addNote.run(noteId, folderId, `Lecture ${note}`, channel);
    for (const [type, content] of Object.entries(contents)) {
      // Only the very first note gets the transcript of 10,000 segments, and that text is built
      // just once; the others share one of 100.
      const isLong = noteId === firstNote && type === 'transcript';
      addComponent.run(createUuidV7(), noteId, type, type, isLong ? transcript(SEGMENTS) : content, channel);
    }
  }
  database.exec('COMMIT');
  return firstNote;
}

/**
 * Each entry holds a single segment of one second, and entries start 1,080 ms apart: 10,000 of
 * them span three hours, 100 of them 108 seconds.
 */
function transcript(segments: number): string {
  const entry = (_: unknown, index: number) => ({
    createdAt: index * 1080,
    relativeStart: index * 1080,
    segments: [
      { start: index * 1080, end: index * 1080 + 1000, text: `Sentence ${index} of a long lecture.` },
    ],
  });
  return JSON.stringify(Array.from({ length: segments }, entry));
}
