import 'i18next';
import type { EnglishTexts } from '#resources/texts/resources.ts';

declare module 'i18next' {
  /** A key that no table holds is a type error. */
  interface CustomTypeOptions {
    defaultNS: 'common';
    resources: EnglishTexts;
    returnNull: false;
  }
}
