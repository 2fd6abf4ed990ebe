import type { CaptionLanguage } from '#bridge/contract/media-links.ts';

/** "en" of "en-GB". */
function baseLanguage(code: string): string {
  return (code.split(/[-_]/)[0] ?? '').toLowerCase();
}

/** Captions in the user's language before English, written ones before automatic ones. */
export function selectDefaultCaptionLanguage(
  languages: readonly CaptionLanguage[],
  locale: string,
): CaptionLanguage | undefined {
  const find = (isAuto: boolean, language?: string) =>
    languages.find(
      (one) => one.isAuto === isAuto && (language === undefined || baseLanguage(one.code) === language),
    );
  for (const language of [baseLanguage(locale), 'en', undefined]) {
    const found = find(false, language) ?? find(true, language);
    if (found) return found;
  }
  return undefined;
}
