/*
 * Holds one table of language codes with English names and derives the rest from it: the ordered
 * list, the lookup by code, the choice of translation targets and the sorting by recent use. Names
 * for display are first asked of `languageLabel` in the interface language, and the English name
 * steps in where that yields nothing but the code.
 */
import { languageLabel } from '../texts/language-name.ts';

export interface SpokenLanguage {
  readonly code: string;
  /** In English. */
  readonly name: string;
}

/** Lets speech recognition find out. */
export const AUTO_DETECT_LANGUAGE = 'auto';

/**
 * The order of these entries is the order of `SUPPORTED_LANGUAGES`, since `Object.entries` keeps
 * insertion order for keys that aren't whole numbers. A new language therefore goes where it
 * should appear, not simply at the end.
 */
const NAMES = {
  auto: 'Auto-detect',
  en: 'English',
  zh: 'Chinese',
  de: 'German',
  es: 'Spanish',
  ru: 'Russian',
  ko: 'Korean',
  fr: 'French',
  ja: 'Japanese',
  pt: 'Portuguese',
  tr: 'Turkish',
  pl: 'Polish',
  ca: 'Catalan',
  nl: 'Dutch',
  ar: 'Arabic',
  sv: 'Swedish',
  it: 'Italian',
  id: 'Indonesian',
  hi: 'Hindi',
  fi: 'Finnish',
  vi: 'Vietnamese',
  he: 'Hebrew',
  uk: 'Ukrainian',
  el: 'Greek',
  ms: 'Malay',
  cs: 'Czech',
  ro: 'Romanian',
  da: 'Danish',
  hu: 'Hungarian',
  ta: 'Tamil',
  no: 'Norwegian',
  th: 'Thai',
  ur: 'Urdu',
  hr: 'Croatian',
  bg: 'Bulgarian',
  lt: 'Lithuanian',
  la: 'Latin',
  mi: 'Maori',
  ml: 'Malayalam',
  cy: 'Welsh',
  sk: 'Slovak',
  te: 'Telugu',
  fa: 'Persian',
  lv: 'Latvian',
  bn: 'Bengali',
  sr: 'Serbian',
  az: 'Azerbaijani',
  sl: 'Slovenian',
  kn: 'Kannada',
  et: 'Estonian',
  mk: 'Macedonian',
  br: 'Breton',
  eu: 'Basque',
  is: 'Icelandic',
  hy: 'Armenian',
  ne: 'Nepali',
  mn: 'Mongolian',
  bs: 'Bosnian',
  kk: 'Kazakh',
  sq: 'Albanian',
  sw: 'Swahili',
  gl: 'Galician',
  mr: 'Marathi',
  pa: 'Punjabi',
  si: 'Sinhala',
  km: 'Khmer',
  sn: 'Shona',
  yo: 'Yoruba',
  so: 'Somali',
  af: 'Afrikaans',
  oc: 'Occitan',
  ka: 'Georgian',
  be: 'Belarusian',
  tg: 'Tajik',
  sd: 'Sindhi',
  gu: 'Gujarati',
  am: 'Amharic',
  yi: 'Yiddish',
  lo: 'Lao',
  uz: 'Uzbek',
  fo: 'Faroese',
  ht: 'Haitian Creole',
  ps: 'Pashto',
  tk: 'Turkmen',
  nn: 'Nynorsk',
  mt: 'Maltese',
  sa: 'Sanskrit',
  lb: 'Luxembourgish',
  my: 'Myanmar',
  bo: 'Tibetan',
  tl: 'Tagalog',
  mg: 'Malagasy',
  as: 'Assamese',
  tt: 'Tatar',
  haw: 'Hawaiian',
  ln: 'Lingala',
  ha: 'Hausa',
  ba: 'Bashkir',
  jw: 'Javanese',
  su: 'Sundanese',
  yue: 'Cantonese',
};

/** What can be transcribed, with the most widely used first. */
export const SUPPORTED_LANGUAGES: readonly SpokenLanguage[] = Object.entries(NAMES).map(([code, name]) => ({
  code,
  name,
}));

export function getLanguageByCode(code: string): SpokenLanguage | undefined {
  return SUPPORTED_LANGUAGES.find((language) => language.code === code);
}

/** The name in the language of the interface. */
export function languageDisplayName({ code, name }: SpokenLanguage, uiLanguage: string): string {
  const shown = languageLabel(code, uiLanguage);
  // A label equal to the code counts as no label, so the English name from the table is shown.
  return shown === code ? name : shown;
}

/** The code itself where the table has none. */
export function languageDisplayNameByCode(code: string, uiLanguage: string): string {
  const language = getLanguageByCode(code);
  return language ? languageDisplayName(language, uiLanguage) : code;
}

/** Every language but the spoken one. */
export function getTranslationTargets(lectureLanguage: string): SpokenLanguage[] {
  // With `auto` as the spoken language only that entry drops out, so every real language stays a
  // target.
  return SUPPORTED_LANGUAGES.filter(({ code }) => code !== AUTO_DETECT_LANGUAGE && code !== lectureLanguage);
}

/** Those used recently come first, the latest at the top; the others keep their order. */
export function sortLanguagesByUsage(
  languages: readonly SpokenLanguage[],
  recentlyUsed: readonly string[],
): SpokenLanguage[] {
  // For recently used `ko, de`, Korean gets 0, German 1 and all others 2, so `en, de, ko` becomes
  // `ko, de, en`.
  const place = ({ code }: SpokenLanguage) => {
    const index = recentlyUsed.indexOf(code);
    // One shared place behind the last used language; a bare -1 would put unused languages at the
    // top.
    return index < 0 ? recentlyUsed.length : index;
  };
  // `toSorted` returns a new array, so the shared readonly list isn't reordered, and being stable
  // it leaves languages of equal place as they were.
  return languages.toSorted((one, other) => place(one) - place(other));
}
