import { NodeIdPlugin } from 'platejs';
import type { OverrideEditor, PlateEditor } from 'platejs/react';

const LARGE_STEP = 100;

/**
 * Takes back a large paste, and does it again, without what each of its thousands of changes would bring along: a
 * new place for the caret, a search for double ids, and a note to tidy up. Both ends of the step were tidy before.
 * With all that it took minutes.
 */
export const undoLargeSteps: OverrideEditor = ({ editor, tf: { undo, redo } }) => ({
  transforms: {
    undo() {
      const { selection, history } = editor;
      if (!isLarge(history.undos.at(-1))) {
        undo();
        return;
      }
      replayPlainly(editor as PlateEditor, undo);
      const undone = history.redos.at(-1) as { selectionAfter?: unknown } | undefined;
      // Where the caret goes when the step is done again.
      if (undone) undone.selectionAfter = selection;
    },
    redo() {
      if (isLarge(editor.history.redos.at(-1))) replayPlainly(editor as PlateEditor, redo);
      else redo();
    },
  },
});

function isLarge(step: { operations: readonly unknown[] } | undefined): boolean {
  return step !== undefined && step.operations.length >= LARGE_STEP;
}

function replayPlainly(editor: PlateEditor, replay: () => void): void {
  const { getDirtyPaths } = editor;
  const { allow } = editor.getOptions(NodeIdPlugin);
  editor.tf.withoutSaving(() => editor.tf.deselect());
  editor.getDirtyPaths = () => [];
  editor.setOptions(NodeIdPlugin, { allow: ['nothing'] });
  try {
    replay();
  } finally {
    editor.getDirtyPaths = getDirtyPaths;
    editor.setOptions(NodeIdPlugin, { allow });
  }
}
