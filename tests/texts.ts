import { createInstance } from 'i18next';
import { englishTexts, type I18nNamespace, loadTexts } from '#resources/texts/resources.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

const resources = { en: englishTexts, ko: await loadTexts('ko') };

/** The lookup that a screen has in a real window, over the real texts. */
export function textsOf(namespace: I18nNamespace, language: 'en' | 'ko' = 'en'): TextLookup {
  const engine = createInstance();
  engine.init({
    lng: language,
    fallbackLng: 'en',
    resources,
    defaultNS: namespace,
    interpolation: { escapeValue: false },
    initAsync: false,
    // A window would show the key itself.
    parseMissingKeyHandler: (key) => {
      throw new Error(`No text for ${key}`);
    },
  });
  return (key, values) => engine.t(key, values ?? {});
}
