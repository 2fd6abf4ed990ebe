import { useQuery } from '@tanstack/react-query';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import { formatRelative } from '#shared/texts/relative-time.ts';
import { useAccountId } from '../shell/account-data.ts';
import { reads } from '../shell/reads.ts';
import { onSummaryChanged } from '../sidebar/change-notices.ts';
import { revisionsRead } from './revisions-read.ts';

/** What the user writes in a note; a transcript or a recording doesn't make it edited. */
const EDITED_TYPES: readonly NoteComponentType[] = ['memo', 'meeting_notes', 'summary'];
const REFRESH_MS = 60_000;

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
  const { t, i18n } = useTranslation('common');
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), REFRESH_MS);
    return () => clearInterval(timer);
  }, []);
  const time = lastUpdated ? Date.parse(`${lastUpdated.replace(' ', 'T').replace(/Z$/, '')}Z`) : Number.NaN;
  if (Number.isNaN(time)) return null;
  const ago = formatRelative(time, {
    justNow: t('automationAgoNow'),
    locale: i18n.language,
    now: Math.max(now, time),
  });
  return (
    <span className="hidden shrink-0 text-muted-foreground text-xs @6xl:inline">
      {t('editedAgo', { time: ago })}
    </span>
  );
}
