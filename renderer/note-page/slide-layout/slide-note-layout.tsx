/*
 * Lays out a note that has slides: the viewer over a bottom panel, and a side panel at the right,
 * both panels filled by a `PanelDesk`. The viewer reports its loaded slides and current page into
 * state held here, and `OnScreen` hands these on with the comments and a way to ask for a page.
 * Such a request comes back down to the viewer as a prop. Which panels are open and which tabs
 * they hold comes from one layout hook, which the toggles, a starting recording and the comment
 * layer all act on.
 */
import { PanelBottom, PanelRight } from 'lucide-react';
import { type ReactNode, type RefObject, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '#renderer/kit/resizable.tsx';
import type { LoadedSlides, PageRequest } from '#renderer/pdf-viewer/loaded-slides.ts';
import type { CommentLayerPlace } from '#renderer/pdf-viewer/pdf-viewer.tsx';
import { ToolbarButton } from '#renderer/pdf-viewer/toolbar/toolbar-button.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import { PdfCommentLayer } from '#renderer/slides/pdf-comment-layer.tsx';
import { useSlideMemoPages } from '#renderer/slides/slide-memo-pages.ts';
import type { SlidePanelId } from '#renderer/slides/slide-panel-layout.ts';
import { SlideView } from '#renderer/slides/slide-view.tsx';
import { OnScreen } from '#renderer/slides/slides-on-screen.ts';
import { useSlideComments } from '#renderer/slides/use-slide-comments.ts';
import { useSlidePanelLayout } from '#renderer/slides/use-slide-panel-layout.ts';
import { NoteControls } from '../note-controls.tsx';
import { ContentAreaShell } from './content-area-shell.tsx';
import { MainColumn } from './main-column.tsx';
import { PanelDesk } from './panel-desk.tsx';

/** Where the system draws the window's buttons over the page. */
const COLLAPSED_HEADER_LEFT_CONTROLS_INSET = '136px';

/** All notes share the sizes of their panels. */
const noteLayoutAutoSaveId = (slot: 'outer' | 'viewerMemo') => `noteLayout-slide-${slot}`;

/** A note with a PDF (another note needs another instance): its pages, and around them what is said and written about them. */
export function SlideNoteLayout({
  noteId,
  sidebarCollapsed = false,
}: {
  noteId: string;
  sidebarCollapsed?: boolean;
}) {
  // `togglePanel` and `reveal` are used here only; the rest goes to both desks, whose props leave
  // these two out.
  const { layout, togglePanel, reveal, ...panels } = useSlidePanelLayout(noteId);
  // Nothing here resets the page, the slides or the last request when `noteId` changes, so a
  // reused instance would carry them over to the next note.
  const [currentPage, setCurrentPage] = useState(1);
  const [slides, setSlides] = useState<LoadedSlides | null>(null);
  const [requestedPage, setRequestedPage] = useState<PageRequest | null>(null);
  // The counter makes a repeated request a different one: asking for page 5 twice gives nonce 1
  // and then 2, so the second can be told from the first after the user has scrolled away.
  // Building on the last state keeps the callback the same for the life of the component.
  const requestPage = useCallback(
    (page: number) => setRequestedPage((last) => ({ page, nonce: (last?.nonce ?? 0) + 1 })),
    [],
  );
  const { isRecording, recordingNoteId } = useTranscription();
  const isRecordingThis = isRecording && recordingNoteId === noteId;
  // Runs when a recording of this note begins, and also on mount if one is already going on. It
  // does not depend on the layout, so closing the panel during the recording is not in itself
  // undone.
  useEffect(() => {
    // There it is stopped.
    if (isRecordingThis) reveal('transcript');
  }, [isRecordingThis, reveal]);
  // Until the slides are loaded there is no component id, and the hook is called with undefined.
  const slideComments = useSlideComments(noteId, slides?.componentId);
  const memoPages = useSlideMemoPages(noteId, slides);
  // Keeps its identity while the four values do, so that a render for another reason, such as a
  // toggled panel, does not hand a new value to everything that reads it.
  const onScreen = useMemo(
    () => ({ slides, currentPage, slideComments, requestPage }),
    [slides, currentPage, slideComments, requestPage],
  );
  const commentLayer = useCallback(
    (place: CommentLayerPlace) => (
      <PdfCommentLayer
        {...place}
        slideComments={slideComments}
        onViewAllComments={() => reveal('slideComment')}
      />
    ),
    [slideComments, reveal],
  );

  // Only with the sidebar collapsed does the viewer's header begin at the window's left edge,
  // where macOS has its buttons.
  const isUnderWindowButtons = sidebarCollapsed && bootstrap.platform === 'darwin';
  const viewer = (
    <SlideView
      noteId={noteId}
      pdfHeaderLeftInset={isUnderWindowButtons ? COLLAPSED_HEADER_LEFT_CONTROLS_INSET : undefined}
      headerActions={
        <>
          <NoteControls noteId={noteId} hasSlides />
          <PanelToggle panel="bottom" isOpen={layout.bottom.open} onToggle={togglePanel} />
          <PanelToggle panel="side" isOpen={layout.side.open} onToggle={togglePanel} />
        </>
      }
      onCurrentPageChange={setCurrentPage}
      onSlidesLoaded={setSlides}
      memoPages={memoPages}
      requestedPage={requestedPage}
      commentLayer={commentLayer}
    />
  );
  // True during the first render and false once the effect has run. Panels open from the start
  // therefore read true as they mount, and one opened later reads false. It is a ref because the
  // change itself needs no render.
  const isNew = useRef(true);
  useEffect(() => {
    isNew.current = false;
  }, []);
  // `Entering` is mounted and unmounted with its panel, so closing and opening a panel decides
  // anew whether it slides in.
  const deskOf = (panel: SlidePanelId) => (
    <Entering from={panel} isPageNew={isNew}>
      <PanelDesk noteId={noteId} panel={panel} layout={layout} {...panels} />
    </Entering>
  );
  // The side panel stands outside `MainColumn` and so takes the full height, beside both viewer
  // and bottom panel. The bottom panel joins the viewer as one card only while `slideMemo` is its
  // active tab; with another tab there is a gap between them.
  return (
    <OnScreen value={onScreen}>
      <ContentAreaShell sidebarCollapsed={sidebarCollapsed} className="pt-0">
        <ResizablePanelGroup direction="horizontal" autoSaveId={noteLayoutAutoSaveId('outer')}>
          <ResizablePanel id="slide-layout-content" order={1} defaultSize={60} minSize={30}>
            <MainColumn
              autoSaveId={noteLayoutAutoSaveId('viewerMemo')}
              viewer={viewer}
              bottomPanel={deskOf('bottom')}
              bottomPanelVisible={layout.bottom.open}
              viewerSeparated={layout.bottom.open && layout.bottom.activeTab !== 'slideMemo'}
              freezeViewerDuringResize
            />
          </ResizablePanel>
          {layout.side.open && (
            <>
              <ResizableHandle withHandle />
              <ResizablePanel id="slide-layout-desk" order={2} defaultSize={40} minSize={25} maxSize={60}>
                <div className="size-full pl-1">{deskOf('side')}</div>
              </ResizablePanel>
            </>
          )}
        </ResizablePanelGroup>
      </ContentAreaShell>
    </OnScreen>
  );
}

/** A panel that the user opens slides in; one that was open when the page came is simply there. */
function Entering({
  from,
  isPageNew,
  children,
}: {
  from: SlidePanelId;
  isPageNew: RefObject<boolean>;
  children: ReactNode;
}) {
  // Read once, at mount. If it were read at each render, a panel that was there from the start
  // would get the animation class at its next render, after the ref has turned false.
  const [isSliding] = useState(() => !isPageNew.current);
  const animation = from === 'side' ? 'panel-from-right' : 'panel-from-below';
  return <div className={cn('size-full', isSliding && animation)}>{children}</div>;
}

function PanelToggle({
  panel,
  isOpen,
  onToggle,
}: {
  panel: SlidePanelId;
  isOpen: boolean;
  onToggle: (panel: SlidePanelId) => void;
}) {
  const { t } = useTranslation('layout');
  // The label names what a click will do, while `pressed` tells how the panel stands now.
  const labels = {
    bottom: t(isOpen ? 'hideBottomPanel' : 'showBottomPanel'),
    side: t(isOpen ? 'hideSidePanel' : 'showSidePanel'),
  };
  const Icon = panel === 'bottom' ? PanelBottom : PanelRight;
  return (
    <ToolbarButton
      title={labels[panel]}
      pressed={isOpen}
      onClick={() => onToggle(panel)}
      className={cn(!isOpen && 'text-muted-foreground')}
    >
      <Icon aria-hidden />
    </ToolbarButton>
  );
}
