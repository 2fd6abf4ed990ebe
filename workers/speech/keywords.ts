/**
 * Puts keywords right that the recogniser misheard: "phylocoid" was "thylakoid". What sounds almost like a keyword
 * and is no common word becomes the keyword. (The recogniser takes no keywords itself.)
 */

/** Shorter words have too many others near them. */
const SHORTEST_KEYWORD = 5;
/** Words of a keyword, and how many more it may have been heard as. */
const MOST_WORDS = 4;
const MORE_WORDS = 2;
const LONGEST_PHRASE = MOST_WORDS + MORE_WORDS;
/** How far two words may sound apart, by the length of the keyword. */
const NEAR = 0.22;
/** A keyword that was heard as several words has to come closer. */
const NEAR_IN_PARTS = 0.17;
/** Words that begin alike and end in another way are forms of one word, not mishearings. */
const SAME_FORM = 0.9;

/** What languages add to a word: the plural, and the particles of Korean. */
const ENDINGS =
  /(?<=\p{L}{4,})(?:['’]?s)$|(?<=\p{Script=Hangul}{2,})(?:에서|으로|에는|[은는이가을를의에로와과도만])$/u;

/** Groups of sounds that recognisers take for each other. */
const ALIKE = ['bpv', 'dtθ', 'gkx', 'fvθ', 'szθʃ', 'ʃʒcj', 'mn', 'lr', 'wv'];
const VOWELS = /[aeiouy]/;

interface Keyword {
  text: string;
  sound: string;
  words: number;
}

export class KeywordCorrector {
  readonly #keywords: Keyword[];
  readonly #isCommon: (word: string) => boolean;

  /** `prompt` lists the keywords, separated by commas or lines. */
  constructor(prompt: string, isCommon: (word: string) => boolean) {
    this.#isCommon = isCommon;
    const texts = new Set(prompt.split(/[,;\n，、；]/u).map((text) => text.trim().replace(/\s+/g, ' ')));
    this.#keywords = [...texts]
      .filter((text) => text.replaceAll(/[^\p{L}\p{N}]/gu, '').length >= SHORTEST_KEYWORD || isHangul(text))
      .map((text) => ({ text, sound: soundOf(text), words: text.split(' ').length }))
      .filter(({ sound, words }) => sound.length >= SHORTEST_KEYWORD - 1 && words <= MOST_WORDS);
  }

  correct(text: string): string {
    if (this.#keywords.length === 0) return text;
    const words = [...text.matchAll(/[\p{L}\p{N}]+(?:['’-][\p{L}\p{N}]+)*/gu)];
    const isCommon = words.map(([word]) => this.#isCommon(word.toLowerCase()));
    // Nearly all speech: nothing in it could be a keyword.
    if (isCommon.every(Boolean)) return text;
    let corrected = '';
    let done = 0;
    for (let index = 0; index < words.length; ) {
      const isOrdinary = isCommon.slice(index, index + LONGEST_PHRASE).every(Boolean);
      const found = isOrdinary ? null : this.#find(text, words, index);
      if (!found) {
        index++;
        continue;
      }
      const first = words[index] as RegExpExecArray;
      corrected += text.slice(done, first.index) + found.keyword;
      done = found.end;
      index += found.count;
    }
    return corrected + text.slice(done);
  }

  /** The keyword that the words from here on sound most like. */
  #find(text: string, words: RegExpExecArray[], index: number) {
    let best: { keyword: string; count: number; end: number; distance: number } | null = null;
    for (const keyword of this.#keywords) {
      for (let count = keyword.words; count <= keyword.words + MORE_WORDS; count++) {
        const heard = words.slice(index, index + count);
        const last = heard.at(-1);
        if (!last || heard.length < count) break;
        const limit = count === keyword.words ? NEAR : NEAR_IN_PARTS;
        // "phylocoids" is the keyword and its ending.
        for (const ending of ['', ENDINGS.exec(last[0])?.[0] ?? '']) {
          const end = last.index + last[0].length - ending.length;
          const part = text.slice(words[index]?.index, end);
          // A sentence ends inside.
          if (/[.!?,;:]\s/.test(part)) break;
          const distance = this.#distance(part, heard, keyword);
          if (distance <= limit && (!best || distance < best.distance)) {
            best = { keyword: keyword.text, count, end, distance };
          }
        }
      }
    }
    return best;
  }

  #distance(part: string, heard: RegExpExecArray[], { text, sound }: Keyword): number {
    const own = part.toLowerCase();
    const wanted = text.toLowerCase();
    const words = heard.map(([word]) => word.toLowerCase());
    const isHeardWell = [own, ...words].some((one) => one.startsWith(wanted) || isStartOf(one, wanted));
    if (isHeardWell || words.every(this.#isCommon)) return Number.POSITIVE_INFINITY;
    const distance = soundDistance(soundOf(part), sound);
    const isOtherForm = distance >= SAME_FORM && sharedStart(own, wanted) >= 0.5 * wanted.length;
    if (isOtherForm && !isHangul(text)) return Number.POSITIVE_INFINITY;
    return distance / sound.length;
  }
}

/**
 * Words that the recogniser knows as one piece are common, and so are their simplest forms. `tokens` are its pieces,
 * the first of a word with a space before it.
 */
export function commonWords(tokens: readonly string[]): (word: string) => boolean {
  const words = new Set(tokens.flatMap((token) => (token[0] === ' ' ? [token.slice(1).toLowerCase()] : [])));
  return (word) =>
    words.has(word) || /^\d+$/.test(word) || words.has(word.replace(/(?:'s|’s|es|s|ed|d|ing|ly)$/, ''));
}

/** "chloroplast" for "chloroplasts". */
const isStartOf = (word: string, keyword: string) =>
  keyword.startsWith(word) && word.length >= 0.7 * keyword.length;

const isHangul = (text: string) => /\p{Script=Hangul}/u.test(text);

/** Roughly how a word is spoken, one sign a sound. Scripts other than Latin are written as they sound already. */
function soundOf(text: string): string {
  const letters = text
    .toLowerCase()
    .normalize('NFD')
    .replaceAll(/[^\p{L}\p{N}]/gu, '');
  if (!/\p{Script=Latin}/u.test(letters)) return letters;
  return letters
    .replaceAll('sch', 'ʃ')
    .replaceAll('sh', 'ʃ')
    .replaceAll('ph', 'f')
    .replaceAll('th', 'θ')
    .replaceAll(/ch(?=[lr])|ck|q|kh/g, 'k')
    .replaceAll('ch', 'ʃ')
    .replaceAll(/c(?=[eiy])/g, 's')
    .replaceAll('c', 'k')
    .replaceAll('x', 'ks')
    .replaceAll(/gh|(?<=.)h/g, '')
    .replaceAll('y', 'i')
    .replaceAll('z', 's')
    .replaceAll(/(.)\1+/g, '$1')
    .replace(/(?<=...)e$/, '');
}

/** Changes that turn one word's sound into the other's; those that are easily misheard count less. */
function soundDistance(from: string, to: string): number {
  let above = [0];
  for (const sign of to) above.push((above.at(-1) as number) + weight(sign));
  for (const sign of from) {
    const line = [(above[0] as number) + weight(sign)];
    [...to].forEach((other, column) => {
      const replaced = (above[column] as number) + difference(sign, other);
      const left = (above[column + 1] as number) + weight(sign);
      const added = (line[column] as number) + weight(other);
      line.push(Math.min(replaced, left, added));
    });
    above = line;
  }
  return above.at(-1) as number;
}

const weight = (sign: string) => (VOWELS.test(sign) ? 0.6 : 1);

function difference(one: string, other: string): number {
  if (one === other) return 0;
  if (VOWELS.test(one) && VOWELS.test(other)) return 0.4;
  return ALIKE.some((group) => group.includes(one) && group.includes(other)) ? 0.4 : 1;
}

function sharedStart(one: string, other: string): number {
  let length = 0;
  while (length < one.length && one[length] === other[length]) length++;
  return length;
}
