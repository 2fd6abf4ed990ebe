import { NodeApi, type Point, TextApi, type TRange } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { focusAtOnce } from './caret.ts';

/** Afterwards it would surprise. */
const GO_ON_WITHIN_MS = 5000;

let left: { editorId: string; selection: TRange; at: number } | undefined;

// Whoever goes elsewhere meanwhile stays there. The screen itself only holds the focus for whoever has lost it.
if (typeof window !== 'undefined') {
  window.addEventListener(
    'focusin',
    ({ target }) => {
      if (target instanceof Element && !target.matches('main')) left = undefined;
    },
    true,
  );
}

/** The text leaves the screen while somebody writes in it. */
export function leaveCaret(editorId: string, editor: PlateEditor, element: HTMLElement | null): void {
  const { selection } = editor;
  if (selection && element && element === document.activeElement) {
    left = { editorId, selection, at: performance.now() };
  }
}

/** The page may only have got another layout, as with its first slides: whoever was writing goes on in the same place. */
export function goOnWriting(editorId: string, editor: PlateEditor): void {
  const caret = left;
  if (caret?.editorId !== editorId) return;
  left = undefined;
  if (performance.now() - caret.at > GO_ON_WITHIN_MS) return;
  const isThere = ({ path, offset }: Point) => {
    const node = NodeApi.get(editor, path);
    return TextApi.isText(node) && offset <= node.text.length;
  };
  const { anchor, focus } = caret.selection;
  editor.tf.select(isThere(anchor) && isThere(focus) ? caret.selection : editor.api.end([]));
  focusAtOnce(editor);
}
