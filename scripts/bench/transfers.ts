/*
 * Times the move of a folder of 200 lectures from the device into an account that has just signed
 * in, and sets it beside hashing and copying the same recordings directly. The program starts
 * first; its database and recordings folder are then filled from outside while it runs. The plain
 * copies are timed before the sign-in, the transfer runs through the window's API, and a socket to
 * the core gives the longest standstill. Results are printed only if the transfer ends as
 * completed.
 */
import { randomBytes } from 'node:crypto';
import { copyFileSync, globSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { databasePathsIn } from '#main/database/paths.ts';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { flushFile } from '#main/foundation/files/replace-file.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { startProgram, writeServices } from '../../tests/program.ts';
import { startCloud } from '../../tests/services/cloud.ts';
import { WATCH_SOCKET } from '../watched-core.ts';
import type { Benchmark } from './benchmark.ts';
import { askCore } from './sync-files.ts';

const NOTES = 200;
/**
 * 1024 ** 3 / 200 is 5,368,709.12, so one recording has about 5.4 MB and 200 of them make up 1 GB.
 */
const RECORDING_BYTES = 1024 ** 3 / NOTES;
const WORDS_AN_HOUR = 9000;
const READINGS = 6;

/** A term of lectures goes from this device into an account; beside it, what its files cost anybody who copies with care. */
export const measure: Benchmark = async ({ session, print }) => {
  const cloud = await startCloud();
  writeServices(session, cloud.settings);
  const socket = path.join(session.folder, 'watch');
  const program = await startProgram(session, {
    entry: 'scripts/watched-core.ts',
    env: { [WATCH_SOCKET]: socket },
  });
  const { page } = program;
  // Needs the started program: `fill` writes into a recordings folder that it doesn't create
  // itself.
  const { recordings, folderId } = fill(program.userData);

  const plain = path.join(session.folder, 'plain');
  mkdirSync(plain);
  const beganPlain = performance.now();
  for (const file of globSync(path.join(recordings, '*.mp3'))) {
    for (let reading = 0; reading < READINGS; reading++) await hashFile(file);
    const copy = path.join(plain, path.basename(file));
    copyFileSync(file, copy);
    flushFile(copy);
  }
  const plainMs = performance.now() - beganPlain;

  await page.evaluate(() => window.api.auth.sendCode('ann@example.com'));
  const code = cloud.accounts.codeFor('ann@example.com') ?? '';
  await page.evaluate((sent) => window.api.auth.verifyCode('ann@example.com', sent), code);
  // This answer is thrown away; the `longestMs` that gets printed comes from the second call,
  // after the transfer.
  await askCore(socket);
  const began = performance.now();
  const state = await page.evaluate(async (sourceId) => {
    const { accounts } = window.api;
    const { selectedAccountId: targetAccountId } = await accounts.list();
    const job = await accounts.transferPrepare({
      requestId: 'term',
      sourceAccountId: null,
      targetAccountId,
      sourceKind: 'folder',
      sourceId,
      targetSpaceId: null,
    });
    const ended = await accounts.transferResume(null, job.id);
    // An error message wins over the state, so the exception below names the cause when there is
    // one.
    return ended.lastError ?? ended.state;
  }, folderId);
  const ownMs = performance.now() - began;
  if (state !== 'completed') throw new Error(`The notes didn't move: ${state}`);
  const { longestMs } = await askCore(socket);
  print({
    name: 'Notes change accounts',
    means: `${NOTES} lectures with 1 GB of recordings move to another account`,
    value: ownMs / 1000,
    unit: 's',
    beside: { what: 'six checked readings and a bare copy', value: plainMs / 1000 },
    atMostTimes: 1.5,
  });
  print({
    name: '  Orvo stands still',
    means: 'The longest time in which it does nothing else meanwhile',
    value: longestMs,
    unit: 'ms',
    atMost: 200,
  });
  await program.quit();
  await cloud.stop();
};

function fill(userData: string): { recordings: string; folderId: string } {
  const { dbPath, storageDir } = databasePathsIn(userData);
  const recordings = path.join(storageDir, 'recordings');
  // `using` closes the connection when `fill` returns or throws, so an exception before COMMIT
  // leaves none of the rows behind. The timeout allows five seconds of waiting for a lock that the
  // running program holds.
  using database = new DatabaseSync(dbPath, { timeout: 5000 });
  const folderId = createUuidV7();
  database.exec(`BEGIN; INSERT INTO folders (id, name, path) VALUES ('${folderId}', 'Term', '/')`);
  const addNote = database.prepare(
    "INSERT INTO lecture_notes (id, title, lecture_date, folder_id) VALUES (?, ?, '2026-03-02', ?)",
  );
  const addFile = database.prepare(
    "INSERT INTO file_metadata (inode, file_path, file_name, file_size, mime_type) VALUES (?, ?, ?, ?, 'audio/mpeg')",
  );
  const addPart = database.prepare(
    'INSERT INTO note_components (id, note_id, component_type, title, content_text, file_inode) VALUES (?, ?, ?, ?, ?, ?)',
  );
  // Made once and stored with each of the 200 notes, so the entry ids inside repeat from note to
  // note.
  const hour = transcript();
  for (let note = 0; note < NOTES; note++) {
    const id = createUuidV7();
    const file = path.join(recordings, `lecture-${note}.mp3`);
    // The file has to exist before its rows are written, because its inode number ties the
    // recording's component to `file_metadata`.
    writeFileSync(file, randomBytes(RECORDING_BYTES));
    const { ino, size } = statSync(file);
    addNote.run(id, `Lecture ${note}`, folderId);
    addFile.run(ino, file, path.basename(file), size);
    addPart.run(createUuidV7(), id, 'recording', 'Recording', null, ino);
    addPart.run(createUuidV7(), id, 'transcript', 'Transcript', hour, null);
  }
  database.exec('COMMIT');
  return { recordings, folderId };
}

/** With the time of each word, as recognised speech has it. */
function transcript(): string {
  // A word starts every 400 ms and lasts 350, so 9000 of them span 3,600,000 ms, which is one
  // hour.
  const words = Array.from({ length: WORDS_AN_HOUR }, (_, index) => ({
    text: `word${index % 977}`,
    start: index * 400,
    end: index * 400 + 350,
  }));
  // Makes 450 entries of 20 words, 8000 ms apart. Word times count from the start of the hour and
  // not of the entry: entry 1 begins at 8000, and so does its first word, number 20.
  const entries = Array.from({ length: WORDS_AN_HOUR / 20 }, (_, index) => {
    const spoken = words.slice(index * 20, index * 20 + 20);
    const text = spoken.map((word) => word.text).join(' ');
    return { id: createUuidV7(), relativeStart: index * 8000, segments: [{ text, words: spoken }] };
  });
  return JSON.stringify(entries);
}
