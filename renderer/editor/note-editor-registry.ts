import type { PlateEditor } from 'platejs/react';

/** The editors that are on screen, so that search and replace can find the one in front of the user. */
export interface RegisteredNoteEditor {
  editor: PlateEditor;
  readOnly: boolean;
}

/** Carried by the scroller of each editing area, with the editor's id. */
export const EDITOR_CONTAINER_ATTRIBUTE = 'data-editor-container';

/** What scrolls an editor: the page of a note, or the editor's own container. */
export function scrollerAround(element: Element): HTMLElement | null {
  return (
    element.closest<HTMLElement>('[data-note-scroller]') ?? element.closest(`[${EDITOR_CONTAINER_ATTRIBUTE}]`)
  );
}

const editors = new Map<string, RegisteredNoteEditor>();
const listeners = new Set<() => void>();

export function registerNoteEditor(editorId: string, entry: RegisteredNoteEditor): () => void {
  editors.set(editorId, entry);
  notifyNoteEditorsChanged();
  return () => {
    // The same id may have been taken over by a newer editor in the meantime.
    if (editors.get(editorId) !== entry) return;
    editors.delete(editorId);
    notifyNoteEditorsChanged();
  };
}

/** Called after every edit too: what searches an editor looks again. */
export function notifyNoteEditorsChanged(): void {
  for (const listener of [...listeners]) listener();
}

export function subscribeNoteEditors(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** The editor shown inside the element; the first one when there are several. */
export function findNoteEditorIn(element: Element): RegisteredNoteEditor | undefined {
  for (const container of element.querySelectorAll(`[${EDITOR_CONTAINER_ATTRIBUTE}]`)) {
    // Of a tab that isn't shown.
    if (container.closest('[hidden]')) continue;
    const entry = editors.get(container.getAttribute(EDITOR_CONTAINER_ATTRIBUTE) ?? '');
    if (entry) return entry;
  }
  return undefined;
}
