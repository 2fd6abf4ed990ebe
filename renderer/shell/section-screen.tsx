import { lazy, Suspense, useCallback, useEffect } from 'react';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { GameWebView, hasGame } from '#renderer/home/game-web-view.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useAddNote } from '#renderer/sidebar/note-actions/use-add-note.ts';

/** The editor is most of the program's code: the window shows without it, and it follows at once. */
const loadNoteLayout = () => import('#renderer/note-page/note-layout.tsx');
const NoteLayout = lazy(async () => ({ default: (await loadNoteLayout()).NoteLayout }));

/** Follows the tree of notes, which is there a frame sooner without it. */
const HomeView = lazy(async () => ({ default: (await import('#renderer/home/home.tsx')).HomeView }));
const PersonalNotesView = lazy(async () => ({
  default: (await import('#renderer/home/personal-notes-view.tsx')).PersonalNotesView,
}));

/** The screen of the current place. */
export function SectionScreen({ sidebarCollapsed }: { sidebarCollapsed: boolean }) {
  const { currentLocation } = useNavigation();
  const { isLoading } = useSidebar();
  useEffect(() => {
    // First the notes: both at once would only delay them.
    if (isLoading) return;
    const waiting = requestIdleCallback(() => void loadNoteLayout());
    return () => cancelIdleCallback(waiting);
  }, [isLoading]);
  if (currentLocation.section === 'note') {
    return (
      <Suspense fallback={null}>
        <NoteLayout noteId={currentLocation.noteId} sidebarCollapsed={sidebarCollapsed} />
      </Suspense>
    );
  }
  if (currentLocation.section === 'game' && hasGame) return <Game />;
  const isPersonal = currentLocation.section === 'personal';
  const folderPathIds =
    isPersonal || currentLocation.section === 'home'
      ? currentLocation.folderPathIds
      : ROOT_HOME.folderPathIds;
  return <HomeScreen section={isPersonal ? 'personal' : 'home'} folderPathIds={folderPathIds} />;
}

function Game() {
  const { canGoBack, goBack, navigate } = useNavigation();
  const close = useCallback(
    () => (canGoBack ? goBack() : navigate(ROOT_HOME)),
    [canGoBack, goBack, navigate],
  );
  return <GameWebView onClose={close} />;
}

/** The notes of the account, or one of its folders. */
function HomeScreen({ section, folderPathIds }: { section: 'home' | 'personal'; folderPathIds: string[] }) {
  const { navigate } = useNavigation();
  const addNote = useAddNote();
  const onNavigate = useCallback(
    (path: string[]) => navigate({ section, folderPathIds: path }),
    [navigate, section],
  );
  return (
    <Suspense fallback={null}>
      {section === 'personal' ? (
        <PersonalNotesView folderPathIds={folderPathIds} onNavigate={onNavigate} />
      ) : (
        <HomeView
          onCreateNote={() => void addNote()}
          folderPathIds={folderPathIds}
          onFolderPathIdsChange={onNavigate}
        />
      )}
    </Suspense>
  );
}
