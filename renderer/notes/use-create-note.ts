import { useCallback } from 'react';
import { flushSync } from 'react-dom';
import { useTranslation } from 'react-i18next';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { CREATED_LECTURE_NOTE_TYPE, type LectureNote } from '#shared/notes/lecture-note.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { catchFirstWords, expectTitleOf } from './new-note.ts';
import { useNote } from './note-provider.tsx';
import { useSidebar } from './sidebar-provider.tsx';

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
  const { t } = useTranslation('modal');
  const screenAccountId = useAccountId();
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  const defaultAccountId = hookAccountId === undefined ? screenAccountId : hookAccountId;

  const createNote = useCallback(
    async ({ title, lectureDate, folderId, spaceId, accountId = defaultAccountId }: NewNote) => {
      const words = catchFirstWords(title ?? '', t('titleDefault'));
      const creation = getAccountDataApi(accountId).lectureNotes.create({
        title,
        lecture_date: getLocalDateString(lectureDate),
        folder_id: folderId ?? null,
        // Left out, the core takes the team space of the folder.
        ...(folderId && !spaceId ? {} : { channel_id: spaceId ?? null }),
        status: 'draft',
        type: CREATED_LECTURE_NOTE_TYPE,
      });
      creation.catch(words.drop);
      const note = await creation;
      const open = () => {
        expectTitleOf({ id: note.id, accountId, words });
        selectNote(note.id, accountId);
      };
      // Which team space a note is in is known by the tree. Any other opens first, and at once, so that its text is
      // asked for before thousands of rows are.
      if (!note.channel_id) flushSync(open);
      await refreshTreeData();
      if (note.channel_id) open();
      return note;
    },
    [defaultAccountId, refreshTreeData, selectNote, t],
  );
  return { createNote };
}
