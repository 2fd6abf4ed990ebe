import { useEffect, useEffectEvent } from 'react';
import { api } from '#bridge/client/window.ts';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { useSidebar } from '#renderer/notes/sidebar-provider.tsx';

/** Tells plugins which note is on screen, and shows the notes that they name. Draws nothing. */
export function PluginBridge(): null {
  const { selectedNoteId, selectNote } = useNote();
  const { refreshTreeData } = useSidebar();
  useEffect(() => {
    api.pluginNotes
      .setActive(selectedNoteId)
      .catch((error) => console.warn('Plugins were not told of the note:', error));
  }, [selectedNoteId]);
  const show = useEffectEvent((noteId: string) => {
    void refreshTreeData(noteId);
    selectNote(noteId);
  });
  useEffect(() => api.pluginNotes.onSelected(({ noteId }) => show(noteId)), []);
  return null;
}
