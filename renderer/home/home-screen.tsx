import { lazy, Suspense, useCallback } from 'react';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { useAddNote } from '#renderer/sidebar/note-actions/use-add-note.ts';

/** Follows the tree of notes, which is there a frame sooner without it. */
const HomeView = lazy(async () => ({ default: (await import('./home.tsx')).HomeView }));
const PersonalNotesView = lazy(async () => ({
  default: (await import('./personal-notes-view.tsx')).PersonalNotesView,
}));

/** The notes of the account, or one of its folders. */
export function HomeScreen({
  section,
  folderPathIds,
}: {
  section: 'home' | 'personal';
  folderPathIds: string[];
}) {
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
