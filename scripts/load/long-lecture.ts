/**
 * Records a lecture of three hours while Orvo does everything else as well, and prints each minute how it does:
 * `node scripts/load/long-lecture.ts [hours] [speed]`. The sound comes faster than it is spoken. A shared machine recognises
 * speech two or three times as fast at most; with `quick` behind the speed sentences are numbered in place of recognised.
 */
import { appendFileSync, globSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { cutLecture } from '../../tests/lecture.ts';
import type { Program } from '../../tests/program.ts';
import { median, percentile } from '../bench/benchmark.ts';
import { buildInterface } from '../interface.ts';
import { addBareField, timeKeys } from '../key-times.ts';
import { startFullLoad } from './full-load.ts';
import { compareWords } from './heard-words.ts';
import { memoryByPart } from './memory-by-part.ts';

/**
 * The slice stops before the third argument, so `quick` isn't made a number; it is looked for only
 * in third place.
 */
const [hours = 3, speed = 2.5] = process.argv.slice(2, 4).map(Number);
const isQuick = process.argv[4] === 'quick';
/**
 * Seconds of sound, not of the clock: three hours are 10,800 s, which at a speed of 2.5 are given
 * in 4320 s, or 72 minutes.
 */
const SECONDS = hours * 3600;
const EACH_MS = Number(process.env.ORVO_LOAD_EACH_MS ?? 60_000);
const KEYS = 40;

const folder = path.resolve(process.env.ORVO_LOAD_RECORDS ?? '/tmp/orvo-long-lecture');
mkdirSync(folder, { recursive: true });
const tell = (what: string, values: object = {}) => {
  const line = `${new Date().toISOString().slice(11, 19)} ${what} ${JSON.stringify(values)}`;
  console.log(line);
  appendFileSync(path.join(folder, 'log.txt'), `${line}\n`);
};

await buildInterface();
const load = await startFullLoad(speed);
if (isQuick) {
  // Has to be set before the start. Node loads a module named by `--import` before the program's
  // own code.
  load.session.env.NODE_OPTIONS = `--import=${path.join(import.meta.dirname, 'quick-recogniser.ts')}`;
}
let program: Program | undefined;
try {
  program = await load.start();
  const { page } = program;
  page.setDefaultTimeout(60_000);
  await load.prepare(page);
  // `typing` needs both this field and the open note, so both are made ready before the first
  // measurement.
  await addBareField(page);
  await page.getByRole('treeitem', { name: 'Long lecture', exact: true }).click();
  await page.getByText('What is typed goes here.').waitFor();
  tell('Before it begins', { ...(await typing(page)), ...memoryByPart(program.pid) });

  const noteId = await load.record(page);
  const talk = cutLecture(path.join(load.session.folder, 'Leaves.m4a'), 0, 60);
  // Used twice, during the recording and after it, so that the log shows how the same file is
  // answered in both cases.
  const importIt = () =>
    page.evaluate(
      (filePath) =>
        window.api.transcription.transcribeAudioFile({ filePath, fileName: 'Leaves.m4a', language: 'en' }),
      talk,
    );
  tell('A file to write down meanwhile', await importIt());
  const stopWork = load.keepBusy(() => program);

  let typed = '';
  // The end is reached by the sound given, so a slower source makes the run longer, not the
  // lecture shorter.
  while (load.soundPlace() < SECONDS) {
    await sleep(EACH_MS);
    const sound = load.soundPlace();
    const lines = await segmentsOf(page, noteId);
    const times = await typing(page);
    typed += times.typed;
    // The lag is the sound given less the end of the latest segment: 600 s given and an end at
    // 588,400 ms make 12. With no segment yet it is all of the sound. `typed` is set to undefined
    // after `times` is spread, so that JSON leaves the letters out of the log.
    tell('Minute', {
      sound: Math.round(sound),
      lag: Math.round(sound - Math.max(0, ...lines.map(({ end }) => end)) / 1000),
      segments: lines.length,
      ...times,
      typed: undefined,
      ...memoryByPart(program.pid),
      ...(await sizes(page, program.userData)),
      ...(await otherWork(page)),
    });
  }
  const stopping = performance.now();
  const stopped = await page.evaluate(() => window.api.transcription.stopRecording());
  tell('Stopped', {
    success: stopped.success,
    error: stopped.error,
    ms: Math.round(performance.now() - stopping),
  });
  // Only now, so that the time for stopping was taken under the full load.
  stopWork();

  const lines = await segmentsOf(page, noteId);
  writeFileSync(path.join(folder, 'transcript.json'), JSON.stringify(lines));
  tell('Words', isQuick ? findMissingNumbers(lines) : compareWords(lines));
  const [recording = ''] = globSync(path.join(program.userData, '**/recordings/**/*.mp3'));
  tell('Recording', { sound: load.soundPlace(), bytes: statSync(recording).size, file: recording });
  const note = await page.evaluate(
    async (id) => (await window.api.noteComponents.getByType(id, 'meeting_notes'))[0],
    noteId,
  );
  const text = note?.content_text ?? '';
  // Everything but small letters is dropped from both sides, so spaces and line breaks don't
  // matter. The letters of all minutes must then stand in the note as one unbroken run; a single
  // lost or swapped one makes this false.
  tell('Typed', {
    letters: typed.length,
    isWhole: text.replaceAll(/[^a-z]/g, '').includes(typed.replaceAll(/[^a-z]/g, '')),
  });
  tell('The same file afterwards', await importIt());
  await page.getByText('Your transcript is ready').waitFor({ timeout: 300_000 });
  // Lets the work settle, so that these figures can be held against those from before the
  // beginning.
  await sleep(60_000);
  tell('A minute later', { ...(await typing(page)), ...memoryByPart(program.pid) });
  tell('Quit', { code: await program.quit() });
} catch (error) {
  tell('Failed', { error: String(error) });
  await program?.page.screenshot({ path: path.join(folder, 'failure.png'), timeout: 5000 }).catch(() => {});
  await program?.kill();
  // Kept until the bare `process.exit()` below, which uses this code; the `finally` block still
  // runs first.
  process.exitCode = 1;
} finally {
  writeFileSync(path.join(folder, 'program.log'), program?.log() ?? '');
  await load.stop();
}
process.exit();

/**
 * Sentences are numbered from 1, so the numbers 1, 2, 2, 5 give 5 sentences, one twice, and 3 and
 * 4 missing. What is lost after the highest number can't be seen here.
 */
function findMissingNumbers(lines: readonly { text: string }[]) {
  const numbers = lines.flatMap(({ text }) =>
    [...text.matchAll(/Sentence (\d+)/g)].map(([, one]) => Number(one)),
  );
  const there = new Set(numbers);
  const last = Math.max(...numbers);
  return {
    sentences: last,
    twice: numbers.length - there.size,
    missing: Array.from({ length: last }, (_, index) => index + 1).filter((one) => !there.has(one)),
  };
}

async function segmentsOf(page: Page, noteId: string) {
  const text = await page.evaluate(
    async (id) => (await window.api.noteComponents.getByType(id, 'transcript'))[0]?.content_text,
    noteId,
  );
  return (JSON.parse(text ?? '[]') as TranscriptEntry[]).flatMap(({ segments = [] }) => segments);
}

/** In the note, and in a bare field of the same window, which shows what this machine can do just now. */
async function typing(page: Page) {
  // The same letters go into both fields, so a difference in time comes from the field and not
  // from the keys. They are drawn anew on each call, from a (97) to z (122).
  const letters = Array.from({ length: KEYS }, () =>
    String.fromCharCode(97 + Math.floor(Math.random() * 26)),
  );
  await page.locator('[data-slate-editor]').first().click();
  // A click may put the cursor in the middle of the text. Typing there would break up the earlier
  // letters, which must stay in one run for the check at the end.
  await page.keyboard.press('Control+End');
  const note = await timeKeys(page, letters);
  await page.locator('#bare-field').click();
  const field = await timeKeys(page, letters);
  const round = (value: number) => Math.round(value * 10) / 10;
  return {
    key: round(median(note)),
    key95: round(percentile(note, 0.95)),
    bare: round(median(field)),
    bare95: round(percentile(field, 0.95)),
    typed: letters.join(''),
  };
}

/** What the rest has come to. */
async function otherWork(page: Page) {
  const wiki = await page.evaluate(() => window.api.wiki.getProgress());
  // "running 12+3/1" means 12 completed, 3 skipped and 1 failed.
  return {
    posts: load.cloud.slack.messages.length,
    wiki: `${wiki.state} ${wiki.completed}+${wiki.skipped}/${wiki.failed}`,
    uploaded: load.uploaded(),
  };
}

async function sizes(page: Page, userData: string) {
  // The sum is rounded, not each file: two of 0.4 MB show as 1. A file that vanishes between the
  // listing and the look at its size counts as nothing.
  const megabytes = (pattern: string) =>
    Math.round(
      globSync(path.join(userData, pattern)).reduce(
        (sum, file) => sum + (statSync(file, { throwIfNoEntry: false })?.size ?? 0),
        0,
      ) /
        2 ** 20,
    );
  const { uploadQueue } = await page.evaluate(() => window.api.desktopSync.getStatus());
  // `performance.memory` exists in Chromium only and is not in TypeScript's types, hence the cast.
  const heap = await page.evaluate(
    () => (performance as unknown as { memory: { usedJSHeapSize: number } }).memory.usedJSHeapSize,
  );
  return {
    database: megabytes('data/database/*.db'),
    wal: megabytes('data/database/*-wal'),
    storage: megabytes('data/storage/**/*.*'),
    settings: megabytes('storage-*.json'),
    waiting: uploadQueue?.count,
    heap: Math.round(heap / 2 ** 20),
  };
}
