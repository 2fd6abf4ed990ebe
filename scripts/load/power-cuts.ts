/**
 * Cuts the power while Orvo records, restores a note and imports a file, and tells what the next start finds:
 * `node scripts/load/power-cuts.ts`. Orvo's data lies on a small disk of its own; a copy of what has reached that disk is
 * what a cut would leave. Only root may mount such disks.
 */
import { execFileSync } from 'node:child_process';
import { readFileSync, statSync, truncateSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { browsersBelow, startDesktopSession } from '../../tests/desktop-session.ts';
import { cutLecture } from '../../tests/lecture.ts';
import { type Program, startProgram } from '../../tests/program.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { buildInterface } from '../interface.ts';
import { speakLecture } from './full-load.ts';

const DISK_BYTES = 4 * 2 ** 30;
/** Longer than the system keeps what was written in memory, so that both sides of that are seen. */
const RECORDED_MS = 50_000;
const PAGES = 300;
const TALK_SECONDS = 60;
/** A recording writes all the time, and a copy is only true when nothing was written meanwhile. */
const COPY_TRIES = 100;
/** What the recorder may be behind at a cut: it syncs each few seconds. */
const MOST_LOST_SECONDS = 8;

interface Cut {
  readonly name: string;
  readonly disk: string;
  /** What the start after it should find. */
  check(page: Page): Promise<{ isWell: boolean } & Record<string, unknown>>;
}

const run = (command: string, ...args: string[]) =>
  execFileSync(command, args, { encoding: 'utf8', stdio: 'pipe' }).trim();

await buildInterface();
const session = await startDesktopSession();
const sound = await startSoundServer();
await sound.addMicrophone('desk-mic', 'Desk microphone');
Object.assign(session.env, sound.env);
const lecture = speakLecture(session, 1);
const disk = path.join(session.folder, 'disk');
const folder = session.env.XDG_CONFIG_HOME as string;
const cuts: Cut[] = [];
let program: Program | undefined;
let failures = 0;

try {
  writeFileSync(disk, '');
  truncateSync(disk, DISK_BYTES);
  run('mkfs.ext4', '-q', disk);
  mount(disk);
  program = await startProgram(session);
  await causeTrouble(program.page);
  await end(program);
  for (const cut of cuts) {
    mount(cut.disk);
    program = await startProgram(session);
    const found = await cut.check(program.page);
    if (!found.isWell) failures++;
    console.log(`${found.isWell ? 'Well ' : 'WRONG'} ${cut.name}`, JSON.stringify(found));
    await end(program);
  }
} finally {
  await program?.kill();
  unmount();
  await sound.stop();
  await session.stop();
}
process.exit(failures > 0 ? 1 : 0);

async function causeTrouble(page: Page): Promise<void> {
  const bytes = Buffer.from(makePdf(Array.from({ length: PAGES }, (_, page) => `Fact ${page}`)));
  const note = await addNote(page, 'Restored');
  const saved = await page.evaluate(
    async ({ noteId, text }) => {
      const fileData = new TextEncoder().encode(text);
      return window.api.noteComponents.saveSlidesFile({ noteId, fileName: 'Slides.pdf', fileData });
    },
    { noteId: note, text: bytes.toString() },
  );
  if (!saved.success) throw new Error(saved.error);
  // Long ago, as far as the disk is concerned.
  run('sync', '-f', folder);
  const restored = await page.evaluate(async (id) => {
    await window.api.lectureNotes.delete(id);
    return (await window.api.noteTrash.restore(id)).noteId;
  }, note);
  await cutPower('A note was restored', async (after) => {
    const file = await fileOf(after, restored, 'slides');
    return { isWell: file.equals(bytes), bytes: file.length, zeros: zerosOf(file) };
  });

  const talk = cutLecture(path.join(session.folder, 'Talk.mp3'), 0, TALK_SECONDS);
  const answer = await page.evaluate(
    (filePath) =>
      window.api.transcription.transcribeAudioFile({ filePath, fileName: 'Talk.mp3', language: 'en' }),
    talk,
  );
  if (!answer.success) throw new Error(JSON.stringify(answer));
  while (await isImporting(page)) await sleep(50);
  await cutPower('A file was imported', async (after) => {
    const notes = await after.evaluate(() => window.api.lectureNotes.getAll());
    const imported = notes.find(({ title }) => title !== 'Restored' && title !== 'Recorded');
    const file = imported ? await fileOf(after, imported.id, 'recording') : Buffer.alloc(0);
    const seconds = Math.round(secondsOf(file));
    return { isWell: seconds === TALK_SECONDS, seconds, zeros: zerosOf(file) };
  });

  const recorded = await addNote(page, 'Recorded');
  const began = await page.evaluate(
    (noteId) => window.api.transcription.startRecording({ noteId, lectureLanguage: 'en' }),
    recorded,
  );
  if (!began.success) throw new Error(began.error);
  const checkRecording = (seconds: number) => async (after: Page) => {
    const file = await fileOf(after, recorded, 'recording');
    const lost = Math.round((seconds - secondsOf(file)) * 10) / 10;
    return { isWell: lost < MOST_LOST_SECONDS && zerosOf(file) === 0, seconds, lost, zeros: zerosOf(file) };
  };
  await sleep(RECORDED_MS / 2);
  await cutPower('A recording runs', checkRecording(lecture.place()));
  await sleep(RECORDED_MS / 2);
  await cutPower('A recording still runs', checkRecording(lecture.place()));
  await page.evaluate(() => window.api.transcription.stopRecording());
  await cutPower('A recording has ended', checkRecording(lecture.place()));
}

function addNote(page: Page, title: string): Promise<string> {
  return page.evaluate(
    async (name) => (await window.api.lectureNotes.create({ title: name, lecture_date: '2026-05-04' })).id,
    title,
  );
}

async function isImporting(page: Page): Promise<boolean> {
  const job = await page.evaluate(() => window.api.backgroundTranscription.getActive());
  return job !== null && isJobInProgress(job);
}

/** The file itself, as Orvo leads to it. */
async function fileOf(page: Page, noteId: string, type: 'slides' | 'recording'): Promise<Buffer> {
  const file = await page.evaluate(
    async ([id, wanted]) =>
      (await window.api.noteComponents.getByNoteId(id)).find(
        ({ component_type }) => component_type === wanted,
      )?.file?.file_path,
    [noteId, type] as const,
  );
  return file && statSync(file, { throwIfNoEntry: false }) ? readFileSync(file) : Buffer.alloc(0);
}

/** Of frames that a player can read. */
function secondsOf(recording: Buffer): number {
  const BYTES_PER_SECOND = 96_000 / 8;
  return (recording.length - zerosOf(recording)) / BYTES_PER_SECOND;
}

/** In whole blocks of the disk: what was never written there reads like that. */
function zerosOf(file: Buffer): number {
  const BLOCK = 4096;
  let zeros = 0;
  for (let place = 0; place < file.length; place += BLOCK) {
    const block = file.subarray(place, place + BLOCK);
    if (block.every((byte) => byte === 0)) zeros += block.length;
  }
  return zeros;
}

async function cutPower(name: string, check: Cut['check']): Promise<void> {
  const copy = `${disk}-${cuts.length}`;
  const device = path.basename(run('findmnt', '-no', 'SOURCE', folder));
  const written = () => readFileSync(`/sys/block/${device}/stat`, 'utf8').trim().split(/\s+/)[4];
  for (let tries = 1; ; tries++) {
    const before = written();
    run('cp', '--sparse=always', disk, copy);
    if (written() === before) break;
    if (tries === COPY_TRIES) throw new Error('The disk is never at rest');
  }
  cuts.push({ name, disk: copy, check });
}

async function end(running: Program): Promise<void> {
  const browsers = browsersBelow(running.userData);
  await running.kill();
  for (const pid of browsers) {
    try {
      process.kill(pid, 'SIGKILL');
    } catch {
      // It has ended with another one.
    }
  }
  await sleep(500);
  unmount();
}

function mount(image: string): void {
  run('mount', '-o', 'loop', image, folder);
}

function unmount(): void {
  try {
    run('umount', '--lazy', folder);
  } catch {
    // It isn't mounted.
  }
}
