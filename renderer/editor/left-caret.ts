import { NodeApi, type Point, TextApi, type TRange } from 'platejs';
import type { PlateEditor } from 'platejs/react';
import { focusAtOnce } from './caret.ts';
import { writeTyped } from './write-typed.ts';

/** An input method takes a moment to hear that its text has gone: until then it writes the same syllable into the next one. */
const COMPOSING_PAUSE_MS = 400;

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

/** When a syllable that is still open was last changed. */
let composedAt: number | undefined;

const isWaiting = () => left !== undefined && performance.now() - left.at < GO_ON_WITHIN_MS;

/** The screen itself only holds the focus for whoever has lost it. */
const isNowhere = (focused: unknown) =>
  focused === document.body || (focused instanceof Element && focused.matches('main'));

if (typeof window !== 'undefined') {
  window.addEventListener('keydown', () => (isTyping = true), true);
  window.addEventListener(
    'compositionupdate',
    () => {
      isTyping = true;
      composedAt = performance.now();
    },
    true,
  );
  window.addEventListener('compositionend', () => (composedAt = undefined), true);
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

/** For what puts another text in place of one in which somebody may be writing. Answers what prevents it. */
export function betweenSyllables(change: () => void): () => void {
  const isInPause = () => !composedAt || performance.now() - composedAt >= COMPOSING_PAUSE_MS;
  const timer = setInterval(() => {
    if (!isInPause()) return;
    clearInterval(timer);
    change();
  }, COMPOSING_PAUSE_MS / 10);
  return () => clearInterval(timer);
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
