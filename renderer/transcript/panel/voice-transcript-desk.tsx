/*
 * Lays out one note's transcript: the search bar on top while searching, then videos and text,
 * then a bar of controls. One call to useTranscriptTools supplies the search, so the shortcut, the
 * search bar, the text and the header's toggle all work on the same search state. Recording
 * controls are built here and passed to the header as elements.
 */
import { memo, useRef } from 'react';
import { DeskSearchBar } from '#renderer/foundation/find/desk-search-bar.tsx';
import { useSearchShortcut } from '#renderer/foundation/find/find-shortcut.ts';
import { InlineRecordingControls } from '#renderer/recording/controls/inline-recording-controls.tsx';
import { RecordingControls } from '#renderer/recording/controls/recording-controls.tsx';
import { TranscriptJobStatus } from '#renderer/recording/controls/transcript-job-status.tsx';
import type { TranscriptWithAudio } from '../playback/use-transcript-with-audio.ts';
import { useTranscriptTools } from '../search/use-transcript-tools.tsx';
import { MeetingVideoList } from '../videos/meeting-video-list.tsx';
import type { TimestampStyle } from '../view/transcript-row.tsx';
import { TranscriptView } from '../view/transcript-view.tsx';
import { VoiceTranscriptDeskHeader } from './desk-header.tsx';
import { PanelStatus } from './panel-status.tsx';
import type { DragBindings } from './use-panel-gestures.ts';

/** A note's transcript with all that belongs to it: player, videos, search and copying. */
export const VoiceTranscriptDesk = memo(function VoiceTranscriptDesk({
  noteId,
  transcript,
  dragBindings,
  timestampStyle = 'pill',
  onGrow,
  onShrink,
  isPoppedOut,
  onPopOut,
}: {
  /**
   * Also the key of the text view below: another note mounts a fresh view, so none of the old
   * one's local state carries over.
   */
  noteId: string | null;
  /**
   * Comes from the caller, player included; this component makes no second one.
   */
  transcript: TranscriptWithAudio;
  dragBindings?: DragBindings;
  timestampStyle?: TimestampStyle;
  onGrow?: (() => void) | undefined;
  onShrink?: (() => void) | undefined;
  isPoppedOut?: boolean;
  /** Or back to its dock. */
  onPopOut?: (() => void) | undefined;
}) {
  // The shortcut gets the ref and not its element, which is still null during the first render.
  const desk = useRef<HTMLDivElement>(null);
  const { scrollArea, search, copyMenu } = useTranscriptTools(noteId, transcript);
  useSearchShortcut({ scope: desk, toggle: search.toggleSearch, close: search.closeSearch });

  // The inline recording controls are left out while this very note is being recorded. The
  // controls passed as `live` are given to PanelStatus in either case, which has the transcript to
  // go by.
  return (
    <div ref={desk} className="no-drag @container relative flex size-full flex-col">
      {search.isSearchOpen && (
        // Not over the text: the match may be the first word of all.
        <div className="border-b px-3 pt-2 pb-1">
          <DeskSearchBar search={search} onClose={search.closeSearch} />
        </div>
      )}
      <div className="flex min-h-0 flex-1 flex-col pt-3 @lg:flex-row">
        <MeetingVideoList noteId={noteId} />
        <TranscriptView
          key={noteId}
          noteId={noteId}
          transcript={transcript}
          search={search}
          scrollArea={scrollArea}
          timestampStyle={timestampStyle}
        />
      </div>
      <VoiceTranscriptDeskHeader
        status={
          <PanelStatus
            noteId={noteId}
            transcript={transcript}
            live={<RecordingControls currentNoteId={noteId} />}
          />
        }
        recording={
          <>
            <TranscriptJobStatus noteId={noteId} />
            {!transcript.isRecordingThisNote && <InlineRecordingControls currentNoteId={noteId} />}
          </>
        }
        recordingId={transcript.recordingComponentId}
        copyMenu={copyMenu}
        isSearchOpen={search.isSearchOpen}
        onToggleSearch={search.toggleSearch}
        dragBindings={dragBindings}
        onGrow={onGrow}
        onShrink={onShrink}
        isPoppedOut={isPoppedOut}
        onPopOut={onPopOut}
      />
    </div>
  );
});
