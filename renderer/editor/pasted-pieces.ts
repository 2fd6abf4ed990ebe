import type { PathRef } from 'platejs';
import type { OverrideEditor, PlateEditor } from 'platejs/react';
import type { RichTextValue } from '#shared/rich-text/value.ts';

/** More blocks than this go in piece by piece, a frame after each: all at once they would stop the window. */
const PIECE = 100;

interface LongPaste {
  rest: RichTextValue;
  /** The block behind the pasted ones that are there, before which the next ones go. */
  next: PathRef;
  /** The step for undo that holds the beginning. */
  step: unknown;
  frame: number;
}

const longPastes = new WeakMap<object, LongPaste>();

export const pasteInPieces: OverrideEditor = ({ editor, tf: { insertFragment, undo, redo } }) => {
  const finishFirst = (act: () => void) => () => {
    finishPaste(editor as PlateEditor);
    act();
  };
  return {
    transforms: {
      insertFragment(fragment, options) {
        finishPaste(editor as PlateEditor);
        const blocks = fragment as unknown as RichTextValue;
        if (blocks.length <= 2 * PIECE || !canWaitForFrames()) return insertFragment(fragment, options);
        // The beginning and the end join the text around the caret; what lies between has no part in that.
        const [start, end] = [blocks.slice(0, PIECE), blocks.slice(-1)];
        insertFragment([...start, ...end] as never, options);
        const last = editor.selection?.focus.path.slice(0, 1);
        if (!last) return;
        longPastes.set(editor, {
          rest: blocks.slice(PIECE, -1),
          next: editor.api.pathRef(last),
          step: editor.history.undos.at(-1),
          frame: 0,
        });
        insertNextPieces(editor as PlateEditor);
      },
      undo: finishFirst(undo),
      redo: finishFirst(redo),
    },
  };
};

function canWaitForFrames(): boolean {
  return typeof requestAnimationFrame === 'function';
}

function insertNextPieces(editor: PlateEditor): void {
  const paste = longPastes.get(editor);
  if (!paste) return;
  paste.frame = requestAnimationFrame(() => {
    // After the frame, not before it.
    setTimeout(() => {
      if (longPastes.get(editor) !== paste) return;
      insertPiece(editor, paste, PIECE);
      insertNextPieces(editor);
    });
  });
}

function insertPiece(editor: PlateEditor, paste: LongPaste, size: number): void {
  const piece = paste.rest.splice(0, size);
  const at = paste.next.current;
  if (at && piece.length > 0) {
    const insert = () => editor.tf.insertNodes(piece as never, { at });
    // One undo takes it all back, unless something else was written in between.
    if (editor.history.undos.at(-1) === paste.step) editor.tf.withMerging(insert);
    else editor.tf.withNewBatch(insert);
  }
  if (at && paste.rest.length > 0) return;
  paste.next.unref();
  longPastes.delete(editor);
}

/** Puts in at once what is still to come. True when there was any. */
export function finishPaste(editor: PlateEditor): boolean {
  const paste = longPastes.get(editor);
  if (!paste) return false;
  cancelAnimationFrame(paste.frame);
  insertPiece(editor, paste, paste.rest.length);
  return true;
}
