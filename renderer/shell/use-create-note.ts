import { useCallback } from 'react';
import { useSidebar } from '#renderer/sidebar/sidebar-provider.tsx';
import { CREATED_LECTURE_NOTE_TYPE, type LectureNote } from '#shared/notes/lecture-note.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { getAccountDataApi, useAccountId } from './account-data.ts';
import type { AccountId } from './navigation/location.ts';
import { expectTitleOf } from './new-note.ts';
import { useNote } from './note-provider.tsx';

export interface NewNote {
  title: string | null;
  /** Today when absent. */
  lectureDate?: Date;
  folderId?: string | null;
  spaceId?: string | null;
  accountId?: AccountId;
}

/** Makes a note in an account, shows it in the tree and opens it. A failure reaches the caller. */
export function useCreateNote(hookAccountId?: AccountId): {
  createNote: (note: NewNote) => Promise<LectureNote>;
} {
  const screenAccountId = useAccountId();
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  const defaultAccountId = hookAccountId === undefined ? screenAccountId : hookAccountId;

  const createNote = useCallback(
    async ({ title, lectureDate, folderId, spaceId, accountId = defaultAccountId }: NewNote) => {
      const note = await getAccountDataApi(accountId).lectureNotes.create({
        title,
        lecture_date: getLocalDateString(lectureDate),
        folder_id: folderId ?? null,
        // Left out, the core takes the team space of the folder.
        ...(folderId && !spaceId ? {} : { channel_id: spaceId ?? null }),
        status: 'draft',
        type: CREATED_LECTURE_NOTE_TYPE,
      });
      const refreshed = refreshTreeData();
      // Which team space a note is in is known by the tree. Others can be written in before it is read.
      if (note.channel_id) await refreshed;
      if (note.id) {
        expectTitleOf(note.id);
        selectNote(note.id, accountId);
      }
      await refreshed;
      return note;
    },
    [defaultAccountId, refreshTreeData, selectNote],
  );
  return { createNote };
}
