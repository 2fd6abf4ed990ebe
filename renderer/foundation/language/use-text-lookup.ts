import { useTranslation } from 'react-i18next';
import type { I18nNamespace } from '#resources/texts/resources.ts';
import type { TextLookup } from '#shared/texts/text-lookup.ts';

/** The texts of a namespace for the functions that core and windows share, which take any key. */
export function useTextLookup(namespace: I18nNamespace): TextLookup {
  return useTranslation(namespace).t as TextLookup;
}
