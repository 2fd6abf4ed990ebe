/*
 * Judges the transcript of a lecture that was played again and again. The segments are sorted into
 * repetitions by their times, and each repetition is held against the known text, for its error
 * rate and for its longest run of unheard words. Only whole repetitions count; the one cut off at
 * the end is left out.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { TranscriptSegment } from '#shared/transcript/entry.ts';
import { type Lecture, plainWords, textOf, wordErrorRate } from '../../tests/lecture.ts';
import { PAUSE } from './full-load.ts';

/**
 * With the pause this makes 178 s for a repetition. It must fit the sound file, or the borders
 * drift further with each repetition.
 */
const LECTURE_SECONDS = 176.5;
const lecture = JSON.parse(
  readFileSync(path.join(import.meta.dirname, '../../tests/fixtures/lecture/lecture.json'), 'utf8'),
) as Pick<Lecture, 'turns'>;

/** The lecture was given over and over: each time by itself, how well it was heard, and where a stretch is missing. */
export function compareWords(segments: readonly TranscriptSegment[]) {
  const said = textOf(lecture);
  const round = (LECTURE_SECONDS + PAUSE) * 1000;
  const times = Math.floor(Math.max(0, ...segments.map(({ end }) => end)) / round);
  const rates: number[] = [];
  const missing: string[] = [];
  for (let time = 0; time < times; time++) {
    const heard = segments
      .filter(({ start, end }) => Math.floor((start + end) / 2 / round) === time)
      .map(({ text }) => text)
      .join(' ');
    rates.push(wordErrorRate(said, heard));
    const run = longestMissing(plainWords(said), plainWords(heard));
    if (run.length > 3) missing.push(`${time + 1}: ${run.join(' ')}`);
  }
  const percent = (rate: number) => `${(rate * 100).toFixed(1)} %`;
  return {
    lectures: times,
    bestRate: percent(Math.min(...rates)),
    worstRate: percent(Math.max(...rates)),
    lastRate: percent(rates.at(-1) ?? 1),
    missing,
  };
}

/** The longest stretch of said words of which none was heard, by the best way to lay both texts side by side. */
function longestMissing(said: readonly string[], heard: readonly string[]): string[] {
  // Each cell holds how many words the rest of both texts, from that row and column on, have in
  // common in order. It is filled from the end, since a cell needs its later neighbours.
  const common = Array.from({ length: said.length + 1 }, () => new Uint16Array(heard.length + 1));
  const at = (row: number, column: number) => common[row]?.[column] ?? 0;
  for (let row = said.length - 1; row >= 0; row--) {
    for (let column = heard.length - 1; column >= 0; column--) {
      (common[row] as Uint16Array)[column] =
        said[row] === heard[column]
          ? at(row + 1, column + 1) + 1
          : Math.max(at(row + 1, column), at(row, column + 1));
    }
  }
  let longest: string[] = [];
  let run: string[] = [];
  // Walks along the best match from the start. Said "a b c d" and heard "a d": a matches, b and c
  // are skipped as unheard, d matches, and the answer is "b c".
  for (let row = 0, column = 0; row < said.length; ) {
    if (said[row] === heard[column]) {
      run = [];
      row++;
      column++;
    } else if (at(row + 1, column) >= at(row, column + 1) || column >= heard.length) {
      run.push(said[row++] as string);
      if (run.length > longest.length) longest = [...run];
    } else column++;
  }
  return longest;
}
