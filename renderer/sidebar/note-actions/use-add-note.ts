import { useCallback, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { type NewNote, useCreateNote } from '#renderer/notes/use-create-note.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';

/**
 * Makes an untitled note in the shown account, opens it and answers it. A second press while that runs makes no second
 * note, and a failure is told to the user: then there is no answer.
 */
export function useAddNote(): (
  place?: Pick<NewNote, 'folderId' | 'spaceId'>,
) => Promise<LectureNote | undefined> {
  const { t } = useTranslation('layout');
  const { accountId } = useSidebar();
  const { createNote } = useCreateNote(accountId);
  const isCreating = useRef(false);
  return useCallback(
    async (place) => {
      if (isCreating.current) return undefined;
      isCreating.current = true;
      try {
        return await createNote({ title: null, ...place });
      } catch (error) {
        console.error('Failed to create a note:', error);
        showErrorToast(t('privateNotes.createFailed'));
        return undefined;
      } finally {
        isCreating.current = false;
      }
    },
    [createNote, t],
  );
}
