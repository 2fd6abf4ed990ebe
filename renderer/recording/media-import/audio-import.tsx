/*
 * Holds the language and speaker choices for a link's sound, draws their rows and starts the
 * transcription job. A panel calls useAudioChoices once and hands the result to both
 * AudioChoiceRows and useAudioStart, so the job gets what the rows show.
 */
import { useEffect, useState } from 'react';
import { bootstrap } from '#bridge/client/window.ts';
import type { LinkAudioRequest } from '#bridge/contract/media-links.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { TranscriptionChoices } from '../jobs/transcription-choices.tsx';
import { changeTranscriptionSettings, useTranscriptionSettings } from '../use-transcription-settings.ts';

/** What both sites need to have a link's sound written down. */

const canChooseSpeakers = ['darwin', 'win32'].includes(bootstrap.platform);

/**
 * The language is the saved setting itself, so choosing another changes it everywhere. The wish
 * for speakers is a local copy: it begins as the setting and follows it when that changes, but a
 * choice made here isn't written back.
 */
export function useAudioChoices() {
  const { lectureLanguage, diarizationEnabled } = useTranscriptionSettings();
  const [wantsSpeakers, setWantsSpeakers] = useState(diarizationEnabled);
  useEffect(() => setWantsSpeakers(diarizationEnabled), [diarizationEnabled]);
  return { language: lectureLanguage, wantsSpeakers, setWantsSpeakers };
}

export type AudioChoices = ReturnType<typeof useAudioChoices>;

export function AudioChoiceRows({
  choices: { language, wantsSpeakers, setWantsSpeakers },
  disabled,
}: {
  choices: AudioChoices;
  disabled: boolean;
}) {
  return (
    <div className="grid gap-2.5 text-sm">
      <TranscriptionChoices
        language={language}
        onLanguageChange={(code) => changeTranscriptionSettings({ lectureLanguage: code })}
        namesSpeakers={wantsSpeakers}
        onNamesSpeakersChange={canChooseSpeakers ? setWantsSpeakers : undefined}
        disabled={disabled}
      />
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
    // Checked before the request, so a second job is never asked for while one is known to be in
    // progress.
    if (isJobInProgress(activeJob)) throw new Error('busy');
    await transcribeAudio({ url: link.trim(), language, diarizationEnabled: wantsSpeakers });
    // Awaited first, so the dialog opens after the new job has been asked for.
    await refreshActiveJob();
    openMonitorDialog();
  };
}
