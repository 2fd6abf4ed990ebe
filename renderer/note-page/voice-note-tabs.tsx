/*
 * Shows a note's editor or, in its place, the companion of the active tab. The parent holds the
 * active tab and both slots; this component only asks for another tab through onActiveTabChange.
 * It asks for the summary when one starts for this note, or when the user requests one.
 */
import { memo, Suspense, useEffect, useEffectEvent } from 'react';
import { NoteBodyScope } from '#renderer/editor/note-keyboard-navigation.tsx';
import { isEditableTarget } from '#renderer/foundation/keyboard/editable-target.ts';
import { VoiceNoteView } from '#renderer/notetaker/voice-note-view.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { useIsSummarizing } from '#renderer/summary/running-summaries.ts';
import { NoteTabSummaryControls } from '#renderer/summary/summary-view.tsx';
import { useVoiceNoteStatus } from '#renderer/summary/use-voice-note-status.ts';
import { COMPANION_TABS, type NoteTab } from './note-tabs.tsx';

interface VoiceNoteTabsProps {
  noteId: string;
  activeTab: NoteTab | undefined;
  onActiveTabChange: (tab: NoteTab) => void;
  onEditorEmptyChange: (isEmpty: boolean) => void;
  /** For the controls over the end of the text. */
  summaryControlsSlot: HTMLElement | null;
  /** For the menu beside the tabs. */
  summaryMenuSlot: HTMLElement | null;
}

/** What the user writes in a note, and what stands beside it. */
export const VoiceNoteTabs = memo(function VoiceNoteTabs({
  noteId,
  activeTab,
  onActiveTabChange,
  onEditorEmptyChange,
  summaryControlsSlot,
  summaryMenuSlot,
}: VoiceNoteTabsProps) {
  const { status } = useVoiceNoteStatus(noteId);
  // The recording may belong to another note, so the editor hears of it only when the ids match.
  const { isRecording, recordingNoteId } = useTranscription();
  const isSummarizing = useIsSummarizing(noteId);
  const companion = COMPANION_TABS.find(({ key }) => key === activeTab);
  // An effect event sees the latest tab and callback without making the effect below depend on
  // them.
  const showSummary = useEffectEvent(() => {
    // Nobody is taken away from what they are typing, or from a quiz.
    const isReading = companion?.isText ?? !companion;
    if (isReading && !isEditableTarget(document.activeElement)) onActiveTabChange('summary');
  });
  // Runs on mount and when isSummarizing changes, not when the tab does: whoever goes back to the
  // note during a summary stays there.
  useEffect(() => {
    if (isSummarizing) showSummary();
  }, [isSummarizing]);

  // An undefined activeTab hides the note too. The hidden editor gets no slot, because a companion
  // is handed the same one.
  const isNoteShown = activeTab === 'note';
  return (
    <>
      {/* It stays, with its caret and all that can be undone. */}
      <div hidden={!isNoteShown}>
        <NoteBodyScope isShown={isNoteShown}>
          <VoiceNoteView
            key={noteId}
            noteId={noteId}
            inScrollColumn
            isRecording={isRecording && recordingNoteId === noteId}
            notetakerControlsSlot={isNoteShown ? summaryControlsSlot : null}
            onEditorEmptyChange={onEditorEmptyChange}
          />
        </NoteBodyScope>
      </div>
      {isNoteShown && status === 'transcribed' && (
        <NoteTabSummaryControls
          noteId={noteId}
          place={summaryControlsSlot}
          onSummarize={() => onActiveTabChange('summary')}
        />
      )}
      {companion && (
        <Suspense fallback={null}>
          <companion.View noteId={noteId} controlsPlace={summaryControlsSlot} menuPlace={summaryMenuSlot} />
        </Suspense>
      )}
    </>
  );
});
