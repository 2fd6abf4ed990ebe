/*
 * Compares the helper process that writes speech down with a bare recogniser in a process of its
 * own, by misheard words and processor time, and then looks at the helper's memory. One lecture is
 * written down as it is, then again from harder places, and at last repeated for about twenty
 * minutes in a single session. Sound goes in a second at a time through pushAll, and the text is
 * taken from what finalize returns. Whoever loads a pipeline closes it, while writeDown and
 * measureMemory close only their sessions.
 */
import { execFile } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { promisify } from 'node:util';
import { HelperPipeline } from '#platform/speech/pipeline.ts';
import type { SpeechSession } from '#platform/speech/speech.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import {
  type Lecture,
  OWN_SPEECH_MODELS,
  readLecture,
  readSound,
  textOf,
  wordErrorRate,
} from '../../tests/lecture.ts';
import { placesOfLecture, textWithSpanishInside } from '../lecture-elsewhere.ts';
import type { Benchmark } from './benchmark.ts';

const root = path.resolve(import.meta.dirname, '../..');
const MEMORY_MINUTES = 20;

/** Where lectures are harder to understand. */
const PLACES = [
  {
    name: '  with an echo',
    means: 'The same lecture in a hall',
    make: placesOfLecture.withEcho,
    atMostMore: 3,
  },
  {
    name: '  with noise',
    means: 'The same, with noise 15 dB softer than the voices',
    make: placesOfLecture.withNoise,
    atMostMore: 3,
  },
  {
    name: '  with Spanish inside',
    means: 'The same, with 42 s of another language; Orvo finds out what is spoken',
    make: placesOfLecture.withSpanishInside,
    language: '',
  },
];

/** What the helper process makes of a lecture, beside the bare recogniser in the same run. */
export const measure: Benchmark = async ({ session, print }) => {
  const lecture = readLecture();
  const seconds = lecture.samples.length / SAMPLE_RATE;

  // Runs to its end before the helper is loaded, so that neither disturbs the other's processor
  // time.
  const bare = await writeBarely();
  const bareWords = 100 * wordErrorRate(textOf(lecture), bare.text);

  const text = await load({ tellsApart: false });
  // Read after loading, so that only the writing down counts and not the loading of the models.
  const before = cpuSeconds(text);
  const written = await writeDown(text, lecture.samples);
  const cpu = cpuSeconds(text) - before;
  const words = 100 * wordErrorRate(textOf(lecture), written);
  print({
    name: 'Misheard words',
    means: 'Of a lecture that is written down while it is said',
    value: words,
    unit: '%',
    beside: { what: 'the bare recogniser, with the whole lecture at hand', value: bareWords },
    atMostMore: 2,
  });
  // For example, 90 s of processor time for 600 s of speech are 9 s a minute.
  print({
    name: 'Writing down what is said',
    means: 'Processor time for each minute of speech',
    value: (cpu / seconds) * 60,
    unit: 's a minute',
    beside: { what: 'the bare recogniser', value: (bare.cpuSeconds / seconds) * 60 },
    atMostTimes: 1.3,
  });
  text.close();

  const file = path.join(session.folder, 'lecture.wav');
  // A place without a language of its own counts as English. What remains in figure, such as the
  // name and the limit, goes to print unchanged.
  for (const { make, language = 'en', ...figure } of PLACES) {
    // Each place overwrites the same file, so both recognisers must be through with it before the
    // next turn; the awaited Promise.all sees to that.
    make(file);
    // The place with Spanish inside has words that the lecture lacks, so it is compared with a
    // text of its own.
    const said = language ? textOf(lecture) : textWithSpanishInside();
    const pipeline = await load({ tellsApart: true, language });
    // Only the words count here, so both may work at the same time.
    const [ours, alone] = await Promise.all([
      writeDown(pipeline, readSound(file)),
      writeBarely(file, language),
    ]);
    pipeline.close();
    print({
      ...figure,
      value: 100 * wordErrorRate(said, ours),
      unit: '%',
      beside: { what: 'the bare recogniser', value: 100 * wordErrorRate(said, alone.text) },
    });
  }

  const speakers = await load({ tellsApart: true });
  // The same two figures serve both prints: the end value against a fixed limit, then against the
  // one at half time.
  const [half = 0, whole = 0] = await measureMemory(speakers, lecture);
  print({
    name: '  its memory',
    means: 'After twenty minutes, with the speakers told apart',
    value: whole,
    unit: 'MB',
    atMost: 900,
  });
  print({
    name: '  and whether it grows',
    means: 'The same memory',
    value: whole,
    unit: 'MB',
    beside: { what: 'after ten minutes', value: half },
    atMostTimes: 1.05,
  });
  speakers.close();
};

async function writeBarely(...soundAndLanguage: string[]): Promise<{ text: string; cpuSeconds: number }> {
  // The given env replaces the whole environment, so the present one is spread into it first. A
  // pool size of 1 leaves libuv a single worker thread. The script has to print one JSON text of
  // at most a million bytes, or the call fails.
  const { stdout } = await promisify(execFile)(
    process.execPath,
    [path.join(root, 'scripts', 'bare-recognizer.ts'), ...soundAndLanguage],
    { env: { ...process.env, UV_THREADPOOL_SIZE: '1' }, maxBuffer: 1_000_000 },
  );
  return JSON.parse(stdout);
}

function load({ tellsApart, language = 'en' }: { tellsApart: boolean; language?: string }) {
  // The language stands after the spread models, so it wins over one they may bring along.
  return HelperPipeline.load({ ...OWN_SPEECH_MODELS, language, transcriptionOnly: !tellsApart });
}

/** As fast as it is taken. */
async function writeDown(pipeline: HelperPipeline, samples: Float32Array): Promise<string> {
  const session = pipeline.createSession();
  await pushAll(session, samples);
  // The segments are complete only here, after all sound is in, so closing has to come later.
  const { segments } = await session.finalize();
  await session.close();
  return segments.map(({ text }) => text).join(' ');
}

async function pushAll(session: SpeechSession, samples: Float32Array): Promise<void> {
  for (let place = 0; place < samples.length; place += SAMPLE_RATE) {
    // Waiting for each push lets the helper set the pace. The last piece may be shorter: 2.5 s of
    // sound make three pushes, the third with half a second.
    await session.push(samples.slice(place, place + SAMPLE_RATE));
  }
}

/** Of the helper, in MB, after half of the time and after all of it. */
async function measureMemory(pipeline: HelperPipeline, { samples }: Lecture): Promise<number[]> {
  const session = pipeline.createSession();
  const figures: number[] = [];
  // Counts in whole lectures. With one of 6 minutes the turns begin at 0, 6, 12 and 18: the first
  // figure is read at 12, the first turn past half time, and the second after 24 minutes.
  for (let minutes = 0; minutes < MEMORY_MINUTES; minutes += samples.length / SAMPLE_RATE / 60) {
    if (minutes >= MEMORY_MINUTES / 2 && figures.length === 0) figures.push(memory(pipeline));
    await pushAll(session, samples);
  }
  // Read before finalize, while the session still holds what it has gathered.
  figures.push(memory(pipeline));
  await session.finalize();
  await session.close();
  return figures;
}

function memory({ pid }: HelperPipeline): number {
  // The kernel gives kB, so 512 000 becomes 500 MB.
  return Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;
}

/** The kernel counts in hundredths of a second. */
function cpuSeconds({ pid }: HelperPipeline): number {
  // Removes everything up to the last closing parenthesis, as the program's name may itself
  // contain spaces or parentheses. The rest begins with the third field, which puts user and
  // kernel time at 11 and 12.
  const fields = readFileSync(`/proc/${pid}/stat`, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ');
  return (Number(fields[11]) + Number(fields[12])) / 100;
}
