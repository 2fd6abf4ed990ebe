import { YHistoryEditor, YjsEditor } from '@slate-yjs/core';
import type { PlateEditor } from 'platejs/react';

/** What the next undo would take back, to tell whether anything else was written since. */
export function lastUndoStep(editor: PlateEditor): unknown {
  if (!YHistoryEditor.isYHistoryEditor(editor)) return editor.history.undos.at(-1);
  YjsEditor.flushLocalChanges(editor);
  return editor.undoManager.undoStack.at(-1);
}
