import type { OverrideEditor } from 'platejs/react';

/** Whoever deletes the last picture or table of a note goes on writing: without any block there is no place for the caret. */
export const keepOneBlock: OverrideEditor = ({ editor, tf: { normalizeNode } }) => ({
  transforms: {
    normalizeNode(entry, options) {
      if (editor.children.length > 0) return normalizeNode(entry, options);
      editor.tf.insertNodes({ type: 'p', children: [{ text: '' }] }, { at: [0], select: true });
    },
  },
});
