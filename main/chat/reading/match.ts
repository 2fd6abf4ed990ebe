import { foldSearchText } from '#shared/texts/folded-text.ts';
import {
  MATCH_WINDOW,
  MAX_MATCH_WORDS,
  MAX_WORD_PLACES,
  SNIPPET_LEAD,
  SNIPPET_LENGTH,
} from '../constants.ts';

/** How well a text answers a few words, and where it does so best. */

const WORD = /[\p{L}\p{M}\p{N}]+/gu;

let letterCodes: Uint8Array | undefined;

/** By code unit: 1 for letters and digits, and for the halves of what takes two. */
function isLetterCode(): Uint8Array {
  letterCodes ??= Uint8Array.from({ length: 65_536 }, (_, code) =>
    Number((code >= 0xd800 && code < 0xe000) || /[\p{L}\p{M}\p{N}]/u.test(String.fromCharCode(code))),
  );
  return letterCodes;
}

/**
 * Its letters and digits alone: one writes "database", another "data base", and Korean with spaces or without. All notes go
 * through this in a search, and an expression would take ten times as long.
 */
export function lettersOf(text: string): string {
  const isLetter = isLetterCode();
  const lowered = foldSearchText(text);
  const letters = new Uint16Array(lowered.length);
  let length = 0;
  for (let index = 0; index < lowered.length; index++) {
    const code = lowered.charCodeAt(index);
    if (isLetter[code] === 1) letters[length++] = code;
  }
  return Buffer.from(letters.buffer, 0, length * 2).toString('utf16le');
}

/** Each once, in the order in which they come. */
export const wordsOf = (query: string): string[] => [...new Set(foldSearchText(query).match(WORD) ?? [])];

export const SCORES = { equal: 12, whole: 8, allWords: 5 } as const;

/** Of the words of the query, how many were found. */
export function scoreOfWords(found: number, words: number): number {
  return found > 0 && found === words ? SCORES.allWords + words : found;
}

/** For many texts and one query. */
export function scorerOf(query: string): (text: string) => number {
  const [wanted, words] = [lettersOf(query), wordsOf(query)];
  return (text) => {
    const letters = lettersOf(text);
    if (letters === '' || wanted === '') return 0;
    if (letters === wanted) return SCORES.equal;
    if (letters.includes(wanted)) return SCORES.whole;
    return scoreOfWords(words.filter((word) => letters.includes(word)).length, words.length);
  };
}

/** The place of the passage that answers the query best, or -1. */
export function bestMatchIndex(text: string, query: string): number {
  const words = wordsOf(query);
  const place = findBestPlace(text.toLowerCase(), foldSearchText(query.trim()), words);
  if (place >= 0) return place;
  const { letters, places } = lettersWithPlaces(text);
  return places[findBestPlace(letters, words.join(''), words)] ?? -1;
}

function lettersWithPlaces(text: string): { letters: string; places: number[] } {
  const places: number[] = [];
  let letters = '';
  for (const { 0: word, index } of text.matchAll(WORD)) {
    const lowered = foldSearchText(word);
    letters += lowered;
    // A few letters are more than one in lower case, and some were several characters.
    for (let at = 0; at < lowered.length; at++) places.push(index + Math.min(at, word.length - 1));
  }
  return { letters, places };
}

/** Where the whole stands, else where most of the words stand close together. */
function findBestPlace(text: string, whole: string, words: readonly string[]): number {
  const place = whole === '' ? -1 : text.indexOf(whole);
  if (place >= 0) return place;
  const long = words.filter((word) => word.length > 1);
  const wanted = (long.length > 0 ? long : [...words])
    .sort((a, b) => b.length - a.length)
    .slice(0, MAX_MATCH_WORDS);
  const best = { place: -1, count: 0 };
  for (const word of wanted) {
    let at = text.indexOf(word);
    for (let seen = 0; at >= 0 && seen < MAX_WORD_PLACES; seen++) {
      const around = text.slice(Math.max(0, at - MATCH_WINDOW), at + MATCH_WINDOW);
      const count = wanted.filter((other) => around.includes(other)).length;
      if (count > best.count) Object.assign(best, { place: at, count });
      at = text.indexOf(word, at + word.length);
    }
  }
  return best.place;
}

/** The passage that answers the query best, on one line. */
export function createSnippet(text: string, query: string, length = SNIPPET_LENGTH): string {
  const line = text.replace(/\s+/g, ' ').trim();
  const start = Math.max(0, bestMatchIndex(line, query) - SNIPPET_LEAD);
  const end = start + length;
  return `${start > 0 ? '...' : ''}${line.slice(start, end).toWellFormed()}${end < line.length ? '...' : ''}`;
}
