import { PathApi } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { toGrid } from '#shared/rich-text/markdown-table-spans.ts';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';
import type { RichTextElement } from '#shared/rich-text/value.ts';

/**
 * A table that is pasted into another one fills its cells. With text around it that would lose the text and overwrite
 * the cells with the rest, so it all goes behind the table.
 */
export const pasteBehindTable: OverrideEditor = ({ editor, tf: { insertFragment } }) => ({
  transforms: {
    insertFragment(fragment, options) {
      if (!fragment.some(({ type }) => type === 'table')) return insertFragment(fragment, options);
      // Cells that were copied out of rows of different lengths may have nothing in them, not even an empty text.
      const blocks = normalizeRichTextValue(fragment);
      const table = editor.api.above({ match: { type: 'table' }, mode: 'highest' })?.[1];
      if (!table) insertFragment(blocks.map(withWholeRows) as never, options);
      else if (blocks.length === 1) insertFragment(blocks as never, options);
      else
        editor.tf.insertNodes(blocks.map(withWholeRows) as never, { at: PathApi.next(table), select: true });
    },
  },
});

/** Text that was copied from the middle of a table on lacks the cells before it, and up to there those behind. */
function withWholeRows(block: RichTextElement): RichTextElement {
  if (block.type !== 'table') return block;
  const lengths = toGrid(block.children).map((line) => line.length);
  const width = Math.max(...lengths);
  const rows = block.children as RichTextElement[];
  return {
    ...block,
    children: rows.map((row, index) => {
      const missing = Array.from({ length: width - (lengths[index] ?? width) }, () => ({
        type: 'td',
        children: [{ type: 'p', children: [{ text: '' }] }],
      }));
      const children = index === 0 ? [...missing, ...row.children] : [...row.children, ...missing];
      return missing.length > 0 ? { ...row, children } : row;
    }),
  };
}
