import { PathApi } from 'platejs';
import type { OverrideEditor } from 'platejs/react';
import { normalizeRichTextValue } from '#shared/rich-text/normalize.ts';

/**
 * A table that is pasted into another one fills its cells. With text around it that would lose the text and overwrite
 * the cells with the rest, so it all goes behind the table.
 */
export const pasteBehindTable: OverrideEditor = ({ editor, tf: { insertFragment } }) => ({
  transforms: {
    insertFragment(fragment, options) {
      if (!fragment.some(({ type }) => type === 'table')) return insertFragment(fragment, options);
      // Cells that were copied out of rows of different lengths may have nothing in them, not even an empty text.
      const blocks = normalizeRichTextValue(fragment) as never[];
      const table = editor.api.above({ match: { type: 'table' }, mode: 'highest' })?.[1];
      if (table && blocks.length > 1) {
        editor.tf.insertNodes(blocks, { at: PathApi.next(table), select: true });
      } else insertFragment(blocks, options);
    },
  },
});
