/*
 * Inserts a block chosen by type, or one already built, and moves the selection into it. The new
 * block is put in first and the empty one before it is removed afterwards, found from the new
 * selection. Normalizing waits until both steps are done.
 */
import { insertCodeBlock } from '@platejs/code-block';
import { insertTable } from '@platejs/table';
import { type Path, PathApi, type SlateEditor, type TElement } from 'platejs';
import { getBlockType } from '../toolbar/block-types.ts';

const LIST_KINDS = ['disc', 'decimal', 'todo'];

/** Puts a new block at the caret; an empty block that the command was typed in makes way for it. */
export function gfmInsertBlock(editor: SlateEditor, type: string): void {
  editor.tf.withoutNormalizing(() => {
    const current = editor.api.block<TElement>();
    if (!current) return;
    // Read before the insertion moves the caret. An empty paragraph in which another paragraph is
    // asked for stays, so the command still adds a line.
    const isSameType = getBlockType(editor, current) === type;
    if (LIST_KINDS.includes(type)) {
      const item = { type: 'p', indent: 1, listStyleType: type, children: [{ text: '' }] };
      editor.tf.insertNodes(type === 'todo' ? { ...item, checked: false } : item, { select: true });
    } else if (type === 'code_block') {
      insertCodeBlock(editor, { select: true } as never);
    } else if (type === 'table') {
      insertTable(editor, {}, { select: true });
    } else {
      insertBehind(editor, current[1], { type, children: [{ text: '' }] });
    }
    if (!isSameType) removeEmptyPrevious(editor);
  });
}

/** The same for a block of any make. */
export function insertBlockAtCaret(editor: SlateEditor, block: TElement): void {
  // The outermost block here, so the new one goes behind the whole structure around the caret and
  // not inside it.
  const path = editor.api.block({ highest: true })?.[1];
  if (!path) return;
  editor.tf.withoutNormalizing(() => {
    insertBehind(editor, path, block);
    removeEmptyPrevious(editor);
  });
}

function insertBehind(editor: SlateEditor, path: Path, block: TElement): void {
  editor.tf.insertNodes(block, { at: PathApi.next(path), select: true });
}

function removeEmptyPrevious(editor: SlateEditor): void {
  const path = editor.api.block()?.[1];
  if (!path || !PathApi.hasPrevious(path)) return;
  const previous = PathApi.previous(path);
  const block = previous && editor.api.node<TElement>(previous)?.[0];
  // A void block has no text of its own and could pass for empty, so it is ruled out first.
  if (block && !editor.api.isVoid(block) && editor.api.isEmpty(block))
    editor.tf.removeNodes({ at: previous });
}
