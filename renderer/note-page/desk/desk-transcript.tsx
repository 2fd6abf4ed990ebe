/*
 * Fills the desk while the transcript is its active tab: videos and text above, a row for the
 * recording below. One transcript object is handed in and passed to both parts, so the text and
 * the player work from the same state. The row has two layouts, chosen by whether there is
 * anything to play or read yet.
 */
import type { RefObject } from 'react';
import {
  InlineRecordingControls,
  RecordingActionsMenu,
} from '#renderer/recording/controls/inline-recording-controls.tsx';
import { RecordingControls } from '#renderer/recording/controls/recording-controls.tsx';
import { keepInReach } from '#renderer/recording/overlay-place.ts';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { PanelStatus } from '#renderer/transcript/panel/panel-status.tsx';
import type { TranscriptWithAudio } from '#renderer/transcript/playback/use-transcript-with-audio.ts';
import type { TranscriptSearch } from '#renderer/transcript/search/use-transcript-search.ts';
import { MeetingVideoList } from '#renderer/transcript/videos/meeting-video-list.tsx';
import { TranscriptView } from '#renderer/transcript/view/transcript-view.tsx';

/** What was said, beside what was filmed; below them the recording, to go on with or to listen to. */
export function DeskTranscript(props: {
  noteId: string;
  transcript: TranscriptWithAudio;
  search: TranscriptSearch;
  scrollArea: RefObject<HTMLDivElement | null>;
}) {
  const { noteId, transcript } = props;
  // The key mounts a fresh TranscriptView for each note, so state it holds for one note can't show
  // up in the next.
  return (
    <>
      <div className="flex min-h-0 flex-1 flex-col border-t pt-3 @lg:flex-row">
        <MeetingVideoList noteId={noteId} />
        <TranscriptView key={noteId} {...props} />
      </div>
      <RecordingRow noteId={noteId} transcript={transcript} />
    </>
  );
}

function RecordingRow({ noteId, transcript }: { noteId: string; transcript: TranscriptWithAudio }) {
  const { isStopping, recordingNoteId } = useTranscription();
  // Stopping counts as busy only for the note that was recorded: with recordingNoteId 'a', the row
  // of 'a' stays busy until isStopping ends, while the row of 'b' isn't affected.
  const isBusy = transcript.isRecordingThisNote || (isStopping && recordingNoteId === noteId);
  const controls = <RecordingControls currentNoteId={noteId} />;
  // Idle, without audio and without sections, there is no status to show, so the controls stand
  // alone in the middle. Any one of these changing moves them into PanelStatus.
  if (!isBusy && !transcript.audio && transcript.sections.length === 0) {
    return (
      <div ref={keepInReach} className="flex shrink-0 items-center justify-center gap-1 border-t py-2 pl-8">
        {controls}
        <RecordingActionsMenu currentNoteId={noteId} />
      </div>
    );
  }
  return (
    <div ref={keepInReach} className="flex shrink-0 flex-wrap items-center gap-x-1 border-t px-2 py-1.5">
      <div className="flex min-w-48 flex-1 items-center">
        <PanelStatus noteId={noteId} transcript={transcript} live={controls} />
      </div>
      {!isBusy && <InlineRecordingControls currentNoteId={noteId} />}
    </div>
  );
}
