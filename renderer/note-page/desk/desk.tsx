/*
 * Draws one panel of the note page: a tab bar, a row of tools and the content of the active tab.
 * The tabs belong to the parent, while the desk keeps only what concerns its own display, such as
 * the tab last opened by the user and the open searches. There are two searches, one for the
 * transcript and one for editor texts, and the active tab decides which of them the shortcut and
 * the tools use. Transcript and summary are drawn here by name; the other tabs bring a View from
 * DESK_TABS.
 */
import { Plus } from 'lucide-react';
import { memo, Suspense, useEffect, useMemo, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useEditorSearch } from '#renderer/editor/search/use-editor-search.ts';
import { DeskSearchBar } from '#renderer/foundation/find/desk-search-bar.tsx';
import { useSearchShortcut } from '#renderer/foundation/find/find-shortcut.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useTranscription } from '#renderer/recording/transcription-provider.tsx';
import type { AddableTab, PanelComponentKey } from '#renderer/slides/slide-panel-layout.ts';
import { SummaryView } from '#renderer/summary/summary-view.tsx';
import { usePlayedTranscript } from '#renderer/transcript/playback/use-played-transcript.ts';
import { useTranscriptTools } from '#renderer/transcript/search/use-transcript-tools.tsx';
import { CopySummaryButton, DeskTools, SearchButton, TranscriptTools } from './desk-header.tsx';
import { DESK_TABS } from './desk-tabs.tsx';
import { DeskText } from './desk-text.tsx';
import { DeskTranscript } from './desk-transcript.tsx';
import { AddableTabLabel, PanelTabBar } from './panel-tab-bar.tsx';

/**
 * The parent decides which tabs there are and which is active; the callbacks only ask it for a
 * change. activeTab is null when no tab is shown, and the desk then offers addableTabs in its
 * place.
 */
export interface DeskProps {
  noteId: string;
  tabs: readonly PanelComponentKey[];
  activeTab: PanelComponentKey | null;
  onTabChange: (tab: PanelComponentKey) => void;
  addableTabs: readonly AddableTab[];
  onAddTab: (tab: PanelComponentKey) => void;
  onRemoveTab: (tab: PanelComponentKey) => void;
}

/** A panel with tabs, each of them one view of the note. */
export const Desk = memo(function Desk(props: DeskProps) {
  const { noteId, tabs, activeTab, addableTabs, onRemoveTab } = props;
  const { t } = useTranslation('transcript');
  const { isRecording } = useTranscription();
  const desk = useRef<HTMLDivElement>(null);
  // Held in state and not in a ref object, because SummaryView needs another render once the
  // element exists. React sets it back to null when the tools of the summary unmount.
  const [summaryMenu, setSummaryMenu] = useState<HTMLElement | null>(null);

  // The recording goes on playing while another tab is looked at.
  const hostsTranscript = tabs.includes('transcript');
  // Depends on the tabs the desk holds and not on the active one, so switching tabs doesn't make
  // the transcript passive.
  const transcript = usePlayedTranscript(noteId, { passive: !hostsTranscript });
  const { scrollArea, search, copyMenu } = useTranscriptTools(noteId, transcript);
  const editorSearch = useEditorSearch(desk);
  // Without an active tab the empty object leaves View undefined and isEditorTab false. Summary
  // has no View but does have isText, so editorSearch serves it as well.
  const { isText: isEditorTab = false, View } = activeTab ? DESK_TABS[activeTab] : {};
  const [openedTab, setOpenedTab] = useState<PanelComponentKey>();
  // Opening chat by a click sets openedTab to 'chat', and this is true once the parent makes it
  // active. A tab that was active from the start gives false, as openedTab is still undefined; so
  // does an empty desk, since null isn't undefined.
  const isJustOpened = activeTab === openedTab;
  // The desk is drawn again with each word that is said; what is written in it isn't.
  const view = useMemo(
    () => View && <View noteId={noteId} isJustOpened={isJustOpened} />,
    [View, noteId, isJustOpened],
  );
  // The tab is noted in the same event in which the parent is asked to show it, so its view can
  // mount with isJustOpened already true.
  const onTabChange = (tab: PanelComponentKey) => {
    setOpenedTab(tab);
    props.onTabChange(tab);
  };
  const onAddTab = (tab: PanelComponentKey) => {
    setOpenedTab(tab);
    props.onAddTab(tab);
  };
  // Taken out of the object so that the effect can depend on the function alone. It has to stay
  // the same between renders: a new one each time would run the effect each time and close a
  // search just opened.
  const { closeSearch: closeEditorSearch } = editorSearch;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a search belongs to the text it was begun in
  useEffect(() => closeEditorSearch(), [activeTab, closeEditorSearch]);
  useSearchShortcut({
    scope: desk,
    toggle() {
      // Tabs with neither kind of search, such as chat, let the shortcut pass without effect.
      if (isEditorTab) editorSearch.toggleSearch();
      else if (activeTab === 'transcript') search.toggleSearch();
    },
    close: isEditorTab ? editorSearch.closeSearch : search.closeSearch,
    isFallback: hostsTranscript,
  });

  // The transcript lays out its own area, while the other tabs share one scrolling box that holds
  // either the empty desk, the summary or the memoized view. Editor tabs other than the summary
  // get a row of tools only while their search is open.
  return (
    <section
      ref={desk}
      data-surface="card"
      className="@container flex size-full flex-col overflow-hidden rounded-lg border bg-card text-card-foreground"
    >
      <PanelTabBar
        // What a running recording is stopped with must stay.
        tabs={tabs.map((key) => ({ key, closable: key !== 'transcript' || !isRecording }))}
        activeTab={activeTab}
        onTabChange={onTabChange}
        onTabClose={onRemoveTab}
        addableTabs={addableTabs}
        onAddTab={onAddTab}
      />
      {activeTab === 'transcript' && (
        <TranscriptTools
          noteId={noteId}
          hasEntries={transcript.sections.length > 0}
          recordingId={transcript.recordingComponentId}
          copyMenu={copyMenu}
          search={search}
        />
      )}
      {(activeTab === 'summary' || (isEditorTab && editorSearch.isSearchOpen)) && (
        <DeskTools
          search={
            editorSearch.isSearchOpen && (
              <DeskSearchBar
                search={editorSearch}
                onClose={editorSearch.leaveSearch}
                placeholder={t('noteSearchPlaceholder')}
              />
            )
          }
        >
          {activeTab === 'summary' && (
            <>
              <SearchButton isOpen={editorSearch.isSearchOpen} onToggle={editorSearch.toggleSearch} />
              <CopySummaryButton noteId={noteId} />
              <div ref={setSummaryMenu} />
            </>
          )}
        </DeskTools>
      )}
      {activeTab === 'transcript' ? (
        <DeskTranscript noteId={noteId} transcript={transcript} search={search} scrollArea={scrollArea} />
      ) : (
        <div
          className="min-h-0 flex-1 overflow-y-auto border-t [scrollbar-gutter:stable] has-[[data-over-text]:not(:empty)]:scroll-pb-24"
          data-note-scroller
        >
          {activeTab === null && <EmptyDesk addableTabs={addableTabs} onAddTab={onAddTab} />}
          {activeTab === 'summary' && (
            <DeskText>
              {(place) => <SummaryView noteId={noteId} controlsPlace={place} menuPlace={summaryMenu} />}
            </DeskText>
          )}
          <Suspense fallback={null}>{view}</Suspense>
        </div>
      )}
    </section>
  );
});

/**
 * onAddTab is the wrapper of the desk, so a tab added here counts as just opened, like one added
 * from the tab bar. With no addable tabs only the hint is left.
 */
function EmptyDesk({ addableTabs, onAddTab }: Pick<DeskProps, 'addableTabs' | 'onAddTab'>) {
  const { t } = useTranslation('transcript');
  return (
    <div className="grid min-h-full place-content-center justify-items-stretch gap-1 p-4 text-sm">
      <p className="mb-2 text-center text-muted-foreground">{t('addTabHint')}</p>
      {addableTabs.map((tab) => (
        <Button
          key={tab.key}
          variant="ghost"
          size="sm"
          className="justify-start"
          onClick={() => onAddTab(tab.key)}
        >
          <Plus aria-hidden />
          <AddableTabLabel tab={tab} />
        </Button>
      ))}
    </div>
  );
}
