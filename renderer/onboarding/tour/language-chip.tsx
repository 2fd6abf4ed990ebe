/*
 * Shows the current language as a small chip and lets the user change it. A transparent `select`
 * covers the chip, so a click on it opens the native list, and the ring is drawn when the `select`
 * inside has keyboard focus. Icons and visible name are hidden from screen readers, which get the
 * labelled `select` instead.
 */
import { ChevronDown, Globe } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';

/** The system's own list lies over the chip, and can't be seen. */
export function LanguageChip() {
  const { t } = useTranslation('common');
  // The `select` is controlled: it shows another language once `currentLanguage` has changed, not
  // by the choice itself.
  const { currentLanguage, supportedLanguages, languageNames, changeLanguage } = useLanguage();
  return (
    <div className="absolute top-3 right-3 z-10 flex items-center gap-1.5 rounded-full bg-(--stage-card) px-2.5 py-1 text-xs shadow-sm has-focus-visible:ring-2 has-focus-visible:ring-ring">
      <Globe className="size-3.5 text-(--stage-soft)" aria-hidden />
      <span aria-hidden>{languageNames[currentLanguage]}</span>
      <ChevronDown className="size-3 text-(--stage-soft)" aria-hidden />
      <select
        aria-label={t('language')}
        value={currentLanguage}
        onChange={(event) => changeLanguage(event.target.value)}
        className="absolute inset-0 size-full cursor-default opacity-0"
      >
        {supportedLanguages.map((code) => (
          <option key={code} value={code}>
            {languageNames[code]}
          </option>
        ))}
      </select>
    </div>
  );
}
