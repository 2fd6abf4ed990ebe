import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { AUTO_DETECT_LANGUAGE, languageDisplayNameByCode } from '#shared/recording/spoken-languages.ts';

/** Names languages as the pickers show them; the code where the table has none. */
export function useLanguageName(): (code: string) => string {
  const { t, i18n } = useTranslation('transcript');
  return useCallback(
    (code) => {
      if (code === AUTO_DETECT_LANGUAGE) return t('autoDetectLanguage');
      return languageDisplayNameByCode(code, i18n.language);
    },
    [t, i18n.language],
  );
}
