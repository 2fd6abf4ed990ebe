/*
 * Subscribes to three events of the bridge and answers each through the hooks for notes and the
 * sidebar. The subscriptions are made once, on mount, while their handlers are effect events: so a
 * handler always works with the values of the latest render, and nothing has to be subscribed anew
 * when those change.
 */
import { useEffect, useEffectEvent } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';
import { useCreateNote } from '#renderer/notes/use-create-note.ts';
import { useOpenCalendarEventNote } from '#renderer/notes/use-open-calendar-event-note.ts';

/** Does in the window what was chosen in the tray's menu or in a notification. Draws nothing. */
export function MenuBarMenuBridge(): null {
  const { t } = useTranslation('layout');
  const { createNote } = useCreateNote();
  const openEvent = useEffectEvent(useOpenCalendarEventNote());
  const { refreshTreeData } = useSidebar();
  const { selectNote } = useNote();
  /** Of the recording chip, or of a notification. */
  const openNote = useEffectEvent((noteId: string, accountId?: AccountId) => {
    selectNote(noteId, accountId);
    void refreshTreeData(noteId);
  });
  const newNote = useEffectEvent(async () => {
    // The subscription drops this promise, so a failure must be caught here to reach the user.
    try {
      await createNote({ title: null });
    } catch (error) {
      console.error('Failed to create a note from the menu bar:', error);
      showErrorToast(t('privateNotes.createFailed'));
    }
  });

  useEffect(() => {
    const stops = [
      api.app.onNewNote(() => newNote()),
      api.app.onOpenCalendarEvent((event) => openEvent(event)),
      api.recordingChip.onOpenNote(({ noteId, accountId }) => openNote(noteId, accountId)),
    ];
    // Each subscription returns its own stop function; without these calls a remount would answer
    // every event twice.
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  return null;
}
