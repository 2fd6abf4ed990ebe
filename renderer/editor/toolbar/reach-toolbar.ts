import type { SlateEditor } from 'platejs';
import type { KeyboardEvent } from 'react';
import { focusAtOnce } from '../caret.ts';

/** Tab indents in a note, so the toolbar over the text is reached with the key that other editors use too. */
export function isToolbarKey(event: KeyboardEvent): boolean {
  return event.altKey && event.key === 'F10';
}

const EDITOR_TOOLBAR = 'data-editor-toolbar';

/**
 * Whichever toolbar shows: that of the selected text or that of the table. Without one, the timestamp next to the
 * caret: the caret itself passes it like a letter.
 */
export function focusToolbar(editor: SlateEditor): void {
  const control = document.querySelector<HTMLElement>(`[${EDITOR_TOOLBAR}] button`) ?? findTimestamp(editor);
  control?.focus();
}

const TIMESTAMP = '[data-timestamp]';

function findTimestamp(editor: SlateEditor): HTMLElement | undefined {
  const block = editor.api.block()?.[0];
  const caret = editor.selection && editor.api.toDOMRange(editor.selection);
  const timestamps = [
    ...((block && editor.api.toDOMNode(block)?.querySelectorAll<HTMLElement>(TIMESTAMP)) ?? []),
  ];
  return timestamps.findLast((chip) => caret && caret.comparePoint(chip, 0) < 0) ?? timestamps[0];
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

export function leaveTimestampByKey(editor: SlateEditor, { key, target }: KeyboardEvent): void {
  if (key === 'Escape' && (target as Element).matches(TIMESTAMP)) focusAtOnce(editor);
}
