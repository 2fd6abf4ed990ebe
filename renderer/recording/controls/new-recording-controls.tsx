import { AudioLines } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../kit/button.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import { showErrorToast } from '../../kit/toast.tsx';
import { useAccountDataApi } from '../../shell/account-data.ts';
import { useCreateNote } from '../../shell/use-create-note.ts';
import { appOnly } from '../../shell/web-build.ts';
import { AppOnlyArea } from '../../sidebar/view/app-only-area.tsx';
import { useTranscription } from '../transcription-provider.tsx';
import type { NewRecordingDestination } from '../use-start-recording.ts';
import { RECORD_BUTTON } from './recording-controls.tsx';
import { TranscriptControlsRow } from './transcript-controls-row.tsx';
import { useRecordingSettings } from './use-recording-settings.ts';

/** Makes a new note and records into it, with the choices below. Where it floats over a page is the page's choice. */
export function NewRecordingControls({ destination }: { destination?: NewRecordingDestination }) {
  const { t } = useTranslation('emptyState');
  const { t: tCommon } = useTranslation('common');
  const client = useAccountDataApi();
  const { createNote } = useCreateNote();
  const transcription = useTranscription();
  const { isRecording, isStarting } = transcription;
  const settings = useRecordingSettings(
    transcription.lectureLanguage,
    transcription.targetTranslationLanguage,
    transcription.setTargetTranslationLanguage,
    null,
  );
  const [isCreating, setCreating] = useState(false);
  const isUnderWay = useRef(false);

  const saveKeywords = async (noteId: string) => {
    if (!settings.hasKeywords) return;
    try {
      await client.context.saveContext(noteId, settings.context);
    } catch (error) {
      // The lecture doesn't wait: it is recorded without them.
      console.error('[Recording] Could not save the keywords of the new note:', error);
    }
  };
  const makeNote = async () => {
    try {
      return await createNote({ title: null, ...(destination?.spaceId && destination) });
    } catch (error) {
      console.error('Failed to create a note:', error);
      showErrorToast(t('noteCreationError'));
      return null;
    }
  };
  const start = appOnly(async () => {
    if (isUnderWay.current || isStarting) return;
    isUnderWay.current = true;
    setCreating(true);
    try {
      if (!(await transcription.canStartRecording())) return;
      const note = await makeNote();
      if (!note) return;
      await saveKeywords(note.id);
      await transcription.startRecording(note.id);
    } finally {
      isUnderWay.current = false;
      setCreating(false);
    }
  });

  const isBusy = isCreating || isStarting;
  // There is one recording at a time, and the way to it lies here instead.
  if (isRecording && !isBusy) return null;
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
          <TranscriptControlsRow currentNoteId={null} recordingSettings={settings} disabled={isCreating} />
        </AppOnlyArea>
      </div>
    </div>
  );
}
