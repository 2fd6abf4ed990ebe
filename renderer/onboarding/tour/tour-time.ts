import { stageEase } from '../stage/stage-clock.ts';

export const CHAPTERS = ['transcript', 'summary', 'question', 'apps'] as const;
export type Chapter = (typeof CHAPTERS)[number];

/** Long enough to read what a chapter writes. */
export const SECONDS_PER_CHAPTER = 5;
const FADE_IN_SECONDS = 0.25;
const FADE_OUT_SECONDS = 0.16;

export interface TourMoment {
  chapter: Chapter;
  /** How far the chapter is, from 0 to 2. */
  k: number;
  opacity: number;
}

/** What the tour shows so many seconds after it began: its chapters go round. */
export function tourMoment(seconds: number): TourMoment {
  const cycle = seconds % (CHAPTERS.length * SECONDS_PER_CHAPTER);
  const index = Math.min(Math.floor(cycle / SECONDS_PER_CHAPTER), CHAPTERS.length - 1);
  const local = cycle - index * SECONDS_PER_CHAPTER;
  const fadeOut = stageEase((local - (SECONDS_PER_CHAPTER - FADE_OUT_SECONDS)) / FADE_OUT_SECONDS);
  return {
    chapter: CHAPTERS[index] as Chapter,
    k: (2 * local) / SECONDS_PER_CHAPTER,
    opacity: Math.min(stageEase(local / FADE_IN_SECONDS), 1 - fadeOut),
  };
}

/** What is written of a text that is typed between two moments. */
export function typedPart(text: string, k: number, from: number, to: number): string {
  const letters = [...text];
  const share = Math.min(Math.max((k - from) / (to - from), 0), 1);
  return letters.slice(0, Math.round(letters.length * share)).join('');
}
