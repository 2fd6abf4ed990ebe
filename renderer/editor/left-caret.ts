import { NodeApi, type Point, TextApi, type TRange } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { focusAtOnce } from './caret.ts';
import { writeTyped } from './write-typed.ts';

/** Another layout of the same page is there by then. Later it would surprise. */
const GO_ON_WITHIN_MS = 3000;

interface TextOnPage {
  /** Where it stands: another text may follow it there. */
  place: string;
  editorId: string;
}

interface LeftCaret extends TextOnPage {
  selection: TRange;
  at: number;
  /** Since then, on the way to the text. */
  typed: string;
}

let left: LeftCaret | undefined;
/** The last thing that was done came from the keyboard. A click on a PDF leaves the focus in the text beside it. */
let isTyping = false;

const isWaiting = () => left !== undefined && performance.now() - left.at < GO_ON_WITHIN_MS;

/** The screen itself only holds the focus for whoever has lost it. */
const isNowhere = (focused: unknown) =>
  focused === document.body || (focused instanceof Element && focused.matches('main'));

if (typeof window !== 'undefined') {
  window.addEventListener('keydown', () => (isTyping = true), true);
  window.addEventListener('compositionupdate', () => (isTyping = true), true);
  window.addEventListener('pointerdown', () => (isTyping = false), true);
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
export function leaveCaret(text: TextOnPage, editor: PlateEditor, element: HTMLElement | null): void {
  const { selection } = editor;
  if (selection && element && element === document.activeElement) {
    left = { ...text, selection, at: performance.now(), typed: '' };
  }
}

/**
 * The page may only have got another layout, as with its first slides: whoever was writing goes on in the same place, or at
 * the end of the text that has come instead.
 */
export function goOnWriting({ place, editorId }: TextOnPage, editor: PlateEditor): void {
  if (left?.place !== place) return;
  if (left.editorId !== editorId && !isTyping) {
    left = undefined;
    return;
  }
  const { selection, typed, editorId: leftId } = left;
  const isTooLate = !isWaiting();
  left = undefined;
  if (isTooLate) return;
  const isThere = ({ path, offset }: Point) => {
    const node = NodeApi.get(editor, path);
    return TextApi.isText(node) && offset <= node.text.length;
  };
  const isSame = leftId === editorId && isThere(selection.anchor) && isThere(selection.focus);
  editor.tf.select(isSame ? selection : editor.api.end([]));
  writeTyped(editor, typed);
  focusAtOnce(editor);
}
