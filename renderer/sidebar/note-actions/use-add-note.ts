import { useCallback, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { lastPressWasRepeated } from '#renderer/kit/last-input.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { type NewNote, useCreateNote } from '#renderer/notes/use-create-note.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';

/** From the first note to the second press, which may come late on a busy computer. */
const DOUBLE_CLICK_MS = 1000;

/**
 * Makes an untitled note in the shown account, opens it and answers it. A second press while that runs makes no second
 * note, nor does a double click, and a failure is told to the user: then there is no answer.
 */
export function useAddNote(): (
  place?: Pick<NewNote, 'folderId' | 'spaceId'>,
) => Promise<LectureNote | undefined> {
  const { t } = useTranslation('layout');
  const { accountId } = useSidebar();
  const { createNote } = useCreateNote(accountId);
  const isCreating = useRef(false);
  const createdAt = useRef(-Infinity);
  return useCallback(
    async (place) => {
      const isDoubleClick = lastPressWasRepeated() && performance.now() - createdAt.current < DOUBLE_CLICK_MS;
      if (isCreating.current || isDoubleClick) return undefined;
      isCreating.current = true;
      try {
        const note = await createNote({ title: null, ...place });
        createdAt.current = performance.now();
        return note;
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
