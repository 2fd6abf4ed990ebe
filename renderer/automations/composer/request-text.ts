/** The field's text of a request: what may stand in it, and how words that were heard join those that were typed. */

/** Also for picked answers: "네" is one letter. */
export const MIN_REQUEST_CHARS = 1;
export const MAX_REQUEST_CHARS = 4000;

export const isRequest = (text: string): boolean => text.trim().length >= MIN_REQUEST_CHARS;

/** What stood around the caret, or the selection, when dictation began. */
export interface HeardPlace {
  before: string;
  after: string;
}

/** `caret`: behind the last word that was heard. */
export function insertHeard({ before, after }: HeardPlace, heard: string): { text: string; caret: number } {
  const lead = before && heard && !/\s$/.test(before) ? ' ' : '';
  const gap = after && heard && !/^\s/.test(after) ? ' ' : '';
  const head = before + lead + heard;
  const text = (head + gap + after).slice(0, MAX_REQUEST_CHARS);
  return { text, caret: Math.min(head.length, text.length) };
}

export interface Recalled {
  /** Undefined past the latest request, where the field is empty. */
  place: number | undefined;
  text: string;
}

/**
 * What an arrow key brings back of earlier requests (the latest last). `last` is the one that it brought before: changed
 * since then, it is a text like any other. Undefined for a key that only moves the caret.
 */
export function recallRequest(
  key: string,
  text: string,
  history: readonly string[],
  last: number | undefined,
): Recalled | undefined {
  if (history.length === 0 || (key !== 'ArrowUp' && key !== 'ArrowDown')) return undefined;
  const current = last !== undefined && history[last] === text ? last : undefined;
  if (current === undefined && (text !== '' || key === 'ArrowDown')) return undefined;
  const next = (current ?? history.length) + (key === 'ArrowUp' ? -1 : 1);
  if (next < 0) return { place: current, text };
  return next < history.length ? { place: next, text: history[next] ?? '' } : { place: undefined, text: '' };
}
