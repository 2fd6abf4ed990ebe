import type { SpokenLanguage } from '#shared/recording/spoken-languages.ts';

/** What a quiz can be written in. The name is also what the service is told, and what is remembered. */

const UNDER_OWN_NAME: Readonly<Record<string, string>> = {
  ko: '한국어',
  en: 'English',
  ja: '日本語',
  zh: '中文',
  de: 'Deutsch',
  es: 'Español',
  fr: 'Français',
};

const UNDER_ENGLISH_NAME = `af Afrikaans, sq Albanian, am Amharic, ar Arabic, hy Armenian, as Assamese,
  az Azerbaijani, ba Bashkir, eu Basque, be Belarusian, bn Bengali, bs Bosnian, br Breton, bg Bulgarian,
  yue Cantonese, ca Catalan, hr Croatian, cs Czech, da Danish, nl Dutch, et Estonian, fo Faroese, fi Finnish,
  gl Galician, ka Georgian, el Greek, gu Gujarati, ht Haitian Creole, ha Hausa, haw Hawaiian, he Hebrew, hi Hindi,
  hu Hungarian, is Icelandic, id Indonesian, it Italian, jw Javanese, kn Kannada, kk Kazakh, km Khmer, la Latin,
  lv Latvian, ln Lingala, lt Lithuanian, lo Lao, lb Luxembourgish, mk Macedonian, mg Malagasy, ms Malay,
  ml Malayalam, mt Maltese, mi Maori, mr Marathi, mn Mongolian, my Myanmar, ne Nepali, no Norwegian, nn Nynorsk,
  oc Occitan, ps Pashto, fa Persian, pl Polish, pt Portuguese, pa Punjabi, ro Romanian, ru Russian, sa Sanskrit,
  sr Serbian, sn Shona, sd Sindhi, si Sinhala, sk Slovak, sl Slovenian, so Somali, su Sundanese, sw Swahili,
  sv Swedish, tl Tagalog, tg Tajik, ta Tamil, tt Tatar, te Telugu, th Thai, bo Tibetan, tr Turkish, tk Turkmen,
  uk Ukrainian, ur Urdu, uz Uzbek, vi Vietnamese, cy Welsh, yi Yiddish, yo Yoruba`;

export const STUDY_QUIZ_LANGUAGES: readonly SpokenLanguage[] = [
  ...Object.entries(UNDER_OWN_NAME).map(([code, name]) => ({ code, name })),
  ...UNDER_ENGLISH_NAME.split(/,\s+/).map((row) => {
    const [code = '', ...name] = row.split(' ');
    return { code, name: name.join(' ') };
  }),
];

/** The interface speaks these; whoever reads another of its languages gets a quiz in English. */
const OF_INTERFACE: ReadonlySet<string> = new Set(['ko', 'ja', 'de', 'zh', 'es', 'fr', 'it']);

/** By code or name. */
export function matchStudyQuizLanguage(value: string | null | undefined): SpokenLanguage | undefined {
  const wanted = value?.trim().toLowerCase();
  if (!wanted) return undefined;
  return STUDY_QUIZ_LANGUAGES.find(({ code, name }) => code === wanted || name.toLowerCase() === wanted);
}

/** What was chosen before, else what the interface speaks. */
export function resolveStudyQuizLanguage(
  stored: string | null | undefined,
  uiLanguage: string,
): SpokenLanguage {
  const [base = ''] = uiLanguage.toLowerCase().split(/[-_]/);
  return (
    matchStudyQuizLanguage(stored) ??
    matchStudyQuizLanguage(OF_INTERFACE.has(base) ? base : undefined) ?? { code: 'en', name: 'English' }
  );
}

const STORAGE_KEY = 'orvo:studyQuizLanguage';

export function readStoredQuizLanguage(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY);
  } catch {
    return null;
  }
}

export function storeQuizLanguage(name: string): void {
  try {
    localStorage.setItem(STORAGE_KEY, name);
  } catch {
    // The next quiz begins with the language of the interface.
  }
}
