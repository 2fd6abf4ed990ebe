import type { SlateEditor } from 'platejs';
import type { KeyboardEvent } from 'react';

/** Tab indents in a note, so the toolbar over the text is reached with the key that other editors use too. */
export function isToolbarKey(event: KeyboardEvent): boolean {
  return event.altKey && event.key === 'F10';
}

const EDITOR_TOOLBAR = 'data-editor-toolbar';

/** Whichever toolbar shows: that of the selected text or that of the table. */
export function focusToolbar(): void {
  document.querySelector<HTMLElement>(`[${EDITOR_TOOLBAR}] button`)?.focus();
}

/** For the toolbar itself; Escape leads back into the text. */
export function toolbarKeys(editor: SlateEditor) {
  return {
    [EDITOR_TOOLBAR]: '',
    onKeyDown: (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      event.stopPropagation();
      editor.tf.focus();
    },
  };
}
