/*
 * Makes a long sound file out of the short lecture, then lets the program import it while a
 * separate process recognises the same file. The import runs as a background job, which is polled
 * until it ends; each poll also measures memory. Afterwards the stored transcript is read back, so
 * that its length can be set beside the text of the bare recogniser.
 */
import { execFile, execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { promisify } from 'node:util';
import { parseTranscriptEntries } from '#shared/transcript/stored.ts';
import { type Program, startProgram } from '#tests/program.ts';
import { memoryOf, processTree } from '../process-tree.ts';
import type { Benchmark } from './benchmark.ts';

const root = path.resolve(import.meta.dirname, '../..');
const MINUTES = Number(process.env.BENCH_IMPORT_MINUTES ?? 15);

/**
 * A long file becomes a note, without speakers, while the bare recogniser writes down the same file: a busy machine
 * then holds up both alike.
 */
export const measure: Benchmark = async ({ session, print }) => {
  const file = path.join(session.folder, 'long.mp3');
  const lecture = path.join(root, 'tests/fixtures/lecture/lecture.flac');
  const length = String(MINUTES * 60);
  // The lecture repeats without end, and the length cuts it off: 15 minutes make 900 seconds.
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '-1', '-i', lecture, '-t', length, '-y', file]);
  const program = await startProgram(session);
  try {
    // Both start together, and the results wait for the slower one. A failure of either ends the
    // benchmark.
    const [ours, bare] = await Promise.all([importFile(program, file), writeBarely(file)]);
    print({
      name: 'A recording from a file',
      means: `Until ${MINUTES} minutes of sound are written down in a note`,
      value: ours.seconds,
      unit: 's',
      beside: { what: 'the bare speech recogniser', value: bare.seconds },
      atMostTimes: 1.1,
    });
    print({
      name: '  memory at its end',
      means: 'What Orvo and its helpers need when the file is nearly done',
      value: ours.late,
      unit: 'MB',
      beside: { what: 'after a quarter of the file', value: ours.early },
    });
    print({
      name: '  letters written down',
      means: 'Whether anything is missing',
      value: ours.letters,
      unit: 'letters',
      beside: { what: 'the bare speech recogniser', value: bare.text.length },
    });
  } finally {
    await program.kill();
  }
};

async function writeBarely(file: string): Promise<{ text: string; seconds: number }> {
  const script = path.join(root, 'scripts', 'bare-recognizer.ts');
  // Leaves this process a single thread in the pool of libuv, where Node would otherwise start
  // four.
  const env = { ...process.env, UV_THREADPOOL_SIZE: '1' };
  // The whole transcript comes through stdout. Node ends a child that writes more than about 1 MB
  // unless this limit is raised.
  const { stdout } = await promisify(execFile)(process.execPath, [script, file], { env, maxBuffer: 1e8 });
  return JSON.parse(stdout);
}

async function importFile({ page, pid }: Program, filePath: string) {
  const started = performance.now();
  const answer = await page.evaluate(
    (chosen) =>
      window.api.transcription.transcribeAudioFile({ ...chosen, language: 'en', diarizationEnabled: false }),
    { filePath, fileName: 'long.mp3' },
  );
  if (!answer.success) throw new Error(answer.error);
  // Both stay NaN if the job is over before the first poll sees it at work.
  let early = Number.NaN;
  let late = Number.NaN;
  for (;;) {
    const job = await page.evaluate(() => window.api.backgroundTranscription.getActive());
    // A job that is no longer listed counts as done, just as a completed one does. Only the status
    // of an error makes the import fail.
    if (!job || job.status === 'completed') break;
    if (job.status === 'error') throw new Error(job.error);
    late = memoryOf(processTree(pid).filter(isOwn));
    // Keeps following the latest reading until a quarter is done, then stands still. With polls at
    // 10, 24, 26 and 98 percent, the early value comes from 24 and the late one from 98.
    if (job.progress < 25) early = late;
    // The end is noticed at the next poll, so the measured time can be about half a second too
    // long.
    await wait(500);
  }
  const seconds = (performance.now() - started) / 1000;
  const stored = await page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    const [transcript] = await window.api.noteComponents.getByType(note?.id ?? '', 'transcript');
    return transcript?.content_text;
  });
  // An entry may have no segments, and then adds nothing. The texts are joined by single spaces,
  // which count as letters in the sum.
  const texts = parseTranscriptEntries(stored).flatMap(({ segments = [] }) =>
    segments.map(({ text }) => text),
  );
  return { seconds, early, late, letters: texts.join(' ').length };
}

/** The core and its helpers, not the browser. */
function isOwn(pid: number): boolean {
  try {
    return !readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('chrom');
  } catch {
    return false;
  }
}
