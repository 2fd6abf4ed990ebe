import { PathApi, type Point, RangeApi, type SlateEditor, type TElement, type TRange } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import type { KeyboardEvent, MouseEvent } from 'react';

/** Enter at their end leads on; below any other kind of block there may be no place for the caret. */
const LEADS_ON = new Set(['p', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'toggle']);

/**
 * Lets the user go on below a table, a picture or a piece of code: with the arrow key out of the last line of a note,
 * with Enter on a block that holds no text, or with a click below the last block.
 */
export function writeBelowByKey(editor: SlateEditor, event: KeyboardEvent): boolean {
  if (event.shiftKey || event.ctrlKey || event.altKey || event.metaKey || event.nativeEvent.isComposing)
    return false;
  const { selection } = editor;
  if (!selection || RangeApi.isExpanded(selection)) return false;
  const top = selection.focus.path[0] as number;
  const block = editor.children[top];
  const leadsBelow =
    (event.key === 'Enter' && block !== undefined && editor.api.isVoid(block)) ||
    (event.key === 'ArrowDown' && top === editor.children.length - 1 && isOnLastLine(editor, selection));
  if (!leadsBelow) return false;
  event.preventDefault();
  writeAt(editor, top + 1);
  return true;
}

export function writeBelowByClick(editor: SlateEditor, event: MouseEvent): void {
  const blocks = event.currentTarget.querySelectorAll('[data-slate-editor] [data-slate-node="element"]');
  const bottom = blocks.item(blocks.length - 1)?.getBoundingClientRect().bottom;
  const last = editor.children.at(-1);
  if (bottom === undefined || event.clientY <= bottom || !last || LEADS_ON.has(last.type)) return;
  event.preventDefault();
  writeAt(editor, editor.children.length);
}

function isOnLastLine(editor: SlateEditor, { focus }: TRange): boolean {
  const last = editor.children.at(-1) as TElement;
  if (LEADS_ON.has(last.type)) return false;
  if (editor.api.isVoid(last)) return true;
  if (last.type === 'table' || last.type === 'code_block') return focus.path[1] === last.children.length - 1;
  return editor.api.isEnd(focus, []);
}

function writeAt(editor: SlateEditor, index: number): void {
  editor.tf.insertNodes({ type: 'p', children: [{ text: '' }] }, { at: [index], select: true });
  editor.tf.focus();
}

/**
 * A picture or a formula can have the caret, but no text. What is typed or pasted then goes behind it, for the editor
 * would drop it.
 */
export const writeBehindVoids: OverrideEditor = ({ editor, tf: { insertText, insertFragment } }) => {
  const leaveVoid = () => {
    const found =
      editor.selection && editor.api.isCollapsed() && editor.api.void<TElement>({ mode: 'highest' });
    if (!found) return;
    const [element, path] = found;
    const behind = PathApi.next(path);
    if (!editor.api.isInline(element))
      editor.tf.insertNodes({ type: 'p', children: [{ text: '' }] }, { at: behind });
    editor.tf.select(editor.api.start(behind) as Point);
  };
  return {
    transforms: {
      insertText(text, options) {
        if (!options?.at) leaveVoid();
        insertText(text, options);
      },
      insertFragment(fragment, options) {
        if (!options?.at) leaveVoid();
        insertFragment(fragment, options);
      },
    },
  };
};
