import { useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { NoteComponentType } from '#shared/notes/note-component.ts';
import { formatRelative } from '#shared/texts/relative-time.ts';
import { useAccountDataApi } from '../shell/account-data.ts';
import { useStoreChangeRefetch } from '../shell/use-store-change-refetch.ts';
import { onSummaryChanged } from '../sidebar/change-notices.ts';

/** What the user writes in a note; a transcript or a recording doesn't make it edited. */
const EDITED_TYPES: readonly NoteComponentType[] = ['memo', 'meeting_notes', 'summary'];
const WATCHED_TABLES = ['note_components'];
const REFRESH_MS = 60_000;

/** The note's last edit as the store writes times ("2026-03-04 05:06:07", UTC). */
export function useNoteLastUpdated(noteId: string | null): string | undefined {
  const { noteComponents } = useAccountDataApi();
  const [updated, setUpdated] = useState<{ noteId: string; time: string }>();
  const shownNote = useRef(noteId);
  shownNote.current = noteId;

  const refresh = async () => {
    if (!noteId) return;
    try {
      const lists = await Promise.all(EDITED_TYPES.map((type) => noteComponents.getByType(noteId, type)));
      const times = lists.flat().map((component) => component.updated_at);
      const latest = times.sort().at(-1);
      if (shownNote.current === noteId && latest) setUpdated({ noteId, time: latest });
    } catch (error) {
      console.error('Failed to load note update time:', error);
    }
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the first look at each note
  useEffect(() => void refresh(), [noteId]);
  useStoreChangeRefetch(WATCHED_TABLES, refresh);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the listener asks for the note of its own time
  useEffect(() => onSummaryChanged((changedId) => void (changedId === noteId && refresh())), [noteId]);
  return updated?.noteId === noteId ? updated?.time : undefined;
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
