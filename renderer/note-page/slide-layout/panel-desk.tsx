import { useCallback, useMemo } from 'react';
import { NoteKeyboardNavigationProvider } from '#renderer/editor/note-keyboard-navigation.tsx';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { NoteView } from '#renderer/notetaker/note-view.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { SlideCommentTab } from '#renderer/slides/slide-comment-tab.tsx';
import { SlideMemoTab } from '#renderer/slides/slide-memo-tab.tsx';
import type { PanelComponentKey, SlidePanelId } from '#renderer/slides/slide-panel-layout.ts';
import { useSlidesOnScreen } from '#renderer/slides/slides-on-screen.ts';
import type { useSlidePanelLayout } from '#renderer/slides/use-slide-panel-layout.ts';
import { Desk } from '../desk/desk.tsx';
import { DeskText } from '../desk/desk-text.tsx';
import { NoteTitleBar } from '../note-title-bar.tsx';

/** Whether the note has such a tab today; a stored layout keeps those that it hasn't. */
function useIsShownTab(noteId: string): (tab: PanelComponentKey) => boolean {
  const { selectedNote } = useNote();
  const isPersonal = selectedNote?.id === noteId && !selectedNote.channel_id;
  return useCallback(
    (tab) => {
      if (tab === 'chat') return availableFeatures.chat;
      if (tab === 'study') return availableFeatures.study && isPersonal;
      return true;
    },
    [isPersonal],
  );
}

type Panels = Omit<ReturnType<typeof useSlidePanelLayout>, 'togglePanel' | 'reveal'>;

/** The tabs of one of the two panels. */
export function PanelDesk({
  noteId,
  panel,
  layout,
  panelMenuTabs,
  setActiveTab,
  addTab,
  moveTab,
  removeTab,
}: { noteId: string; panel: SlidePanelId } & Panels) {
  const isShown = useIsShownTab(noteId);
  const { tabs: storedTabs, activeTab } = layout[panel];
  const tabs = useMemo(() => storedTabs.filter(isShown), [storedTabs, isShown]);
  const menuTabs = panelMenuTabs[panel];
  const addableTabs = useMemo(() => menuTabs.filter(({ key }) => isShown(key)), [menuTabs, isShown]);
  const changeTab = useCallback((tab: PanelComponentKey) => setActiveTab(panel, tab), [panel, setActiveTab]);
  const closeTab = useCallback((tab: PanelComponentKey) => removeTab(panel, tab), [panel, removeTab]);
  const fetchTab = useCallback(
    (tab: PanelComponentKey) => {
      const isElsewhere = menuTabs.some(({ key, fromOtherPanel }) => key === tab && fromOtherPanel);
      (isElsewhere ? moveTab : addTab)(panel, tab);
    },
    [panel, menuTabs, moveTab, addTab],
  );
  const views = useMemo(
    () => ({
      memo: <MemoTab key={noteId} noteId={noteId} />,
      slideMemo: <SlideMemos noteId={noteId} />,
      slideComment: <SlideCommentList />,
    }),
    [noteId],
  );
  return (
    <Desk
      noteId={noteId}
      tabs={tabs}
      activeTab={activeTab && tabs.includes(activeTab) ? activeTab : (tabs[0] ?? null)}
      onTabChange={changeTab}
      addableTabs={addableTabs}
      onAddTab={fetchTab}
      onRemoveTab={closeTab}
      views={views}
    />
  );
}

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
