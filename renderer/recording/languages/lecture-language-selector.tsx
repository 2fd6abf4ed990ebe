/*
 * Wraps the shared language picker for the spoken language, and reports each pick to analytics
 * after setting it.
 */
import { useTranslation } from 'react-i18next';
import { noteProperty, trackProductEvent } from '#renderer/foundation/analytics.ts';
import { LanguageCombobox } from './language-combobox.tsx';

/** The chip with the language that will be spoken. */
export function LectureLanguageSelector({
  lectureLanguage,
  setLectureLanguage,
  currentNoteId,
  disabled,
  className,
  onOpenChange,
}: {
  lectureLanguage: string;
  setLectureLanguage: (code: string) => void;
  currentNoteId: string | null;
  disabled?: boolean;
  className?: string;
  onOpenChange?: (open: boolean) => void;
}) {
  const { t } = useTranslation('transcript');
  const choose = (code: string | null) => {
    // The picker's type allows null, but without `showNoneOption` its list has no such entry.
    if (code === null) return;
    setLectureLanguage(code);
    // Returned so that the picker waits for it before closing; the language itself is already set
    // by then.
    return trackProductEvent('lecture_language_changed', {
      language: code,
      ...noteProperty(currentNoteId),
    });
  };
  return (
    <LanguageCombobox
      value={lectureLanguage}
      onSelect={choose}
      tooltip={t('lectureLanguage')}
      disabled={disabled ?? false}
      triggerClassName={className}
      onPopoverOpenChange={onOpenChange}
    />
  );
}
