import { useQuery } from '@tanstack/react-query';
import { lazy, Suspense, useLayoutEffect, useMemo, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { availableFeatures } from '#renderer/foundation/settings/available-features.ts';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { sidebarRead } from '#renderer/notes/sidebar-read.ts';
import { type NoteNode, type SidebarTreeNode, walkTree } from '#renderer/notes/tree-model.ts';
import { FolderPageContainer } from './folder-page.tsx';
import { HomeNoteList } from './home-note-list.tsx';
import { HomeQuickActions } from './home-quick-actions.tsx';
import { Page } from './page.tsx';
import { useFolderPath } from './use-folder-path.ts';

const NewRecordingControls = lazy(async () => ({
  default: (await import('#renderer/recording/controls/new-recording-controls.tsx')).NewRecordingControls,
}));

const HomeCalendarSection = lazy(async () => ({
  default: (await import('./home-calendar-section.tsx')).HomeCalendarSection,
}));

const HomeMarketplaceSection = lazy(async () => ({
  default: (await import('./home-marketplace-section.tsx')).HomeMarketplaceSection,
}));

/** The least that the end of the page can be scrolled above the window's lower edge. */
const HOME_BOTTOM_SAFE_AREA_MIN_PX = 160;
/** Between the page's end and the recording controls. */
const HOME_BOTTOM_SAFE_AREA_GAP_PX = 40;

export interface HomeProps {
  onCreateNote: () => void;
  onLectureNoteCreated?: (noteId: string) => void;
  /** The open folder, from the top level down; absent, the screen keeps it itself. */
  folderPathIds?: readonly string[];
  onFolderPathIdsChange?: (folderPathIds: string[]) => void;
}

export function HomeView(props: HomeProps) {
  return (
    <div className="h-full">
      <Home {...props} />
    </div>
  );
}

const AT_THE_TOP: readonly string[] = [];

/** Where the day begins: new notes and recordings, what comes next, and the notes that there are. */
function Home({ onCreateNote, onLectureNoteCreated, folderPathIds, onFolderPathIdsChange }: HomeProps) {
  const [ownPath, setOwnPath] = useState(AT_THE_TOP);
  const onNavigate = onFolderPathIdsChange ?? setOwnPath;
  const place = useFolderPath(folderPathIds ?? ownPath, onNavigate);
  if (!place.folder) return <HomeColumn {...place} onCreateNote={onCreateNote} />;
  return (
    <FolderPageContainer
      {...place}
      // What is being named in one folder isn't in the next.
      key={place.folder.id}
      folder={place.folder}
      onNavigate={onNavigate}
      onLectureNoteCreated={onLectureNoteCreated}
    />
  );
}

/** Every note of a forest, those in folders where their folder stands. */
function collectAllNotes(nodes: readonly SidebarTreeNode[]): NoteNode[] {
  return [...walkTree(nodes)].filter((node) => node.type === 'note');
}

function HomeColumn({
  folders,
  notes,
  onOpenFolder,
  onCreateNote,
}: Pick<ReturnType<typeof useFolderPath>, 'folders' | 'notes' | 'onOpenFolder'> &
  Pick<HomeProps, 'onCreateNote'>) {
  const { treeData, flattenFolderNotes } = useSidebar();
  const listed = useMemo(
    () => (flattenFolderNotes ? collectAllNotes(treeData) : notes),
    [flattenFolderNotes, treeData, notes],
  );
  const [controls, setControls] = useState<HTMLElement | null>(null);
  const controlsHeight = useHeight(controls);
  return (
    <div className="relative h-full">
      <Page
        bottomSpace={Math.max(HOME_BOTTOM_SAFE_AREA_MIN_PX, controlsHeight + HOME_BOTTOM_SAFE_AREA_GAP_PX)}
      >
        <Welcome />
        <HomeQuickActions onCreateNote={onCreateNote} />
        {/* They lie over the page's end, but the keyboard comes to them before the notes, of which there may be hundreds. */}
        <div
          ref={setControls} // Rows fade out under them.
          className="pointer-events-none absolute inset-x-0 bottom-0 z-10 bg-linear-to-t from-35% from-background to-transparent"
        >
          <Suspense>
            <NewRecordingControls />
          </Suspense>
        </div>
        {availableFeatures.calendar && (
          <Suspense>
            <HomeCalendarSection />
          </Suspense>
        )}
        {(availableFeatures.study || availableFeatures.pluginMarketplace) && (
          <Suspense>
            <HomeMarketplaceSection />
          </Suspense>
        )}
        <HomeNoteList
          folders={folders}
          notes={listed}
          onOpenFolder={onOpenFolder}
          folderLayout="grid"
          enableDnd
          showHeader
          pinFolderChip
        />
      </Page>
    </div>
  );
}

/** For those who have no notes yet. */
function Welcome() {
  const { t } = useTranslation('emptyState');
  const { accountId, treeData, isLoading, hasFailed } = useSidebar();
  const isEmpty = !isLoading && !hasFailed && treeData.length === 0;
  // Who has just signed in has their notes on the device still, and would think them lost.
  const isOfDevice = accountId === null;
  const { data: ofDevice } = useQuery({ ...sidebarRead(null), enabled: isEmpty && !isOfDevice });
  if (!isEmpty || !(isOfDevice || ofDevice?.notes.length === 0)) return null;
  return (
    <header className="grid gap-1 px-1 pt-8">
      <h1 className="font-semibold text-2xl">{t('title')}</h1>
      <p className="text-muted-foreground">{t('description')}</p>
    </header>
  );
}

/** In whole pixels, followed while it changes. */
function useHeight(element: HTMLElement | null): number {
  const [height, setHeight] = useState(0);
  useLayoutEffect(() => {
    if (!element) return;
    const measure = () => setHeight(Math.ceil(element.getBoundingClientRect().height));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [element]);
  return height;
}
