import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { WebSocket } from 'ws';
import { connect } from '#bridge/client/connection.ts';
import { PAGE_HOST, PAGE_ORIGIN } from '#bridge/server/door.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { windowlessEvent } from '#bridge/server/routing.ts';
import { startBridgeServer } from '#bridge/server/server.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/accounts/operation-context.ts';
import { closeDatabase } from '#main/database/connection.ts';
import { locateUserData } from '#main/database/paths.ts';
import { initializeDatabase } from '#main/database/start.ts';
import { getDataStore } from '#main/database/swappable-data-store.ts';
import { setupNoteOperations } from '#main/notes/operations.ts';
import { createUuidV7 } from '#main/sync/row-id.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES_IN_A_FOLDER = 20;
const SEGMENTS = 10_000;
const ROUNDS = 15;

/** What opening the program and a note cost a light and a heavy user, and how long a search takes them. */
export const measure: Benchmark = async ({ print }) => {
  setupNoteOperations();
  for (const notes of [1000, 10_000]) await measureLibrary(notes, print);
};

async function measureLibrary(notes: number, print: Parameters<Benchmark>[0]['print']): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'orvo-bench-'));
  const { log } = console;
  console.log = () => {};
  const server = await startBridgeServer({ interfaceFolder: folder });
  const { token } = server.admit();
  const window = new Worker(import.meta.filename, {
    workerData: { port: server.port, token },
    // A page has no native help to read messages.
    env: { ...process.env, MSGPACKR_NATIVE_ACCELERATION_DISABLED: 'true' },
  });
  try {
    locateUserData(() => folder);
    const database = await initializeDatabase({ appVersion: 'bench' });
    const longNote = fill(database, notes);
    // As for a user who is signed in and works in two team spaces.
    const account: AccountOperationContext = {
      accountId: 'user',
      dataStore: getDataStore().current,
      storageRoot: folder,
      auth: null,
    };
    const ask = (name: string, ...args: unknown[]) =>
      runWithAccountOperation(account, () => runOperation(windowlessEvent(name), name, args));
    const timeInWindow = (name: string, ...args: unknown[]) =>
      new Promise<number>((resolve, reject) => {
        window.once('message', ({ duration, error }) =>
          error ? reject(new Error(error)) : resolve(duration),
        );
        window.postMessage({ name, args });
      });

    const ofLibrary = `, ${notes} notes`;
    const [bare, tree, treeInWindow] = await timeTogether(
      () => timeOnce(() => readTreeBare(database)),
      () => timeOnce(() => ask('sidebar:getTree')),
      () => timeInWindow('sidebar:getTree'),
    );
    print(`Note tree from the core${ofLibrary}`, tree, 'ms');
    print('  beside the same rows from SQLite', tree / bare, '×');
    print('  in a window', treeInWindow, 'ms');
    // With few notes, waking the window takes longer than all the rest.
    const target = notes < 10_000 ? '' : ' (3 or less)';
    print(`  in a window, beside the same rows${target}`, treeInWindow / bare, '×');

    const firstSearch = await timeOnce(() => ask('lectureNotes:search', 'zebra'));
    print(`First search, which reads every text${ofLibrary}`, firstSearch, 'ms');
    const [title, missing, open, openInWindow] = await timeTogether(
      () => timeOnce(() => ask('lectureNotes:search', 'Lecture 77')),
      () => timeOnce(() => ask('lectureNotes:search', 'zebra')),
      () => timeOnce(() => ask('lectureNotes:getWithComponents', longNote)),
      () => timeInWindow('lectureNotes:getWithComponents', longNote),
    );
    print(`Search for a title${ofLibrary}`, title, 'ms');
    print('  for a word that no note holds', missing, 'ms');
    print(`Open a three-hour transcript${ofLibrary}`, open, 'ms');
    print('  in a window', openInWindow, 'ms');
  } finally {
    console.log = log;
    await window.terminate();
    await server.close();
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
    for (const [index, work] of works.entries()) times[index]?.push(await work());
  }
  return times.map(median) as { [K in keyof Timed]: number };
}

async function timeOnce(work: () => unknown): Promise<number> {
  const startedAt = performance.now();
  await work();
  return performance.now() - startedAt;
}

function readTreeBare(database: DatabaseSync): void {
  for (const query of [
    'SELECT * FROM folders WHERE deleted_at IS NULL ORDER BY parent_id, name COLLATE NOCASE',
    'SELECT * FROM lecture_notes WHERE deleted_at IS NULL ORDER BY title COLLATE NOCASE',
    `SELECT DISTINCT note_id FROM note_components
      WHERE component_type = 'transcript' AND octet_length(content_text) > 2 AND deleted_at IS NULL`,
    "SELECT DISTINCT note_id FROM note_components WHERE component_type = 'slides' AND deleted_at IS NULL",
  ]) {
    if (database.prepare(query).all().length === 0) throw new Error(`Nothing to read: ${query}`);
  }
}

/** Answers the id of a note with a transcript of three hours. */
function fill(database: DatabaseSync, notes: number): string {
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
    const channel = [null, null, 'a', 'b'][Math.floor(note / NOTES_IN_A_FOLDER) % 4] ?? null;
    if (note % NOTES_IN_A_FOLDER === 0) {
      folderId = createUuidV7();
      addFolder.run(folderId, `Course ${note / NOTES_IN_A_FOLDER}`, channel);
    }
    const noteId = createUuidV7();
    firstNote ||= noteId;
    addNote.run(noteId, folderId, `Lecture ${note}`, channel);
    for (const [type, content] of Object.entries(contents)) {
      const isLong = noteId === firstNote && type === 'transcript';
      addComponent.run(createUuidV7(), noteId, type, type, isLong ? transcript(SEGMENTS) : content, channel);
    }
  }
  database.exec('COMMIT');
  return firstNote;
}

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

/** Stands for a page: what it does must not count as the core's work. */
function answerAsWindow(): void {
  const headers = { host: PAGE_HOST, origin: PAGE_ORIGIN };
  const address = `ws://127.0.0.1:${workerData.port}/bridge`;
  const connection = connect(new WebSocket(address, workerData.token, { headers }) as never);
  parentPort?.on('message', ({ name, args }) =>
    timeOnce(() => connection.invoke(name, args)).then(
      (duration) => parentPort?.postMessage({ duration }),
      (error) => parentPort?.postMessage({ error: error.message }),
    ),
  );
}

if (!isMainThread) answerAsWindow();
