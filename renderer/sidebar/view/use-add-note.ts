import { useCallback, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '../../kit/toast.tsx';
import { type NewNote, useCreateNote } from '../../shell/use-create-note.ts';
import { useSidebar } from '../sidebar-provider.tsx';

/** Makes an untitled note in the shown account and opens it. A second press while that runs makes no second note. */
export function useAddNote(): (place?: Pick<NewNote, 'folderId' | 'spaceId'>) => Promise<void> {
  const { t } = useTranslation('layout');
  const { accountId } = useSidebar();
  const { createNote } = useCreateNote(accountId);
  const isCreating = useRef(false);
  return useCallback(
    async (place) => {
      if (isCreating.current) return;
      isCreating.current = true;
      try {
        await createNote({ title: null, ...place });
      } catch (error) {
        console.error('Failed to create a note:', error);
        showErrorToast(t('privateNotes.createFailed'));
      } finally {
        isCreating.current = false;
      }
    },
    [createNote, t],
  );
}
