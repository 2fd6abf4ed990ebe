/*
 * Measures how loud each frame of the decoded sound is, marks frames above a threshold taken from
 * the file's own quiet level, and turns the marked runs into padded pieces. Marks and levels are
 * parallel lists, one entry a frame, and must stay equally long. Positions are frame numbers until
 * planSpeechPieces makes milliseconds of them; findSpeechPieces then adds the start of the range.
 */
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { type AudioRange, streamAudioFileToFloat32 } from './audio-decoder.ts';
import {
  BRIDGED_PAUSE_MS,
  JOINED_PAUSE_MS,
  LEVEL_FRAME_MS,
  MAX_SPEECH_DB,
  MAX_SPEECH_PIECE_MS,
  MIN_SPEECH_DB,
  MIN_SPEECH_MS,
  QUIET_PERCENTILE,
  SPEECH_MARGIN_DB,
  SPEECH_PADDING_MS,
} from './constants.ts';

/** Finds by their loudness the stretches of a file in which somebody speaks, each short enough for one request. */

export interface SpeechPiece {
  startMs: number;
  endMs: number;
}

interface Run {
  from: number;
  /** Exclusive. */
  to: number;
  speech: boolean;
}

const FRAME_SAMPLES = (LEVEL_FRAME_MS * SAMPLE_RATE) / 1000;

/** On the file's timeline. */
export async function findSpeechPieces(
  ownerId: string,
  filePath: string,
  rangeMs?: AudioRange,
): Promise<SpeechPiece[]> {
  const levels = await measureFrameLevels(ownerId, filePath, rangeMs);
  const startMs = rangeMs?.startMs ?? 0;
  return planSpeechPieces(markSpeech(levels), levels).map((piece) => ({
    startMs: piece.startMs + startMs,
    endMs: piece.endMs + startMs,
  }));
}

/** Decibels, frame by frame. */
export async function measureFrameLevels(
  ownerId: string,
  filePath: string,
  rangeMs?: AudioRange,
): Promise<number[]> {
  const levels: number[] = [];
  let energy = 0;
  let count = 0;
  const finishFrame = () => {
    // The tiny addend holds pure silence at -120 dB, where the logarithm of zero would give minus
    // infinity.
    levels.push(10 * Math.log10(energy / count + 1e-12));
    energy = 0;
    count = 0;
  };
  await streamAudioFileToFloat32({
    ownerId,
    filePath,
    rangeMs,
    onChunk(samples) {
      for (const sample of samples) {
        energy += sample * sample;
        if (++count === FRAME_SAMPLES) finishFrame();
      }
    },
  });
  if (count > 0) finishFrame();
  return levels;
}

export function markSpeech(levels: readonly number[]): boolean[] {
  if (levels.length === 0) return [];
  const quiet = levels.toSorted((one, other) => one - other)[Math.floor(levels.length * QUIET_PERCENTILE)];
  // The threshold follows the background, but within fixed bounds: a quiet level of -50 with a
  // margin of 10 asks for -40, unless a bound lies in between.
  const threshold = Math.min(MAX_SPEECH_DB, Math.max(MIN_SPEECH_DB, (quiet ?? 0) + SPEECH_MARGIN_DB));
  const marks = levels.map((level) => level >= threshold);
  // Pauses are bridged before short runs are dropped. The other way round, a word broken up by
  // tiny pauses would be wiped out bit by bit.
  for (const { from, to, speech } of runsOf(marks)) {
    const isPause = !speech && from > 0 && to < marks.length;
    if (isPause && (to - from) * LEVEL_FRAME_MS < BRIDGED_PAUSE_MS) marks.fill(true, from, to);
  }
  for (const { from, to, speech } of runsOf(marks)) {
    if (speech && (to - from) * LEVEL_FRAME_MS < MIN_SPEECH_MS) marks.fill(false, from, to);
  }
  return marks;
}

function runsOf(marks: readonly boolean[]): Run[] {
  const runs: Run[] = [];
  for (const [index, speech] of marks.entries()) {
    const last = runs.at(-1);
    if (last?.speech === speech) last.to = index + 1;
    else runs.push({ from: index, to: index + 1, speech });
  }
  return runs;
}

/**
 * Leaves room for the padding on both sides, so a padded piece still keeps to MAX_SPEECH_PIECE_MS.
 */
const MAX_FRAMES = Math.floor((MAX_SPEECH_PIECE_MS - 2 * SPEECH_PADDING_MS) / LEVEL_FRAME_MS);

/** Speech with short pauses stays together, and what is too long is parted where it is quietest. */
export function planSpeechPieces(marks: readonly boolean[], levels: readonly number[]): SpeechPiece[] {
  const joined: Run[] = [];
  for (const run of runsOf(marks).filter(({ speech }) => speech)) {
    for (const part of splitRun(run, levels)) {
      const last = joined.at(-1);
      const fits = last && part.to - last.from <= MAX_FRAMES;
      if (fits && (part.from - last.to) * LEVEL_FRAME_MS < JOINED_PAUSE_MS) last.to = part.to;
      else joined.push(part);
    }
  }
  // No more of a pause than half: what is said is sent once.
  return joined.map(({ from, to }, index) => {
    const before = joined[index - 1]?.to ?? 0;
    const after = joined[index + 1]?.from ?? levels.length;
    // With a padding of 300 ms, a pause of 200 gives each neighbour 100. Parts of a split run
    // touch, so they get none between them.
    const padding = (pause: number) => Math.min(SPEECH_PADDING_MS, (pause * LEVEL_FRAME_MS) / 2);
    return {
      startMs: from * LEVEL_FRAME_MS - padding(from - before),
      endMs: to * LEVEL_FRAME_MS + padding(after - to),
    };
  });
}

function splitRun(run: Run, levels: readonly number[]): Run[] {
  const parts: Run[] = [];
  let { from } = run;
  while (run.to - from > MAX_FRAMES) {
    // The cut is sought in the second half of the longest stretch allowed: with 100 frames at
    // most, a run from 0 is cut between 50 and 99.
    const first = from + Math.floor(MAX_FRAMES / 2);
    const window = levels.slice(first, from + MAX_FRAMES);
    const cut = first + window.indexOf(Math.min(...window));
    parts.push({ ...run, from, to: cut });
    from = cut;
  }
  return [...parts, { ...run, from }];
}
