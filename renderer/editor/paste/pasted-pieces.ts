import type { PathRef, SlateEditor } from 'platejs';
import type { OverrideEditor, PlateEditor } from 'platejs/react';
import {
  createEmptyRichTextValue,
  isBlockElement,
  type RichTextElement,
  type RichTextValue,
} from '#shared/rich-text/value.ts';
import { isInCode } from '../code/typed-code.ts';
import { lastUndoStep } from '../undo/last-step.ts';
import { textAround } from './text-around.ts';

/** More blocks than this go in piece by piece, a frame after each: all at once they would stop the window. */
const PIECE = 100;
/** Both ends of a longer text, and the line that keeps a table at its end apart from the words behind it. */
const MOST_AT_ONCE = 2 * PIECE + 1;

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
        if (blocks.length <= MOST_AT_ONCE) insertFragment(keepWhole(editor, blocks) as never, options);
        else insertPieces(editor as PlateEditor, cut(blocks));
      },
      undo: finishFirst(undo),
      redo: finishFirst(redo),
    },
  };
};

/**
 * The editor joins both ends of what is pasted with the text around the caret, where a table or a quote would come apart.
 * Alone, it may be some words out of one.
 */
function keepWhole(editor: SlateEditor, blocks: RichTextValue): RichTextValue {
  const [first, last] = [blocks[0], blocks.at(-1)];
  if (!first || !last || first === last || isInCode(editor)) return blocks;
  const { before, after } = textAround(editor);
  const holdsBlocks = ({ children }: RichTextElement) => children.some(isBlockElement);
  return [
    ...(before !== '' && holdsBlocks(first) ? createEmptyRichTextValue() : []),
    ...blocks,
    ...(after !== '' && holdsBlocks(last) ? createEmptyRichTextValue() : []),
  ];
}

function cut(blocks: RichTextValue): PastedPiece[] {
  return Array.from({ length: Math.ceil(blocks.length / PIECE) }, (_, index) => () => {
    return blocks.slice(index * PIECE, (index + 1) * PIECE);
  });
}

/** Puts in the beginning and the end at once, for they join the text around the caret; what lies between follows. */
export function insertPieces(editor: PlateEditor, pieces: readonly PastedPiece[]): void {
  finishPaste(editor);
  const rest = [...pieces];
  const level = editor.api.block()?.[1].length ?? 1;
  const start = takeFirst(rest);
  const end = keepWhole(editor, [...createEmptyRichTextValue(), ...takeLast(rest)]).slice(1);
  // Never more than goes in at once: it would be cut anew, and the rest of this paste given up for that of the other.
  editor.tf.insertFragment([...start, ...end] as never);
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

/** A list is read as a whole, however long it is: what is too much for one frame goes back. */
function takeFirst(rest: PastedPiece[]): RichTextValue {
  const blocks = rest.shift()?.() ?? [];
  if (blocks.length > PIECE) rest.unshift(() => blocks.slice(PIECE));
  return blocks.slice(0, PIECE);
}

function takeLast(rest: PastedPiece[]): RichTextValue {
  const blocks = rest.pop()?.() ?? [];
  if (blocks.length > PIECE) rest.push(() => blocks.slice(0, -PIECE));
  return blocks.slice(-PIECE);
}

function insertNextPieces(editor: PlateEditor): void {
  const paste = longPastes.get(editor);
  if (!paste) return;
  paste.frame = requestAnimationFrame(() => {
    // After the frame, not before it.
    setTimeout(() => {
      if (longPastes.get(editor) !== paste) return;
      insertBlocks(editor, paste, takeFirst(paste.rest));
      insertNextPieces(editor);
    });
  });
}

function insertBlocks(editor: PlateEditor, paste: LongPaste, blocks: RichTextValue): void {
  const at = paste.next.current;
  if (at && blocks.length > 0) {
    const insert = () => editor.tf.insertNodes(blocks as never, { at });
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
  const blocks = paste.rest.flatMap((read) => read());
  paste.rest = [];
  insertBlocks(editor, paste, blocks);
  return true;
}
