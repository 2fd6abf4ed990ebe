const FIRST_SYLLABLE = '가'.charCodeAt(0);
const LAST_SYLLABLE = '힣'.charCodeAt(0);

const INITIALS = [...'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ'];
const VOWELS = 'ㅏ ㅐ ㅑ ㅒ ㅓ ㅔ ㅕ ㅖ ㅗ ㅗㅏ ㅗㅐ ㅗㅣ ㅛ ㅜ ㅜㅓ ㅜㅔ ㅜㅣ ㅠ ㅡ ㅡㅣ ㅣ'.split(' ');
const FINALS = [
  '',
  ...'ㄱ ㄲ ㄱㅅ ㄴ ㄴㅈ ㄴㅎ ㄷ ㄹ ㄹㄱ ㄹㅁ ㄹㅂ ㄹㅅ ㄹㅌ ㄹㅍ ㄹㅎ ㅁ ㅂ ㅂㅅ ㅅ ㅆ ㅇ ㅈ ㅊ ㅋ ㅌ ㅍ ㅎ'.split(
    ' ',
  ),
];

function lettersOfSyllable(code: number): string {
  const place = code - FIRST_SYLLABLE;
  const final = place % FINALS.length;
  const vowel = Math.floor(place / FINALS.length) % VOWELS.length;
  const initial = Math.floor(place / FINALS.length / VOWELS.length);
  return `${INITIALS[initial]}${VOWELS[vowel]}${FINALS[final]}`;
}

/**
 * A text with its Korean syllables as the keys that write them. On the way to 회의 one has typed ㅎ, 호, 회 and 횡:
 * none of them but 회 stands in the word, yet the letters of each begin those of the whole.
 */
export function toTypedLetters(text: string): string {
  let letters = '';
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    letters += code >= FIRST_SYLLABLE && code <= LAST_SYLLABLE ? lettersOfSyllable(code) : text[index];
  }
  return letters;
}
