/*
 * Draws the choices about language and speakers as rows and reports each change to the caller, who
 * holds the values. The speaker row depends on its callback: without one it isn't drawn, and with
 * isSpeakerChoiceFixed it is drawn but locked.
 */
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { Switch } from '#renderer/kit/switch.tsx';
import { LanguageCombobox } from '../languages/language-combobox.tsx';
import { ChoiceRow } from './choice-row.tsx';

/** What every import of sound asks: the language that is spoken, and whether the text names its speakers. */
export function TranscriptionChoices({
  language,
  onLanguageChange,
  namesSpeakers,
  onNamesSpeakersChange,
  isSpeakerChoiceFixed = false,
  disabled,
}: {
  language: string;
  onLanguageChange: (code: string) => void;
  namesSpeakers: boolean;
  /** Absent: the user isn't asked. */
  onNamesSpeakersChange: ((namesSpeakers: boolean) => void) | undefined;
  /**
   * Keeps the switch in sight with its current value but stops the user from changing it, whereas
   * leaving out the callback hides the row.
   */
  isSpeakerChoiceFixed?: boolean;
  disabled: boolean;
}) {
  const { t } = useTranslation('emptyState');
  // Links the switch to the text of its row, which would otherwise be no label for it.
  const speakersLabel = useId();
  return (
    <>
      <ChoiceRow label={t('transcriptionLanguage')}>
        <LanguageCombobox
          value={language}
          tooltip={t('transcriptionLanguage')}
          disabled={disabled}
          align="end"
          popoverModal
          onSelect={(code) => {
            // The combobox can also report null. That is ignored, because an import needs a
            // language and the caller's handler takes only a string.
            if (code !== null) onLanguageChange(code);
          }}
        />
      </ChoiceRow>
      {onNamesSpeakersChange && (
        <ChoiceRow label={<span id={speakersLabel}>{t('speakerDiarization')}</span>}>
          <Switch
            aria-labelledby={speakersLabel}
            checked={namesSpeakers}
            disabled={disabled || isSpeakerChoiceFixed}
            onCheckedChange={onNamesSpeakersChange}
          />
        </ChoiceRow>
      )}
    </>
  );
}
