import { SquarePen } from 'lucide-react';
import { lazy, Suspense, useCallback, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '../sidebar/sidebar-provider.tsx';
import { GameWebView, hasGame } from './game-web-view.tsx';
import { ROOT_HOME } from './navigation/location.ts';
import { useNavigation } from './navigation/navigation-provider.tsx';
import { useCreateNote } from './use-create-note.ts';

/** The editor is most of the program's code: the window shows without it, and it follows at once. */
const loadNoteLayout = () => import('../note-page/note-layout.tsx');
const NoteLayout = lazy(async () => ({ default: (await loadNoteLayout()).NoteLayout }));

const NewRecordingControls = lazy(async () => ({
  default: (await import('../recording/controls/new-recording-controls.tsx')).NewRecordingControls,
}));

/** The screen of the current place. */
export function SectionScreen() {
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
        <NoteLayout noteId={currentLocation.noteId} />
      </Suspense>
    );
  }
  if (currentLocation.section === 'game' && hasGame) return <Game />;
  return <StartScreen />;
}

function Game() {
  const { canGoBack, goBack, navigate } = useNavigation();
  const close = useCallback(
    () => (canGoBack ? goBack() : navigate(ROOT_HOME)),
    [canGoBack, goBack, navigate],
  );
  return <GameWebView onClose={close} />;
}

/** Nothing is open: one step leads into a new note. */
function StartScreen() {
  const { t } = useTranslation('emptyState');
  const { treeData, isLoading, hasFailed } = useSidebar();
  const { createNote } = useCreateNote();
  const create = () =>
    createNote({ title: null }).catch((error) => {
      console.error('Failed to create a note:', error);
      showErrorToast(t('noteCreationError'));
    });
  return (
    <div className="relative grid h-full place-content-center justify-items-center gap-4 p-8 text-center">
      {!isLoading && !hasFailed && treeData.length === 0 && (
        <h1 className="font-semibold text-xl">{t('title')}</h1>
      )}
      <Button onClick={create}>
        <SquarePen aria-hidden />
        {t('createNote')}
      </Button>
      <Suspense fallback={null}>
        <NewRecordingControls />
      </Suspense>
    </div>
  );
}
