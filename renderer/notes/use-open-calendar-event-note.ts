/*
 * Gives a callback that finds or makes a meeting's note, then reloads the tree and selects the
 * note. A failure at any of these steps ends in a toast, so the promise still resolves and callers
 * can't tell from it whether the note opened.
 */
import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { CalendarEventNote } from '#bridge/contract/lecture-notes.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useNote } from './note-provider.tsx';
import { useSidebar } from './sidebar-provider.tsx';

/** Opens the note of a meeting, which is made when there is none yet. */
export function useOpenCalendarEventNote(): (event: CalendarEventNote) => Promise<void> {
  const { t } = useTranslation('layout');
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  return useCallback(
    async (event) => {
      try {
        const title = event.title || t('calendar.untitledEvent');
        const { note } = await api.lectureNotes.findOrCreateForCalendarEvent({ ...event, title });
        // The note may have been made just now, so the tree is reloaded before the note is
        // selected.
        await refreshTreeData();
        if (note.id) selectNote(note.id);
      } catch (error) {
        console.error('Failed to open note for calendar event:', error);
        showErrorToast(t('calendar.openNoteError'));
      }
    },
    [t, refreshTreeData, selectNote],
  );
}
