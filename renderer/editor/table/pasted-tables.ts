import { PathApi } from 'platejs';
import type { OverrideEditor } from 'platejs/react';

/**
 * A table that is pasted into another one fills its cells. With text around it that would lose the text and overwrite
 * the cells with the rest, so it all goes behind the table.
 */
export const pasteBehindTable: OverrideEditor = ({ editor, tf: { insertFragment } }) => ({
  transforms: {
    insertFragment(fragment, options) {
      const table = editor.api.above({ match: { type: 'table' }, mode: 'highest' })?.[1];
      const isMixed = fragment.length > 1 && fragment.some(({ type }) => type === 'table');
      if (table && isMixed)
        editor.tf.insertNodes(fragment as never, { at: PathApi.next(table), select: true });
      else insertFragment(fragment, options);
    },
  },
});
