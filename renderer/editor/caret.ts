import { RangeApi, type SlateEditor } from 'platejs';
import { flushSync } from 'react-dom';
import { IS_FOCUSED, IS_NODE_MAP_DIRTY } from 'slate-dom';
import { isComposing } from '#renderer/kit/composing.ts';

/** The editor's own way waits until the caret is drawn: letters typed meanwhile would be lost. */
export function focusAtOnce(editor: SlateEditor): void {
  const { selection } = editor;
  const isDrawn = !IS_NODE_MAP_DIRTY.get(editor as never);
  const caret = selection && isDrawn ? editor.api.toDOMRange(selection) : undefined;
  editor.api.toDOMNode(editor)?.focus({ preventScroll: true });
  // A field that gets the focus has the caret at its start, until the editor draws its own.
  if (caret)
    window
      .getSelection()
      ?.setBaseAndExtent(caret.startContainer, caret.startOffset, caret.endContainer, caret.endOffset);
}

/** For what has changed the text from a menu or field, and gives the keyboard back to it. */
export function writeOn(editor: SlateEditor): void {
  focusAtOnce(editor);
  editor.tf.focus();
  // While it places its caret, the editor doesn't hear that it has the keyboard, and would place no further one.
  IS_FOCUSED.set(editor as never, true);
  // Behind the editor's own news, but before the next key: until the caret is drawn, letters go to the start of the note.
  queueMicrotask(() => {
    flushSync(() => editor.api.onChange());
    if (document.activeElement === editor.api.toDOMNode(editor)) focusAtOnce(editor);
  });
}

/** What shows a text of its own, and decides itself where the keys go. */
const OTHER_TEXTS = '[data-slate-editor], .orvo-pdf-area';

/**
 * For `onMouseDown` around a note: who starts a recording or folds the transcript while writing goes on writing. The
 * press leaves the focus in the text, if it was there.
 */
export function keepCaretInText(event: MouseEvent): void {
  const isWriting = document.activeElement?.matches('[data-slate-editor], [data-note-title]');
  const button = event.target instanceof Element && event.target.closest('button');
  if (isWriting && button && !button.closest(OTHER_TEXTS)) event.preventDefault();
}

/**
 * The editor hears of a moved caret up to a tenth of a second late. Keys follow each other faster, and would indent
 * another line than the one with the caret, or mark fewer letters than are selected.
 */
export function readCaretBeforeKeys(editor: SlateEditor, editable: HTMLElement): () => void {
  let lastPlace: unknown[] = [];
  const readCaret = (event: KeyboardEvent) => {
    const selection = window.getSelection();
    if (event.target !== editable || isComposing(event) || !selection?.anchorNode) return;
    const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
    const place = [anchorNode, anchorOffset, focusNode, focusOffset];
    const hasMoved = place.some((part, index) => part !== lastPlace[index]);
    lastPlace = place;
    // Otherwise the editor has placed the caret itself, and the page doesn't show that yet.
    if (!hasMoved || IS_NODE_MAP_DIRTY.get(editor as never)) return;
    const range = editor.api.toSlateRange(selection, { exactMatch: false, suppressThrow: true });
    if (range && !(editor.selection && RangeApi.equals(range, editor.selection))) editor.tf.select(range);
  };
  editable.addEventListener('keydown', readCaret, { capture: true });
  return () => editable.removeEventListener('keydown', readCaret, { capture: true });
}
