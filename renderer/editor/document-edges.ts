import type { SlateEditor } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import type { KeyboardEvent } from 'react';
import { isMac } from '#renderer/kit/keyboard-shortcut.tsx';

/**
 * The keys that lead to the start and the end of a note. The browser finds no place in parts that it has not laid
 * out, and would stop at the first of them.
 */
export function moveToDocumentEdge(editor: SlateEditor, event: KeyboardEvent): boolean {
  const edge = documentEdge(event);
  const focus = edge && editor.api[edge]([]);
  if (!focus) return false;
  event.preventDefault();
  const anchor = (event.shiftKey && editor.selection?.anchor) || focus;
  editor.tf.select({ anchor, focus });
  return true;
}

function documentEdge({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): 'start' | 'end' | undefined {
  if (altKey) return undefined;
  if (isMac()) {
    if (!metaKey) return undefined;
    return key === 'ArrowUp' ? 'start' : key === 'ArrowDown' ? 'end' : undefined;
  }
  if (!ctrlKey) return undefined;
  return key === 'Home' ? 'start' : key === 'End' ? 'end' : undefined;
}

/** The browser selects nothing but a picture where a note begins with one. In code the first press selects the code. */
export const selectWholeNote: OverrideEditor = ({ editor, tf: { selectAll } }) => ({
  transforms: {
    selectAll() {
      if (!selectAll()) editor.tf.select([]);
      return true;
    },
  },
});
