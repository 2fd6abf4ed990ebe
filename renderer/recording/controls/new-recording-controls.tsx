/*
 * Offers a start button and a row of choices for a recording whose note does not exist yet. The
 * choices are kept under a null note id, and the same settings object feeds both the row and
 * saveKeywords, so what is entered below the button is what gets stored. Pressing the button runs
 * startNewRecording, which was handed saveKeywords as its prepareNote step because keywords need a
 * note id to be saved under.
 */
import { AudioLines } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { AppOnlyArea } from '#renderer/foundation/app-only-area.tsx';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { appOnly } from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useTranscription } from '../transcription-provider.tsx';
import { type NewRecordingDestination, useStartRecording } from '../use-start-recording.ts';
import { RECORD_BUTTON } from './recording-controls.tsx';
import { TranscriptControlsRow } from './transcript-controls-row.tsx';
import { useRecordingSettings } from './use-recording-settings.ts';

/** Makes a new note and records into it, with the choices below. Where it floats over a page is the page's choice. */
export function NewRecordingControls({ destination }: { destination?: NewRecordingDestination }) {
  const { t } = useTranslation('emptyState');
  const { t: tCommon } = useTranslation('common');
  const client = useAccountDataApi();
  const transcription = useTranscription();
  const { isRecording, isStarting } = transcription;
  const settings = useRecordingSettings(
    transcription.lectureLanguage,
    transcription.targetTranslationLanguage,
    transcription.setTargetTranslationLanguage,
    null,
  );
  // A false answer is thrown on purpose so that it lands in the same catch as a rejected call.
  // Either way this promise resolves, and a failed save can't reject into the start that runs it.
  const saveKeywords = async (noteId: string) => {
    if (!settings.hasKeywords) return;
    try {
      const isSaved = await client.context.saveContext(noteId, settings.context);
      if (!isSaved) throw new Error('keyword_save_failed');
    } catch (error) {
      // The lecture doesn't wait: it is recorded without them.
      console.error('[Recording] Could not save the keywords of the new note:', error);
    }
  };
  // The destination counts only when it names a spaceId; without one an empty object goes in and
  // whatever else the destination holds is left out.
  const { startNewRecording, isStarting: isBusy } = useStartRecording(
    undefined,
    destination?.spaceId ? destination : {},
    { prepareNote: saveKeywords, failureText: t('noteCreationError') },
  );
  const start = appOnly(startNewRecording);

  // There is one recording at a time, and the way to it lies here instead.
  if (isRecording && !isBusy) return null;
  // Past the check above, isRecording can be true only together with isBusy. That keeps the button
  // and its spinner in place while this view's own start is finishing, even once the recording
  // counts as running.
  return (
    <div className="pointer-events-none grid justify-items-center gap-3 px-4 pb-6">
      <Button
        className={`${RECORD_BUTTON} pointer-events-auto shadow-overlay`}
        aria-label={isBusy ? undefined : t('startRecording')}
        disabled={isBusy || isRecording}
        onClick={start}
      >
        {isBusy ? <Spinner /> : <AudioLines aria-hidden />}
        {isBusy && (isStarting ? tCommon('starting') : t('startRecording'))}
      </Button>
      <div className="pointer-events-auto rounded-2xl bg-popover px-3 py-2 shadow-overlay">
        <AppOnlyArea>
          <TranscriptControlsRow currentNoteId={null} recordingSettings={settings} disabled={isBusy} />
        </AppOnlyArea>
      </div>
    </div>
  );
}
