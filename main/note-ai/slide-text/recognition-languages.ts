import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { MIN_SCRIPT_CHARS } from './constants.ts';

/** In which languages the pictures of some slides are probably written. */

export interface LanguageHints {
  /** Of what is said in recordings. */
  lectureLanguage: string;
  displayLanguage: SupportedUiLanguage;
}

const HANGUL = /\p{Script=Hangul}/gu;
const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/gu;
const HAN = /\p{Script=Han}/gu;

/** As the text of the slides shows it, where that is in a script of few languages. */
export function scriptLanguage(
  pages: readonly string[],
  displayLanguage: SupportedUiLanguage,
): string | undefined {
  const text = pages.join('\n');
  const count = (script: RegExp) => text.match(script)?.length ?? 0;
  const kana = count(KANA);
  const hangul = count(HANGUL);
  if (hangul >= MIN_SCRIPT_CHARS && hangul >= kana) return 'ko';
  if (kana >= MIN_SCRIPT_CHARS) return 'ja';
  return count(HAN) >= MIN_SCRIPT_CHARS ? chinese(displayLanguage) : undefined;
}

const chinese = (displayLanguage: SupportedUiLanguage) =>
  displayLanguage === 'zh-Hant' ? 'zh-Hant' : 'zh-Hans';

/** Speech has one Chinese, writing two; undefined where the language is to be found out while somebody speaks. */
export function lectureOcrLanguage(
  lectureLanguage: string,
  displayLanguage: SupportedUiLanguage,
): string | undefined {
  if (/^zh-han[st]/i.test(lectureLanguage)) return lectureLanguage;
  const [language = ''] = lectureLanguage.toLowerCase().split('-');
  if (language === 'zh') return chinese(displayLanguage);
  if (language === 'yue') return 'zh-Hant';
  return /^[a-z]{2,3}$/.test(language) ? language : undefined;
}

/** The most likely one first. */
export function slideRecognitionLanguages({
  pages,
  lectureLanguage,
  displayLanguage,
}: LanguageHints & { pages: readonly string[] }): string[] {
  const languages = [
    scriptLanguage(pages, displayLanguage),
    lectureOcrLanguage(lectureLanguage, displayLanguage),
    displayLanguage,
    'en',
  ];
  return [...new Set(languages.filter((language) => language !== undefined))];
}

/** One such language can be read with the letters of another. */
export function isLatinScript(language: string): boolean {
  return new Intl.Locale(language).maximize().script === 'Latn';
}
