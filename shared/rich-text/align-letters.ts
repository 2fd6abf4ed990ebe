import { alignLists } from './align-lists.ts';

/** A word, a link or a chip, with its place in the line. */
export interface Word {
  readonly from: number;
  to: number;
  key: string;
  readonly isWhole: boolean;
}

/** Chinese, Japanese, Thai and their neighbours put no blanks between words. */
const WORD_BY_ITSELF =
  /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]/u;

/** Of a line by its letters. What stands there for a link or chip is longer than any letter. */
export function wordsOf(letters: readonly string[]): Word[] {
  const words: Word[] = [];
  for (const [at, letter] of letters.entries()) {
    if (letter.trim() === '') continue;
    const last = words.at(-1);
    const isWhole = letter.length > 2 || (letter > '\u0e00' && WORD_BY_ITSELF.test(letter));
    if (isWhole || !last || last.isWhole || last.to < at) {
      words.push({ from: at, to: at + 1, key: letter, isWhole });
    } else {
      last.to++;
      last.key += letter;
    }
  }
  return words;
}

/** Pairs of the same words, in order. */
export const alignWords = (words: readonly Word[], others: readonly Word[]): [Word, Word][] =>
  alignLists(words.length, others.length, (at, otherAt) => words[at]?.key === others[otherAt]?.key).map(
    ([at, otherAt]) => [words[at] as Word, others[otherAt] as Word],
  );

/**
 * Pairs of places at which two lines hold the same letter, in order. Of a word that has changed only what it begins and ends with is
 * the same: letters inside of it often stand in another word, too.
 */
export function alignLetters(one: readonly string[], other: readonly string[]): [number, number][] {
  const pairs: [number, number][] = [];
  let [from, otherFrom] = [0, 0];
  for (const [word, otherWord] of [...alignWords(wordsOf(one), wordsOf(other)), [] as const]) {
    let [to, otherTo] = [word?.from ?? one.length, otherWord?.from ?? other.length];
    while (from < to && otherFrom < otherTo && one[from] === other[otherFrom])
      pairs.push([from++, otherFrom++]);
    const next = word?.to ?? to;
    while (to > from && otherTo > otherFrom && one[to - 1] === other[otherTo - 1]) {
      to--;
      otherTo--;
    }
    while (to < next) pairs.push([to++, otherTo++]);
    [from, otherFrom] = [to, otherTo];
  }
  return pairs;
}
