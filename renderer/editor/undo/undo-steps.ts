import type { OverrideEditor } from 'platejs/react';

/** Whoever stops typing for this long begins something new. */
export const PAUSE_MS = 500;

/** One undo takes back what was typed since the last pause, not all since the caret last moved. */
export const undoByPauses: OverrideEditor = ({ editor, tf: { apply } }) => {
  let lastTyped = 0;
  return {
    transforms: {
      apply(operation) {
        if (operation.type === 'insert_text' || operation.type === 'remove_text') {
          const now = Date.now();
          const isOwnStep = editor.api.isSaving() !== false && !editor.api.isMerging();
          // A deletion across several lines takes away whole ones first.
          const isFirst = editor.operations.every(({ type }) => type === 'set_selection');
          if (isOwnStep && isFirst && now - lastTyped >= PAUSE_MS) editor.tf.setSplittingOnce(true);
          lastTyped = now;
        }
        apply(operation);
      },
    },
  };
};
