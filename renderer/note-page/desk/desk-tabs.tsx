import { type ComponentType, lazy } from 'react';
import { NoteKeyboardNavigationProvider } from '#renderer/editor/note-keyboard-navigation.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { NoteView } from '#renderer/notetaker/note-view.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { SlideCommentTab } from '#renderer/slides/slide-comment-tab.tsx';
import { SlideMemoTab } from '#renderer/slides/slide-memo-tab.tsx';
import type { PanelComponentKey } from '#renderer/slides/slide-panel-layout.ts';
import { useSlidesOnScreen } from '#renderer/slides/slides-on-screen.ts';
import { NoteChat } from '../note-chat.tsx';
import { NoteTitleBar } from '../note-title-bar.tsx';
import { DeskText } from './desk-text.tsx';

const StudyNoteTab = lazy(async () => ({
  default: (await import('#renderer/study/study-note-tab.tsx')).StudyNoteTab,
}));

export interface TabViewProps {
  noteId: string;
  /** The user has asked for it, and didn't only open a note that has it. */
  isJustOpened?: boolean;
}

interface DeskTab {
  label:
    | 'transcriptTab'
    | 'summaryTab'
    | 'chatTab'
    | 'memoTab'
    | 'slideMemoTab'
    | 'slideCommentTab'
    | 'studyTab';
  /** Without it, each note has the tab. A stored layout keeps those that a note hasn't. */
  isOffered?: (note: { isPersonal: boolean }) => boolean;
  /** Its text is searched as a note's is. */
  isText?: true;
  /** Transcript and summary have none: they are the desk's own, with tools above them. */
  View?: ComponentType<TabViewProps>;
}

/**
 * What the panels around a note's slides can show. A room joins by giving its tab a view here, by `lazy` where it is
 * large. In which order tabs are offered, and where they stand at first, is told in slides/slide-panel-layout.ts.
 */
export const DESK_TABS: Record<PanelComponentKey, DeskTab> = {
  memo: { label: 'memoTab', isText: true, View: MemoTab },
  slideMemo: { label: 'slideMemoTab', isText: true, View: SlideMemos },
  slideComment: { label: 'slideCommentTab', View: SlideCommentList },
  transcript: { label: 'transcriptTab' },
  summary: { label: 'summaryTab', isText: true },
  chat: { label: 'chatTab', isOffered: () => availableFeatures.chat, View: NoteChat },
  study: {
    label: 'studyTab',
    isOffered: ({ isPersonal }) => availableFeatures.study && isPersonal,
    View: ({ noteId }) => (
      <div className="p-5">
        <StudyNoteTab noteId={noteId} />
      </div>
    ),
  },
};

/** What is written in the note as a whole. */
function MemoTab({ noteId }: { noteId: string }) {
  const { isRecording, recordingNoteId } = useTranscription();
  return (
    <NoteKeyboardNavigationProvider enabled>
      <DeskText>
        {(place) => (
          <>
            <div className="mb-2 [&_textarea]:text-xl">
              <NoteTitleBar noteId={noteId} />
            </div>
            <NoteView
              noteId={noteId}
              inScrollColumn
              isRecording={isRecording && recordingNoteId === noteId}
              notetakerControlsSlot={place}
            />
          </>
        )}
      </DeskText>
    </NoteKeyboardNavigationProvider>
  );
}

function SlideMemos({ noteId }: { noteId: string }) {
  const { slides, currentPage } = useSlidesOnScreen();
  return <SlideMemoTab noteId={noteId} slides={slides} currentPage={currentPage} />;
}

function SlideCommentList() {
  const { slides, currentPage, slideComments, requestPage } = useSlidesOnScreen();
  return (
    <SlideCommentTab
      comments={slideComments.comments}
      currentPage={currentPage}
      slidesReady={slides !== null}
      onNavigate={requestPage}
      onDelete={slideComments.deleteComment}
    />
  );
}
