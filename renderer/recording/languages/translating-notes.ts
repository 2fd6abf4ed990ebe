/*
 * Tells components whether a note's saved transcript is being translated, through a set that all
 * of them share.
 */
import { useSyncExternalStore } from 'react';

/** The notes whose saved transcript is being translated. */
const translatingNotes = new Set<string>();
const listeners = new Set<() => void>();

export function setTranslating(noteId: string, on: boolean): void {
  if (on) translatingNotes.add(noteId);
  else translatingNotes.delete(noteId);
  for (const listener of listeners) listener();
}

function subscribeToTranslating(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export function useTranscriptTranslating(noteId: string | null): boolean {
  // The snapshot is a boolean, so a change to another note doesn't render this component again.
  return useSyncExternalStore(subscribeToTranslating, () => noteId !== null && translatingNotes.has(noteId));
}
