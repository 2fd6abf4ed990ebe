/*
 * Finds when a note's written parts were last edited and shows it as a relative time. The hook
 * gives the timestamp and the label formats it, so a caller passes one to the other.
 */
import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { lastEditOf, revisionsRead } from '#renderer/documents/revisions-read.ts';
import { useRelativeTime } from '#renderer/foundation/language/use-relative-time.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import type { NoteComponentType } from '#shared/notes/note-component.ts';

/** What the user writes in a note; a transcript or a recording doesn't make it edited. */
const EDITED_TYPES: readonly NoteComponentType[] = ['memo', 'meeting_notes', 'summary'];

export function useNoteLastUpdated(noteId: string | null): string | undefined {
  const accountId = useAccountId();
  // A hook can't be called conditionally, so a null note still builds a query with an empty id,
  // and enabled keeps it from running.
  const { data } = useQuery({ ...revisionsRead(accountId, noteId ?? ''), enabled: noteId !== null });
  return lastEditOf(EDITED_TYPES, data);
}

export function EditedAgoLabel({ lastUpdated }: { lastUpdated: string | undefined }) {
  const { t } = useTranslation('common');
  const time = useRelativeTime(lastUpdated);
  // Without a relative time there is no label at all.
  if (time === null) return null;
  return (
    <span className="hidden shrink-0 text-muted-foreground text-xs @6xl:inline">
      {t('editedAgo', { time })}
    </span>
  );
}
