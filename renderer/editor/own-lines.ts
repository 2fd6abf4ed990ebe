import type { OverrideEditor } from 'platejs/react';

/** A line begun at the end of one that the AI suggests is the user's own, and doesn't wait for review. */
export const beginOwnLines: OverrideEditor = ({ editor, tf: { insertBreak } }) => ({
  transforms: {
    insertBreak() {
      insertBreak();
      const [line, path] = editor.api.block() ?? [];
      if (line?.aiSuggestion && editor.api.isEmpty(path)) editor.tf.unsetNodes('aiSuggestion', { at: path });
    },
  },
});
