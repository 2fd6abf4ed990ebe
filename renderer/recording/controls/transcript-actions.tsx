/*
 * Stacks the recording controls of a note over the row of choices for the next recording, and
 * hides the row while this note is being recorded.
 */
import { cn } from '#renderer/kit/class-names.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { RecordingControls } from './recording-controls.tsx';
import { TranscriptControlsRow } from './transcript-controls-row.tsx';

/** A note's recording: its start with the choices for it, or what is going on. */
export function TranscriptActions({
  currentNoteId,
  className,
}: {
  currentNoteId: string | null;
  className?: string;
}) {
  const { isRecording, recordingNoteId } = useTranscription();
  // A recording in another note leaves the row visible here; the row then disables its own
  // choices.
  const isRecordingThis = isRecording && recordingNoteId === currentNoteId;
  return (
    <div className={cn('grid justify-items-center gap-3', className)}>
      <RecordingControls currentNoteId={currentNoteId} />
      {!isRecordingThis && <TranscriptControlsRow currentNoteId={currentNoteId} />}
    </div>
  );
}
