import { NodeApi, type Point, TextApi, type TRange } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { focusAtOnce } from './caret.ts';
import { writeTyped } from './write-typed.ts';

/** Another layout of the same page is there by then. Later it would surprise. */
const GO_ON_WITHIN_MS = 3000;

interface LeftCaret {
  editorId: string;
  selection: TRange;
  at: number;
  /** Since then, on the way to the text. */
  typed: string;
}

let left: LeftCaret | undefined;

const isWaiting = () => left !== undefined && performance.now() - left.at < GO_ON_WITHIN_MS;

/** The screen itself only holds the focus for whoever has lost it. */
const isNowhere = (focused: unknown) =>
  focused === document.body || (focused instanceof Element && focused.matches('main'));

if (typeof window !== 'undefined') {
  // Whoever goes elsewhere meanwhile stays there.
  window.addEventListener(
    'focusin',
    ({ target }) => {
      if (!isNowhere(target)) left = undefined;
    },
    true,
  );
  window.addEventListener(
    'keydown',
    (event) => {
      if (!left || !isWaiting() || !isNowhere(document.activeElement)) return;
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      const letter = event.key === 'Enter' ? '\n' : event.key;
      if (letter.length !== 1) return;
      left.typed += letter;
      // Slides take single letters for tools.
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

/** The text leaves the screen while somebody writes in it. */
export function leaveCaret(editorId: string, editor: PlateEditor, element: HTMLElement | null): void {
  const { selection } = editor;
  if (selection && element && element === document.activeElement) {
    left = { editorId, selection, at: performance.now(), typed: '' };
  }
}

/** The page may only have got another layout, as with its first slides: whoever was writing goes on in the same place. */
export function goOnWriting(editorId: string, editor: PlateEditor): void {
  if (left?.editorId !== editorId) return;
  const { selection, typed } = left;
  const isTooLate = !isWaiting();
  left = undefined;
  if (isTooLate) return;
  const isThere = ({ path, offset }: Point) => {
    const node = NodeApi.get(editor, path);
    return TextApi.isText(node) && offset <= node.text.length;
  };
  const isSame = isThere(selection.anchor) && isThere(selection.focus);
  editor.tf.select(isSame ? selection : editor.api.end([]));
  writeTyped(editor, typed);
  focusAtOnce(editor);
}
