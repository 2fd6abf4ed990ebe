import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { promisify } from 'node:util';
import { HelperPipeline } from '#platform/speech/pipeline.ts';
import type { AlignedSegment, SpeechSession } from '#platform/speech/speech.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import type { DesktopSession } from '../../tests/desktop-session.ts';
import {
  type Lecture,
  OWN_SPEECH_MODELS,
  readLecture,
  textOf,
  wordErrorRate,
  wrongSpeakerRate,
} from '../../tests/lecture.ts';
import { startProgram } from '../../tests/program.ts';
import { startSoundServer } from '../../tests/services/sound-server.ts';
import { type Benchmark, median } from './benchmark.ts';

const root = path.resolve(import.meta.dirname, '../..');

const LECTURE_FILE = path.join(root, 'tests', 'fixtures', 'lecture', 'lecture.flac');
const MEMORY_MINUTES = 20;

/** How well and how soon a lecture is written down, beside the bare recogniser in the same run. */
export const measure: Benchmark = async ({ session, print }) => {
  const lecture = readLecture();
  const seconds = lecture.samples.length / SAMPLE_RATE;

  const bare = await writeBarely();
  const bareWords = 100 * wordErrorRate(textOf(lecture), bare.text);
  print('Speech: words wrong, bare recogniser', bareWords, '%');

  const text = await load({ tellsApart: false });
  const before = cpuSeconds(text);
  const written = await writeDown(text, lecture);
  const cpu = cpuSeconds(text) - before;
  const words = 100 * wordErrorRate(textOf(lecture), written.final.map((one) => one.text).join(' '));
  print('Speech: words wrong, live (2 points more at most)', words, '%');
  print('Speech: processor time a second, bare recogniser', bare.cpuSeconds / seconds, 's');
  print('Speech: processor time a second, live', cpu / seconds, 's');
  print('Ratio of the two (1.3 or less)', cpu / bare.cpuSeconds, '×');

  text.close();

  const delays = await measureDelays(session, lecture);
  print('Speech: end of a sentence to its text (1.3 or less)', median(delays), 's');
  print('Speech: the slowest sentence (2.5 or less)', Math.max(...delays), 's');

  const speakers = await load({ tellsApart: true });
  const told = await writeDown(speakers, lecture);
  print(
    'Speech: given to the wrong speaker, live (3 or less)',
    100 * wrongSpeakerRate(lecture, told.live),
    '%',
  );
  print('Speech: the same at the end (1.5 or less)', 100 * wrongSpeakerRate(lecture, told.final), '%');

  const [half = 0, whole = 0] = await measureMemory(speakers, lecture);
  print('Speech: memory after ten minutes', half, 'MB');
  print('Speech: memory after twenty minutes (900 or less)', whole, 'MB');
  print('Ratio of the two (1.05 or less)', whole / half, '×');
  speakers.close();
};

async function writeBarely(): Promise<{ text: string; cpuSeconds: number }> {
  const { stdout } = await promisify(execFile)(
    process.execPath,
    [path.join(root, 'scripts', 'bare-recognizer.ts')],
    { env: { ...process.env, UV_THREADPOOL_SIZE: '1' }, maxBuffer: 1_000_000 },
  );
  return JSON.parse(stdout);
}

function load({ tellsApart }: { tellsApart: boolean }): Promise<HelperPipeline> {
  return HelperPipeline.load({ ...OWN_SPEECH_MODELS, transcriptionOnly: !tellsApart });
}

/** As fast as it is taken. `live`: each stretch as it was told first. */
async function writeDown(pipeline: HelperPipeline, { samples }: Lecture) {
  const session = pipeline.createSession();
  const live: AlignedSegment[] = [];
  session.on('segments', (segments) => live.push(...segments.slice(-1)));
  await pushAll(session, samples);
  const { segments: final } = await session.finalize();
  await session.close();
  return { live, final };
}

async function pushAll(session: SpeechSession, samples: Float32Array): Promise<void> {
  for (let place = 0; place < samples.length; place += SAMPLE_RATE) {
    await session.push(samples.slice(place, place + SAMPLE_RATE));
  }
}

/**
 * In the real program, with the lecture spoken into its microphone: from the true end of each sentence until its text
 * stands in the note.
 */
async function measureDelays(session: DesktopSession, { sentences }: Lecture): Promise<number[]> {
  const sound = await startSoundServer();
  const microphone = await sound.addMicrophone('bench-mic');
  const program = await startProgram(session, { env: sound.env });
  try {
    const started = await program.page.evaluate(startRecording);
    // The models are loaded by then; a recording that has just begun waits for them once.
    await sleep(10_000);
    const spokenFrom = Date.now();
    await microphone.play(LECTURE_FILE);
    await sleep(5_000);
    const saved = await program.page.evaluate(() => window.saved ?? []);
    await program.page.evaluate(() => window.api.transcription.stopRecording());
    return sentences.flatMap(({ end }) => {
      const saidAt = spokenFrom + 1000 * end;
      // The last sounds of a sentence are too soft to count as speech.
      const line = saved.find((one) => started + one.end + 300 >= saidAt);
      return line ? [(line.at - saidAt) / 1000] : [Number.POSITIVE_INFINITY];
    });
  } finally {
    await program.quit();
    await sound.stop();
  }
}

declare global {
  interface Window {
    /** When a text came, and where on the recording's timeline it ends. */
    saved?: { at: number; end: number }[];
  }
}

/** Runs in the program's window; answers when the recording's timeline begins. */
async function startRecording(): Promise<number> {
  const { storage, lectureNotes, noteComponents, transcription } = window.api;
  await storage.set('settings', 'transcription.diarizationEnabled', false);
  const { id } = await lectureNotes.create({ title: 'Benchmark', lecture_date: '2026-03-02' });
  const saved: { at: number; end: number }[] = [];
  window.saved = saved;
  transcription.onSegmentSaved(async () => {
    const at = Date.now();
    const [transcript] = await noteComponents.getByType(id, 'transcript');
    const entries: TranscriptEntry[] = JSON.parse(transcript?.content_text ?? '[]');
    const ends = entries.flatMap(({ segments = [] }) => segments.map(({ end }) => end));
    saved.push({ at, end: Math.max(0, ...ends) });
  });
  const { status } = await transcription.startRecording({ noteId: id, lectureLanguage: 'en' });
  return status?.startedAt ?? 0;
}

/** Of the helper, in MB, after half of the time and after all of it. */
async function measureMemory(pipeline: HelperPipeline, { samples }: Lecture): Promise<number[]> {
  const session = pipeline.createSession();
  const figures: number[] = [];
  for (let minutes = 0; minutes < MEMORY_MINUTES; minutes += samples.length / SAMPLE_RATE / 60) {
    if (minutes >= MEMORY_MINUTES / 2 && figures.length === 0) figures.push(memory(pipeline));
    await pushAll(session, samples);
  }
  figures.push(memory(pipeline));
  await session.finalize();
  await session.close();
  return figures;
}

function memory({ pid }: HelperPipeline): number {
  return Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;
}

/** The kernel counts in hundredths of a second. */
function cpuSeconds({ pid }: HelperPipeline): number {
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ');
  return (Number(fields[11]) + Number(fields[12])) / 100;
}
