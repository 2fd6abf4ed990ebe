/*
 * Takes an Instagram link and starts a background transcription of its sound. The link field and
 * the button both lead to one start function, which runs the request as an import attempt. That
 * attempt supplies the busy state and error text that the rows, the field and the footer show.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { AudioChoiceRows, useAudioChoices, useAudioStart } from './audio-import.tsx';
import { ImportButtons, ImportError } from './import-buttons.tsx';
import { LinkField } from './link-field.tsx';
import { useImportAttempt } from './use-import-attempt.ts';

export function InstagramImportPanel({
  onOpenChange,
  onBusyChange,
}: {
  onOpenChange: (open: boolean) => void;
  onBusyChange: (isBusy: boolean) => void;
}) {
  const { t } = useTranslation('emptyState');
  const [url, setUrl] = useState('');
  const choices = useAudioChoices();
  const startAudio = useAudioStart(api.instagram.transcribeAudio, choices);
  const { isBusy, error, attempt } = useImportAttempt('instagram', onBusyChange);
  const canStart = url.trim() !== '' && !isBusy;
  const start = () => {
    // Enter in the field gets here without passing the disabled button, so a blank link or a
    // running attempt is turned away here.
    if (!canStart) return;
    void attempt(async () => {
      await startAudio(url);
      // Reached only when the job has started: a rejection skips it and the dialog stays open.
      onOpenChange(false);
    });
  };
  return (
    <>
      <LinkField
        placeholder={t('instagramUrlPlaceholder')}
        value={url}
        onChange={setUrl}
        onEnter={start}
        disabled={isBusy}
      />
      <AudioChoiceRows choices={choices} disabled={isBusy} />
      <ImportError text={error} />
      <ImportButtons
        label={t(isBusy ? 'instagramAudioStarting' : 'instagramImportButton')}
        isBusy={isBusy}
        canStart={canStart}
        onStart={start}
        onCancel={() => onOpenChange(false)}
      />
    </>
  );
}
