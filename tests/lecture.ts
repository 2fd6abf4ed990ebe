/** A lecture that is known to the word, and how well speech recognition heard it. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { NativePipelineConfig } from '#platform/speech/speech.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';

export interface Lecture {
  samples: AudioChunk;
  /** Who speaks when, in seconds. */
  turns: { speaker: 'lecturer' | 'student'; from: number; to: number; text: string }[];
  sentences: { text: string; end: number }[];
}

const folder = path.join(import.meta.dirname, 'fixtures', 'lecture');

export function readLecture(): Lecture {
  const samples = readSound(path.join(folder, 'lecture.flac'));
  return { samples, ...JSON.parse(readFileSync(path.join(folder, 'lecture.json'), 'utf8')) };
}

/** Two sentences in German. */
export function readGermanSentences(): AudioChunk[] {
  const samples = readSound(path.join(folder, '../german/lecture.ogg'));
  return [samples.slice(0.4 * 16_000, 6.4 * 16_000), samples.slice(6.8 * 16_000, 12.2 * 16_000)];
}

export function readSound(file: string): AudioChunk {
  const args = ['-v', 'error', '-i', file, '-ar', '16000', '-ac', '1', '-f', 'f32le', '-'];
  return new Float32Array(new Uint8Array(execFileSync('ffmpeg', args, { maxBuffer: 2 ** 30 })).buffer);
}

/** Writes the part between two seconds as a sound file, and answers where it is. */
export function cutLecture(file: string, from: number, to: number): string {
  const lecture = path.join(folder, 'lecture.flac');
  execFileSync('ffmpeg', ['-y', '-v', 'error', '-i', lecture, '-ss', String(from), '-to', String(to), file]);
  return file;
}

const model = (name: string) => path.resolve(import.meta.dirname, '../resources/models', name);

/** The program's own models, for speech in English. */
export const OWN_SPEECH_MODELS: NativePipelineConfig = {
  segModelPath: model('speaker-segmentation.onnx'),
  embModelPath: model('speaker-print.onnx'),
  whisperModelPath: model('whisper-decoder.onnx'),
  vadModelPath: model('voice-activity.onnx'),
  language: 'en',
  noPrints: true,
  agcEnabled: true,
  silenceDisposalEnabled: true,
  backend: { type: 'vulkan' },
};

export const textOf = ({ turns }: Pick<Lecture, 'turns'>) => turns.map(({ text }) => text).join(' ');

/** The part of the speech, 0 to 1, that was given to another speaker than the one who said it. */
export function wrongSpeakerRate(
  { turns }: Pick<Lecture, 'turns'>,
  segments: readonly { start: number; duration: number; speaker?: string }[],
): number {
  const shared = new Map<string, Map<string, number>>();
  let total = 0;
  for (const { start, duration, speaker = '' } of segments) {
    for (const turn of turns) {
      const seconds = Math.min(turn.to, start + duration) - Math.max(turn.from, start);
      if (seconds <= 0) continue;
      total += seconds;
      const speakers = shared.get(speaker) ?? new Map<string, number>();
      shared.set(speaker, speakers);
      speakers.set(turn.speaker, (speakers.get(turn.speaker) ?? 0) + seconds);
    }
  }
  // Each label stands for whoever it was given to most; a speaker has one label.
  const taken = new Set<unknown>();
  const right = [...shared.values()]
    .flatMap((speakers) => [...speakers].map(([speaker, seconds]) => ({ speakers, speaker, seconds })))
    .sort((a, b) => b.seconds - a.seconds)
    .reduce((sum, { speakers, speaker, seconds }) => {
      if (taken.has(speaker) || taken.has(speakers)) return sum;
      taken.add(speaker).add(speakers);
      return sum + seconds;
    }, 0);
  return Math.max(0, 1 - right / total);
}

/** Numbers as words, spelling and punctuation are no faults of hearing. */
export function plainWords(text: string): string[] {
  return text
    .toLowerCase()
    .replaceAll(/(\d),(\d)/g, '$1$2')
    .replaceAll(/colour/g, 'color')
    .replaceAll(/metre/g, 'meter')
    .replaceAll(/\d+/g, (digits) => ` ${numberInWords(Number(digits))} `)
    .replaceAll("'", '')
    .replaceAll(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
    .split(' ');
}

const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  );
const TENS = 'zero ten twenty thirty forty fifty sixty seventy eighty ninety'.split(' ');

function numberInWords(value: number): string {
  for (const [size, name] of [
    [1_000_000, 'million'],
    [1000, 'thousand'],
    [100, 'hundred'],
  ] as const) {
    if (value < size) continue;
    const rest = value % size;
    return `${numberInWords(Math.floor(value / size))} ${name}${rest ? ` ${numberInWords(rest)}` : ''}`;
  }
  if (value < 20) return SMALL[value] as string;
  return `${TENS[Math.floor(value / 10)]}${value % 10 ? ` ${SMALL[value % 10]}` : ''}`;
}

/** Words added, lost or replaced, by words said. */
export function wordErrorRate(said: string, heard: string): number {
  const from = plainWords(said);
  const to = plainWords(heard);
  let above = Array.from({ length: to.length + 1 }, (_, column) => column);
  from.forEach((word, row) => {
    const line = [row + 1];
    to.forEach((other, column) => {
      const replaced = (above[column] as number) + (word === other ? 0 : 1);
      line.push(Math.min(replaced, (above[column + 1] as number) + 1, (line[column] as number) + 1));
    });
    above = line;
  });
  return (above.at(-1) as number) / from.length;
}
