import type { PathRef } from 'platejs';
import type { OverrideEditor, PlateEditor } from 'platejs/react';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { lastUndoStep } from '../undo/last-step.ts';

/** More blocks than this go in piece by piece, a frame after each: all at once they would stop the window. */
const PIECE = 100;

/** Gives its blocks when their turn comes: reading a long text takes time too. */
export type PastedPiece = () => RichTextValue;

interface LongPaste {
  rest: PastedPiece[];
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
        const blocks = fragment as unknown as RichTextValue;
        if (blocks.length <= 2 * PIECE) insertFragment(fragment, options);
        else insertPieces(editor as PlateEditor, cut(blocks));
      },
      undo: finishFirst(undo),
      redo: finishFirst(redo),
    },
  };
};

function cut(blocks: RichTextValue): PastedPiece[] {
  return Array.from({ length: Math.ceil(blocks.length / PIECE) }, (_, index) => () => {
    return blocks.slice(index * PIECE, (index + 1) * PIECE);
  });
}

/** Puts in the beginning and the end at once, for they join the text around the caret; what lies between follows. */
export function insertPieces(editor: PlateEditor, pieces: readonly PastedPiece[]): void {
  finishPaste(editor);
  const [first, ...rest] = pieces;
  const last = rest.pop();
  const level = editor.api.block()?.[1].length ?? 1;
  const end = last?.() ?? [];
  editor.tf.insertFragment([...(first?.() ?? []), ...end] as never);
  const caret = editor.selection?.focus.path.slice(0, level);
  if (!caret || rest.length === 0) return;
  longPastes.set(editor, {
    rest,
    // The caret is in the last block of the end.
    next: editor.api.pathRef([...caret.slice(0, -1), (caret.at(-1) as number) - end.length + 1]),
    step: lastUndoStep(editor),
    frame: 0,
  });
  if (typeof requestAnimationFrame === 'function') insertNextPieces(editor);
  else finishPaste(editor);
}

function insertNextPieces(editor: PlateEditor): void {
  const paste = longPastes.get(editor);
  if (!paste) return;
  paste.frame = requestAnimationFrame(() => {
    // After the frame, not before it.
    setTimeout(() => {
      if (longPastes.get(editor) !== paste) return;
      insertPiece(editor, paste, 1);
      insertNextPieces(editor);
    });
  });
}

function insertPiece(editor: PlateEditor, paste: LongPaste, size: number): void {
  const piece = paste.rest.splice(0, size).flatMap((read) => read());
  const at = paste.next.current;
  if (at && piece.length > 0) {
    const insert = () => editor.tf.insertNodes(piece as never, { at });
    // One undo takes it all back, or two when something else was written in between.
    if (lastUndoStep(editor) === paste.step) editor.tf.withMerging(insert);
    else editor.tf.withNewBatch(insert);
    paste.step = lastUndoStep(editor);
  }
  if (at && paste.rest.length > 0) return;
  paste.next.unref();
  longPastes.delete(editor);
}

/** Puts in at once what is still to come. True when there was any. */
export function finishPaste(editor: PlateEditor): boolean {
  const paste = longPastes.get(editor);
  if (!paste) return false;
  if (paste.frame) cancelAnimationFrame(paste.frame);
  insertPiece(editor, paste, paste.rest.length);
  return true;
}
