/*
 * Lays out a note's page and chooses between two forms: the slide layout, loaded on demand, and a
 * single centred column. NoteLayout first settles which note to show and whether it has slides,
 * then wraps either form in the same providers. In the column, NotePage connects parts that don't
 * know each other: the transcript panel reports the space it takes, the text makes room for it,
 * and the side panel follows. Elements that children render into are kept in state and handed down
 * as slots.
 */
import { lazy, Suspense, useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { keepCaretInText } from '#renderer/editor/caret.ts';
import { NoteKeyboardNavigationProvider } from '#renderer/editor/note-keyboard-navigation.tsx';
import { useEditorSearch } from '#renderer/editor/search/use-editor-search.ts';
import { SearchBar } from '#renderer/foundation/find/desk-search-bar.tsx';
import { useSearchShortcut } from '#renderer/foundation/find/find-shortcut.ts';
import { cn } from '#renderer/kit/class-names.ts';
import { WrittenByOthers } from '#renderer/kit/picture.tsx';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '#renderer/kit/resizable.tsx';
import { TabSwitcher } from '#renderer/kit/tab-switcher.tsx';
import { useIsPersonalNote } from '#renderer/notes/note-provider.tsx';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import { MeetingWaitingBanner } from '#renderer/recording/meetings/meeting-waiting-banner.tsx';
import { useHasSlidesComponent } from '#renderer/slides/use-has-slides.ts';
import { FloatingVoiceTranscriptPanel } from '#renderer/transcript/panel/floating-voice-transcript-panel.tsx';
import type { DockedSpace } from '#renderer/transcript/panel/panel-geometry.ts';
import { VideoPlaybackProvider } from '#renderer/transcript/videos/video-playback.tsx';
import { EditedAgoLabel, useNoteLastUpdated } from './last-updated.tsx';
import { NoteControls } from './note-controls.tsx';
import { type NoteTab, useNoteTabs } from './note-tabs.tsx';
import { NoteTitleBar } from './note-title-bar.tsx';
import { NoteRecordingBar, useNoteEmpty } from './recording-bar.tsx';
import { SidePanelButtons, SidePanelView, useSidePanel } from './side-panel.tsx';
import { useHasTranscriptPanel, useTranscriptPlace } from './transcript-place.tsx';
import { VoiceNoteTabs } from './voice-note-tabs.tsx';

/** Of the controls that may stand at the text's end. */
const CONTROLS_HEIGHT = 84;

/** The desks and the viewer come only with a note that has slides. */
const SlideNoteLayout = lazy(async () => ({
  default: (await import('./slide-layout/slide-note-layout.tsx')).SlideNoteLayout,
}));

interface NoteLayoutProps {
  noteId: string;
  /**
   * Matters only to the slide layout; the single column doesn't receive it.
   */
  sidebarCollapsed?: boolean;
}

/**
 * Everything below uses the noteId from the state and not wantedId, so that the id and hasSlides
 * always belong to the same note.
 */
export function NoteLayout({ noteId: wantedId, sidebarCollapsed = false }: NoteLayoutProps) {
  const { t } = useTranslation('sidebar');
  // Undefined means not known yet. If that is so on the first render, neither layout is drawn,
  // which is why the column asks for hasSlides === false and not merely for a falsy value.
  const known = useHasSlidesComponent(wantedId);
  // The last note stays for the moment until it is known how the next one looks: nothing flashes.
  const [{ noteId, hasSlides }, show] = useState({ noteId: wantedId, hasSlides: known });
  // Setting state while rendering makes React render again at once, before the children see the
  // old pair. Going from note A without slides to B with slides, the state stays A/false while
  // known is undefined, then becomes B/true in one step. After that both comparisons are equal,
  // which ends the repetition.
  if (known !== undefined && (noteId !== wantedId || hasSlides !== known)) {
    show({ noteId: wantedId, hasSlides: known });
  }
  const isPersonal = useIsPersonalNote(noteId);
  // A missing set of locked notes counts as not moving. While this is true the content is inert,
  // but the message above it stays outside that and can still be read.
  const isMoving = useSidebarPart(({ transferLockedNoteIds }) => transferLockedNoteIds?.has(noteId) === true);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: whatever is pressed in it does what it does
    <div className="flex h-full flex-col" onMouseDown={({ nativeEvent }) => keepCaretInText(nativeEvent)}>
      {isMoving && (
        <p role="status" className="border-b px-6 py-2 text-center text-muted-foreground text-sm">
          {t('transfer.waiting')}
        </p>
      )}
      {/* What is written from now on would go with the note that is left behind. */}
      <div className="contents" inert={isMoving}>
        <MeetingWaitingBanner noteId={noteId} />
        <VideoPlaybackProvider scopeKey={noteId}>
          {/* In a channel. */}
          <WrittenByOthers value={!isPersonal}>
            {hasSlides ? (
              <Suspense fallback={null}>
                <SlideNoteLayout key={noteId} noteId={noteId} sidebarCollapsed={sidebarCollapsed} />
              </Suspense>
            ) : (
              hasSlides === false && <NotePage noteId={noteId} />
            )}
          </WrittenByOthers>
        </VideoPlaybackProvider>
      </div>
    </div>
  );
}

/** A note as one centred column: its title, and what the user writes; over it the transcript, if there is one. */
function NotePage({ noteId }: { noteId: string }) {
  const { t } = useTranslation('transcript');
  const panel = useRef<HTMLDivElement>(null);
  // NotePage gets no key, so this search, like the other state here, outlives a change of note.
  // The effect below closes it for another note or tab.
  const search = useEditorSearch(panel);
  const lastUpdated = useNoteLastUpdated(noteId);
  const column = useRef<HTMLElement>(null);
  const title = useRef<HTMLDivElement>(null);
  // The three refs let the hook measure the page, the column and the title. Its bounds go to the
  // floating transcript, and reserve becomes the scroller's right padding and bottom margin.
  const { bounds, reserve, dock, onDockedSpaceChange } = useTranscriptPlace({ page: panel, column, title });
  const hasTranscriptPanel = useHasTranscriptPanel(noteId);
  // The second argument is true only when there is a transcript panel and it is docked at the
  // right.
  const sidePanel = useSidePanel(noteId, hasTranscriptPanel && dock === 'right');
  const { followTranscript } = sidePanel;
  // The transcript panel takes a single callback, but two parties need the space it occupies: the
  // side panel and the place hook. Memoized, so the panel isn't given a new function on each
  // render.
  const followSpace = useCallback(
    (space: DockedSpace) => {
      followTranscript(space);
      onDockedSpaceChange(space);
    },
    [followTranscript, onDockedSpaceChange],
  );
  // State and not a ref: the side panel view supplies this element after the transcript panel has
  // rendered, and only a state change renders that panel again with it.
  const [sidePlace, setSidePlace] = useState<HTMLElement | null>(null);
  // VoiceNoteTabs reports emptiness through tellEmpty, and the recording bar reads it. That bar
  // stands only where there is no transcript panel.
  const [isBodyEmpty, tellEmpty] = useNoteEmpty(noteId);
  // activeTab can be undefined. The switcher then gets an empty key, and the transcript doesn't
  // give way; it does so only for a tab other than 'note', such as a summary.
  const { companions, activeTab, hasText, setActiveTab } = useNoteTabs(noteId);
  // Null on the first render, since the element stands after VoiceNoteTabs in the same column.
  // Setting it renders once more, and the summary's controls then have their place.
  const [controlsSlot, setControlsSlot] = useState<HTMLElement | null>(null);
  // This slot stands beside the tab switcher, so it exists only while the note has companions and
  // goes back to null when they are gone.
  const [menuSlot, setMenuSlot] = useState<HTMLElement | null>(null);
  // Switched off when the current tab has no text to search.
  useSearchShortcut({
    scope: panel,
    toggle: search.toggleSearch,
    close: search.closeSearch,
    isFallback: true,
    enabled: hasText,
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a search belongs to the text it was begun in
  useEffect(() => search.closeSearch(), [noteId, activeTab]);

  // The find bar lies over the row of controls, which is made invisible and not removed: it keeps
  // its height, so the text below doesn't jump when a search opens.
  const page = (
    <div ref={panel} className="@container relative flex size-full flex-col">
      {search.isSearchOpen && (
        // Over a transcript that lies there, too.
        <div className="absolute top-1 right-6 z-40">
          <SearchBar search={search} onClose={search.leaveSearch} placeholder={t('noteSearchPlaceholder')} />
        </div>
      )}
      <div
        className={cn(
          'flex min-h-12 shrink-0 flex-wrap items-center justify-end gap-2 px-6 py-2',
          // The find bar is in its place.
          search.isSearchOpen && 'invisible',
        )}
      >
        <EditedAgoLabel lastUpdated={lastUpdated} />
        <NoteControls noteId={noteId} hasSlides={false} />
        <SidePanelButtons {...sidePanel} />
      </div>
      <div
        className="min-h-0 flex-1 scroll-pt-4 overflow-y-auto transition-[padding-right] duration-200 ease-out [scrollbar-gutter:stable_both-edges]"
        style={{
          paddingRight: reserve.right,
          // The text ends where the transcript begins: under it, nobody could read the next line.
          marginBottom: reserve.lift,
          // What is being written stays clear of the controls over it.
          scrollPaddingBottom: CONTROLS_HEIGHT,
        }}
        data-note-scroller
      >
        <article
          ref={column}
          className="mx-auto flex min-h-full w-full max-w-[768px] flex-col px-[clamp(16px,7%,40px)] pt-2 pb-4"
        >
          <NoteKeyboardNavigationProvider enabled>
            <div ref={title}>
              <NoteTitleBar noteId={noteId} />
            </div>
            {companions.length > 0 && (
              <div className="mt-4 flex items-center justify-between">
                <TabSwitcher
                  tabs={[
                    { key: 'note', label: t('noteTab') },
                    ...companions.map(({ key, label }) => ({ key, label: t(label) })),
                  ]}
                  activeTab={activeTab ?? ''}
                  onTabChange={(tab) => setActiveTab(tab as NoteTab)}
                />
                <div ref={setMenuSlot} />
              </div>
            )}
            <div className="mt-5 flex-1">
              <VoiceNoteTabs
                noteId={noteId}
                activeTab={activeTab}
                onActiveTabChange={setActiveTab}
                onEditorEmptyChange={tellEmpty}
                summaryControlsSlot={controlsSlot}
                summaryMenuSlot={menuSlot}
              />
            </div>
            {/* Always in sight, and below the text's last line where that is. No line can be read under it. */}
            <div
              ref={setControlsSlot}
              className="sticky bottom-0 z-10 -mx-4 -mb-4 flex flex-col items-center gap-2 bg-background py-2 empty:hidden"
            />
          </NoteKeyboardNavigationProvider>
        </article>
      </div>
      {hasTranscriptPanel ? (
        // Its lower edge has the recording's controls.
        <FloatingVoiceTranscriptPanel
          noteId={noteId}
          givesWay={activeTab !== undefined && activeTab !== 'note'}
          noteBounds={bounds}
          sidePlace={sidePlace}
          onDockedSpaceChange={followSpace}
        />
      ) : (
        <NoteRecordingBar noteId={noteId} isNoteEmpty={isBodyEmpty} />
      )}
    </div>
  );
  // The note's panel stays in the same position whether or not the side panel is open, so opening
  // one doesn't mount the editor anew. The ids and orders tell the group which panel is which as
  // the second comes and goes. The limits fit together: a side panel at its maximum of 65 leaves
  // the note exactly its minimum of 35.
  return (
    <ResizablePanelGroup direction="horizontal" autoSaveId="noteLayout-note-side" className="min-h-0 flex-1">
      <ResizablePanel id="note" order={1} minSize={35}>
        {page}
      </ResizablePanel>
      {sidePanel.tab && (
        <>
          <ResizableHandle withHandle />
          <ResizablePanel id="side" order={2} defaultSize={40} minSize={28} maxSize={65}>
            <SidePanelView noteId={noteId} state={sidePanel} transcriptRef={setSidePlace} />
          </ResizablePanel>
        </>
      )}
    </ResizablePanelGroup>
  );
}
