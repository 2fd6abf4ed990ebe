import { useEffect, useId, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import type { LinkAudioRequest } from '#bridge/contract/media-links.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { Switch } from '../../kit/switch.tsx';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { ChoiceRow } from '../jobs/choice-row.tsx';
import { LanguageCombobox } from '../languages/language-combobox.tsx';
import { changeTranscriptionSettings, useTranscriptionSettings } from '../use-transcription-settings.ts';

/** What both sites need to have a link's sound written down. */

const canChooseSpeakers = ['darwin', 'win32'].includes(bootstrap.platform);

export function useAudioChoices() {
  const { lectureLanguage, diarizationEnabled } = useTranscriptionSettings();
  const [wantsSpeakers, setWantsSpeakers] = useState(diarizationEnabled);
  useEffect(() => setWantsSpeakers(diarizationEnabled), [diarizationEnabled]);
  return { language: lectureLanguage || 'en', wantsSpeakers, setWantsSpeakers };
}

export type AudioChoices = ReturnType<typeof useAudioChoices>;

export function AudioChoiceRows({
  choices: { language, wantsSpeakers, setWantsSpeakers },
  disabled,
}: {
  choices: AudioChoices;
  disabled: boolean;
}) {
  const { t } = useTranslation('emptyState');
  const speakersLabel = useId();
  return (
    <div className="grid gap-2.5 text-sm">
      <ChoiceRow label={t('transcriptionLanguage')}>
        <LanguageCombobox
          value={language}
          tooltip={t('transcriptionLanguage')}
          disabled={disabled}
          align="end"
          popoverModal
          onSelect={(code) => {
            if (code !== null) changeTranscriptionSettings({ lectureLanguage: code });
          }}
        />
      </ChoiceRow>
      {canChooseSpeakers && (
        <ChoiceRow label={<span id={speakersLabel}>{t('speakerDiarization')}</span>}>
          <Switch
            aria-labelledby={speakersLabel}
            checked={wantsSpeakers}
            disabled={disabled}
            onCheckedChange={setWantsSpeakers}
          />
        </ChoiceRow>
      )}
    </div>
  );
}

/** Begins the background job, whose own dialog then takes over. Rejects with the core's code, and with "busy". */
export function useAudioStart(
  transcribeAudio: (request: LinkAudioRequest) => Promise<unknown>,
  { language, wantsSpeakers }: AudioChoices,
) {
  const { activeJob, refreshActiveJob, openMonitorDialog } = useBackgroundTranscription();
  return async (link: string) => {
    if (isJobInProgress(activeJob)) throw new Error('busy');
    await transcribeAudio({ url: link.trim(), language, diarizationEnabled: wantsSpeakers });
    await refreshActiveJob();
    openMonitorDialog();
  };
}
