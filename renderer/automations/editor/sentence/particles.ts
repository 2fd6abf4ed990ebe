/** Korean particles depend on the last sound before them, which here is that of a chip whose words change. */

/** The form after a consonant, and the one after a vowel. */
const PARTICLES = [
  ['은', '는'],
  ['이', '가'],
  ['을', '를'],
  ['과', '와'],
  ['으로', '로'],
  ['이나', '나'],
  ['이랑', '랑'],
  ['이라는', '라는'],
  ['이라고', '라고'],
  ['으로서', '로서'],
  ['으로써', '로써'],
  ['으로부터', '로부터'],
] as const;

const FIRST_SYLLABLE = 0xac00;
const FINALS = 28;
const RIEUL = 8;

const CLOSING_MARKS = /[\s」』”’"')\]}.…!?:,]+$/u;

/** Whether a word ends in a consonant, and whether that is ㄹ. Digits and Latin letters count as they are read aloud. */
export function finalOf(word: string): { final: boolean; rieul: boolean } {
  const bare = word.replace(CLOSING_MARKS, '').toLowerCase();
  const last = bare.at(-1) ?? '';
  if (/[가-힣]/.test(last)) {
    const final = (last.charCodeAt(0) - FIRST_SYLLABLE) % FINALS;
    return { final: final !== 0, rieul: final === RIEUL };
  }
  if (/\d/.test(last)) return { final: '013678'.includes(last), rieul: '178'.includes(last) };
  return { final: /(?:ng|[lmnk])$/.test(bare), rieul: bare.endsWith('l') };
}

/** A text that begins with a particle gets the form that suits the word before it. */
export function fitParticle(word: string, text: string): string {
  for (const pair of PARTICLES) {
    const found = pair.find((form) => text.startsWith(form) && !/^[가-힣]/.test(text.slice(form.length)));
    if (!found) continue;
    const { final, rieul } = finalOf(word);
    // "로" also follows ㄹ.
    const isAfterConsonant = pair[0].startsWith('으로') ? final && !rieul : final;
    return pair[isAfterConsonant ? 0 : 1] + text.slice(found.length);
  }
  return text;
}
