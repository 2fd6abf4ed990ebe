import { PathApi, type Point, RangeApi, type SlateEditor, type TElement, type TRange } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import type { KeyboardEvent } from 'react';
import { focusAtOnce } from './caret.ts';
import { scrollerAround } from './note-editor-registry.ts';

/** Enter at their end leads on; below any other kind of block there may be no place for the caret. */
const LEADS_ON = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'toggle']);

/**
 * Lets the user go on below a table, a picture or a piece of code: with the arrow key out of the last line of a note,
 * with Enter on a block that holds no text, or with a click below the last block.
 */
export const writeBelowByArrow: OverrideEditor = ({ editor, tf: { moveLine } }) => ({
  transforms: {
    // A table's own keys come after this: they would move the caret into its last row first.
    moveLine(options) {
      return (!options.reverse && leaveLastLine(editor)) || moveLine(options);
    },
  },
});

function leaveLastLine(editor: SlateEditor): boolean {
  const { selection } = editor;
  if (!selection || RangeApi.isExpanded(selection) || editor.dom.readOnly || editor.api.isComposing())
    return false;
  // Menus and fields in the text have keys of their own.
  if (document.activeElement !== editor.api.toDOMNode(editor)) return false;
  const isInLast = selection.focus.path[0] === editor.children.length - 1;
  if (!isInLast || !isOnLastLine(editor, selection)) return false;
  writeAt(editor, editor.children.length);
  return true;
}

export function writeBelowByEnter(editor: SlateEditor, event: KeyboardEvent): boolean {
  if (event.key !== 'Enter' || event.shiftKey || event.ctrlKey || event.altKey || event.metaKey) return false;
  const { selection } = editor;
  if (event.nativeEvent.isComposing || !selection || RangeApi.isExpanded(selection)) return false;
  const top = selection.focus.path[0] as number;
  const block = editor.children[top];
  if (!block || !editor.api.isVoid(block)) return false;
  event.preventDefault();
  writeAt(editor, top + 1);
  return true;
}

/** What a click can do by itself. */
const CONTROL = 'a, button, input, textarea, [role=button]';

/**
 * The empty page below the text belongs to it, also that beside the controls at its end. Listens on the page itself, where
 * clicks in the editor's popups never arrive, although they are its own to the framework.
 */
export function writeBelowByClick(editor: SlateEditor, container: HTMLElement): () => void {
  const page = scrollerAround(container) ?? container;
  const frame = page.parentElement ?? page;
  const onMouseDown = (event: MouseEvent) => {
    const target = event.target as Element;
    if (!page.contains(target) && !target.matches('[data-below-note]')) return;
    // The page shows another text of the note.
    if (container.closest('[hidden]')) return;
    const blocks = container.querySelectorAll('[data-slate-editor] [data-slate-node="element"]');
    const bottom = blocks.item(blocks.length - 1)?.getBoundingClientRect().bottom;
    const isOnScrollbar = target === page && event.offsetX >= page.clientWidth;
    const isPlain = event.button === 0 && !event.shiftKey && !event.defaultPrevented;
    if (!isPlain || isOnScrollbar || bottom === undefined || event.clientY <= bottom) return;
    if (target.closest(CONTROL)) return;
    event.preventDefault();
    const last = editor.children.at(-1);
    const end = editor.api.end([]);
    if (!last || !end || !LEADS_ON.has(last.type)) {
      writeAt(editor, editor.children.length);
      return;
    }
    editor.tf.select(end);
    focusAtOnce(editor);
  };
  frame.addEventListener('mousedown', onMouseDown);
  return () => frame.removeEventListener('mousedown', onMouseDown);
}

function isOnLastLine(editor: SlateEditor, { focus }: TRange): boolean {
  const last = editor.children.at(-1) as TElement;
  if (LEADS_ON.has(last.type)) return false;
  if (editor.api.isVoid(last)) return true;
  if (last.type !== 'table' && last.type !== 'code_block') return editor.api.isEnd(focus, []);
  const isInLastRow = focus.path[1] === last.children.length - 1;
  return isInLastRow && isAtBottom(editor, focus, last.type === 'table' ? 3 : 2);
}

/** Whether no line follows the caret's in its cell, be it one that only a narrow column makes. */
function isAtBottom(editor: SlateEditor, caret: Point, depth: number): boolean {
  const end = editor.api.end(caret.path.slice(0, depth));
  const [now, last] = [caret, end].map(
    (point) => point && editor.api.toDOMRange({ anchor: point, focus: point })?.getBoundingClientRect(),
  );
  return !now || !last || now.bottom > last.top;
}

function writeAt(editor: SlateEditor, index: number): void {
  editor.tf.insertNodes({ type: 'p', children: [{ text: '' }] }, { at: [index], select: true });
  focusAtOnce(editor);
}

/** A picture or a formula can have the caret, but no text. What comes then goes behind it, for the editor would drop it. */
export function leaveVoid(editor: SlateEditor): void {
  const { selection } = editor;
  if (!selection) return;
  const [start, end] = RangeApi.edges(selection);
  const found = editor.api.void<TElement>({ at: end, mode: 'highest' });
  if (!found) return;
  const [element, path] = found;
  if (RangeApi.isExpanded(selection)) {
    // It ends with the text above, as when that is deleted.
    const before = editor.api.before(path);
    if (before && !PathApi.isAncestor(path, start.path)) editor.tf.select({ anchor: start, focus: before });
    return;
  }
  const behind = PathApi.next(path);
  if (!editor.api.isInline(element))
    editor.tf.insertNodes({ type: 'p', children: [{ text: '' }] }, { at: behind });
  editor.tf.select(editor.api.start(behind) as Point);
}

export const writeBehindVoids: OverrideEditor = ({ editor, tf: { insertText, insertFragment } }) => ({
  transforms: {
    insertText(text, options) {
      if (!options?.at) leaveVoid(editor);
      insertText(text, options);
    },
    insertFragment(fragment, options) {
      if (!options?.at) leaveVoid(editor);
      insertFragment(fragment, options);
    },
  },
});
