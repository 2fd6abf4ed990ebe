import { insertCodeBlock } from '@platejs/code-block';
import { insertTable } from '@platejs/table';
import { PathApi, type SlateEditor, type TElement } from 'platejs';
import { getBlockType } from '../toolbar/block-types.ts';

const LIST_KINDS = ['disc', 'decimal', 'todo'];

/** Puts a new block at the caret; an empty block that the command was typed in makes way for it. */
export function gfmInsertBlock(editor: SlateEditor, type: string): void {
  editor.tf.withoutNormalizing(() => {
    const current = editor.api.block<TElement>();
    if (!current) return;
    const isSameType = getBlockType(editor, current) === type;
    if (LIST_KINDS.includes(type)) {
      const item = { type: 'p', indent: 1, listStyleType: type, children: [{ text: '' }] };
      editor.tf.insertNodes(type === 'todo' ? { ...item, checked: false } : item, { select: true });
    } else if (type === 'code_block') {
      insertCodeBlock(editor, { select: true } as never);
    } else if (type === 'table') {
      insertTable(editor, {}, { select: true });
    } else {
      const block = { type, children: [{ text: '' }] };
      editor.tf.insertNodes(block, { at: PathApi.next(current[1]), select: true });
    }
    if (!isSameType) removeEmptyPrevious(editor);
  });
}

function removeEmptyPrevious(editor: SlateEditor): void {
  const path = editor.api.block()?.[1];
  if (!path || !PathApi.hasPrevious(path)) return;
  const previous = PathApi.previous(path);
  const block = previous && editor.api.node<TElement>(previous)?.[0];
  if (block && !editor.api.isVoid(block) && editor.api.isEmpty(block))
    editor.tf.removeNodes({ at: previous });
}
