import { ChevronDown, ChevronUp } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Tooltip, TooltipContent, TooltipTrigger } from '#renderer/kit/tooltip.tsx';
import { RecordingControls } from '#renderer/recording/controls/recording-controls.tsx';
import { TranscriptControlsRow } from '#renderer/recording/controls/transcript-controls-row.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';

/** Whether nothing is written in the note: unknown until its text is there, and told by that text. */
export function useNoteEmpty(noteId: string) {
  const [told, tell] = useState<{ noteId: string; isEmpty: boolean }>();
  const tellEmpty = useCallback(
    (isEmpty: boolean) =>
      tell((held) => (held?.noteId === noteId && held.isEmpty === isEmpty ? held : { noteId, isEmpty })),
    [noteId],
  );
  return [told?.noteId === noteId ? told.isEmpty : undefined, tellEmpty] as const;
}

/** Open in a note that has nothing yet; what comes into it needs the room. Later the user decides. */
function useOpenControls(noteId: string, isNoteEmpty: boolean | undefined) {
  const [{ note, isOpen }, setState] = useState<{ note?: string; isOpen: boolean }>({ isOpen: false });
  useEffect(() => {
    if (isNoteEmpty === undefined) return;
    setState((held) => {
      if (held.note !== noteId) return { note: noteId, isOpen: isNoteEmpty };
      return isNoteEmpty ? held : { note: noteId, isOpen: false };
    });
  }, [noteId, isNoteEmpty]);
  return {
    isOpen: note === noteId && isOpen,
    toggle: () => setState({ note: noteId, isOpen: !isOpen }),
  };
}

/** The note's recording, below its text. */
export function NoteRecordingBar({
  noteId,
  isNoteEmpty,
}: {
  noteId: string;
  /** Whether nothing is written or recorded in the note; unknown until its text is there. */
  isNoteEmpty: boolean | undefined;
}) {
  const { t } = useTranslation('transcript');
  const { isRecording, recordingNoteId } = useTranscription();
  const isRecordingThis = isRecording && recordingNoteId === noteId;
  const { isOpen, toggle } = useOpenControls(noteId, isNoteEmpty);
  // There is one recording at a time, and the way to it lies here instead.
  if (isRecording && !isRecordingThis) return null;
  const Chevron = isOpen ? ChevronDown : ChevronUp;
  const toggleLabel = t(isOpen ? 'collapsePanel' : 'expandPanel');
  return (
    <div className="z-10 flex shrink-0 justify-center px-4 pt-2 pb-4" data-below-note>
      <div className="grid justify-items-center gap-2 rounded-3xl bg-popover p-2 shadow-overlay">
        {isOpen && !isRecordingThis && (
          <div className="px-2 pt-1">
            <TranscriptControlsRow currentNoteId={noteId} />
          </div>
        )}
        <div className="flex items-center gap-1">
          <RecordingControls currentNoteId={noteId} />
          {!isRecordingThis && (
            <Tooltip>
              <TooltipTrigger asChild>
                <Button
                  variant="ghost"
                  size="icon"
                  className="rounded-full"
                  aria-label={toggleLabel}
                  aria-expanded={isOpen}
                  onClick={toggle}
                >
                  <Chevron aria-hidden />
                </Button>
              </TooltipTrigger>
              <TooltipContent>{toggleLabel}</TooltipContent>
            </Tooltip>
          )}
        </div>
      </div>
    </div>
  );
}
