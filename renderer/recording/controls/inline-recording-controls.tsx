/*
 * Offers to continue recording in a note, next to a menu with the options for it. The button takes
 * its state from the transcription context, while the menu is usable on its own and wraps the
 * shared controls row.
 */
import { AudioLines, ChevronDown } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { useTranscription } from '../transcription-provider.tsx';
import { RecordingOptions } from './recording-options.tsx';
import { TranscriptControlsRow } from './transcript-controls-row.tsx';

/** Goes on with a note's recording, unless another note is being recorded. */
export function InlineRecordingControls({ currentNoteId }: { currentNoteId: string | null }) {
  // The label for another note appears during any recording, as the recorded note isn't compared
  // with `currentNoteId` here. This belongs where the current note isn't the one being recorded.
  const { t } = useTranslation('transcript');
  const { isRecording, isStarting, startRecording } = useTranscription();
  // The null check in the handler repeats the disabled condition, so that `startRecording` is
  // given a string as far as the types can tell.
  return (
    <div className="flex items-center">
      <Button
        variant="ghost"
        size="sm"
        disabled={currentNoteId === null || isStarting || isRecording}
        onClick={() => currentNoteId !== null && startRecording(currentNoteId)}
      >
        <AudioLines aria-hidden />
        {t(isRecording ? 'recordingInAnotherNote' : 'continueRecording')}
      </Button>
      <RecordingActionsMenu currentNoteId={currentNoteId} />
    </div>
  );
}

/** How the note's next recording is made. */
export function RecordingActionsMenu({ currentNoteId }: { currentNoteId: string | null }) {
  const { t } = useTranslation('transcript');
  // The row's settings button and its display of active settings are switched off inside this
  // menu.
  return (
    <RecordingOptions
      currentNoteId={currentNoteId}
      trigger={
        <Button variant="ghost" size="icon-sm" aria-label={t('recordingOptions')}>
          <ChevronDown aria-hidden />
        </Button>
      }
    >
      <div className="p-1.5">
        <TranscriptControlsRow
          currentNoteId={currentNoteId}
          showSettingsButton={false}
          showActiveSettings={false}
        />
      </div>
    </RecordingOptions>
  );
}
