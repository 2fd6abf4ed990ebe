import { useQuery } from '@tanstack/react-query';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import { useAccountId } from '../shell/account-data.ts';
import { reads } from '../shell/reads.ts';
import { useRelativeTime } from '../shell/use-relative-time.ts';
import { onSummaryChanged } from '../sidebar/change-notices.ts';
import { revisionsRead } from './revisions-read.ts';

/** What the user writes in a note; a transcript or a recording doesn't make it edited. */
const EDITED_TYPES: readonly NoteComponentType[] = ['memo', 'meeting_notes', 'summary'];

/** The note's last edit as the store writes times ("2026-03-04 05:06:07", UTC). */
export function useNoteLastUpdated(noteId: string | null): string | undefined {
  const accountId = useAccountId();
  const { data } = useQuery({ ...revisionsRead(accountId, noteId ?? ''), enabled: noteId !== null });
  useEffect(
    () =>
      onSummaryChanged((changedId) => {
        if (changedId === noteId) void reads.invalidateQueries(revisionsRead(accountId, changedId));
      }),
    [accountId, noteId],
  );
  const edits = data?.filter((revision) => EDITED_TYPES.includes(revision.component_type)) ?? [];
  return edits
    .map((revision) => revision.updated_at)
    .sort()
    .at(-1);
}

export function EditedAgoLabel({ lastUpdated }: { lastUpdated: string | undefined }) {
  const { t } = useTranslation('common');
  const time = useRelativeTime(lastUpdated);
  if (time === null) return null;
  return (
    <span className="hidden shrink-0 text-muted-foreground text-xs @6xl:inline">
      {t('editedAgo', { time })}
    </span>
  );
}
