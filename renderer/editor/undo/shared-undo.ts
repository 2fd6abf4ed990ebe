import { relativeRangeToSlateRange, YHistoryEditor, YjsEditor } from '@slate-yjs/core';
import { type Descendant, Transforms } from 'slate';
import { UndoManager } from 'yjs';
import { setBlocks } from '#shared/rich-text/block-changes.ts';
import { isInDocument, type SharedRange, toSharedRange } from '#shared/rich-text/shared-places.ts';
import { type RichTextValue, serializeRichTextContentIdentity } from '#shared/rich-text/value.ts';
import { correctRestoredPlaces } from './restored-places.ts';

/** A step of undo, as far as it is told of. */
interface Step {
  stackItem: { meta: Map<string, unknown> };
  type: 'undo' | 'redo';
}

const CARET_BEFORE = 'selectionBefore';
const CARET_AFTER = 'selection';
const TEXT_BEFORE = 'textBefore';
const TEXT_AFTER = 'textAfter';

interface SharedUndo {
  /** What is written from now on is taken back by itself. */
  beginStep(): void;
}

/**
 * Takes back what was written here, and not what others wrote; the caret returns to where it was. Does the same as the
 * binding's own undo, which looks through all blocks for the caret, three times for each letter.
 */
export function withSharedUndo(
  editor: YjsEditor,
  kept: UndoManager | undefined,
): YHistoryEditor & SharedUndo {
  const root = editor.sharedRoot;
  const undoManager =
    kept ??
    new UndoManager(root, {
      trackedOrigins: new Set([editor.localOrigin]),
      // However quickly one change follows another: a deleted word must come back without those before it going.
      captureTimeout: Number.POSITIVE_INFINITY,
    });
  const withoutSavingOrigin = Symbol('without-undo');
  const readCaret = () => editor.selection && toSharedRange(root, editor.children, editor.selection);
  let lastCaret: SharedRange | null | undefined;
  let textBefore = editor.children;

  let stopCorrecting = () => {};

  const { onChange, isLocalOrigin, connect, disconnect } = editor;
  const noteAfter = ({ stackItem: { meta } }: Step) => {
    meta.set(CARET_AFTER, readCaret());
    meta.set(TEXT_AFTER, editor.children);
  };
  const noteBoth = (step: Step) => {
    noteAfter(step);
    step.stackItem.meta.set(CARET_BEFORE, lastCaret);
    step.stackItem.meta.set(TEXT_BEFORE, textBefore);
  };
  const returnCaret = ({ stackItem, type }: Step) => {
    const wayBack = (type === 'undo' ? undoManager.redoStack : undoManager.undoStack).at(-1);
    wayBack?.meta.set(CARET_AFTER, stackItem.meta.get(CARET_BEFORE));
    wayBack?.meta.set(CARET_BEFORE, stackItem.meta.get(CARET_AFTER));
    const caret = stackItem.meta.get(CARET_BEFORE) as SharedRange | undefined;
    // It stays where it is when its old place went with the step, or was removed by others.
    if (!caret || !isInDocument(caret, undoManager.doc)) return;
    const range = relativeRangeToSlateRange(root, editor, caret);
    if (range) Transforms.select(editor, range);
  };
  /**
   * The document finds what it restores by its neighbours. Where those had been restored before, letters can come back
   * in another order or not at all: unless others have written since, the text before the step is known, and made so.
   * Answers whether there was anything to take back.
   */
  const takeBack = (type: Step['type'], step: Step['stackItem']) => {
    const [steps, back] =
      type === 'undo'
        ? [undoManager.undoStack, undoManager.redoStack]
        : [undoManager.redoStack, undoManager.undoStack];
    const now = editor.children;
    const textOf = (when: string) => step.meta.get(when) as typeof now | undefined;
    const wanted = isSameText(now, textOf(TEXT_AFTER)) ? textOf(TEXT_BEFORE) : undefined;
    // Where the document finds nothing to restore, it would go on with the steps before.
    const earlier = steps.splice(0, steps.length - 1);
    let isDone = undoManager[type]() !== null;
    steps.unshift(...earlier);
    if (wanted && !isSameText(editor.children, wanted)) {
      YHistoryEditor.withoutSaving(result, () => setBlocks(editor as never, wanted as never));
      if (!isDone) back.push(step as never);
      isDone = true;
    }
    if (!isDone) return false;
    back.at(-1)?.meta.set(TEXT_BEFORE, now).set(TEXT_AFTER, editor.children);
    return true;
  };
  const go = (type: Step['type']) => () => {
    if (!YjsEditor.connected(editor)) return;
    YjsEditor.flushLocalChanges(editor);
    const steps = type === 'undo' ? undoManager.undoStack : undoManager.redoStack;
    for (let step = steps.at(-1); step && !takeBack(type, step); step = steps.at(-1));
    textBefore = editor.children;
  };
  const result = Object.assign(editor, {
    undoManager,
    withoutSavingOrigin,
    onChange() {
      onChange();
      lastCaret = readCaret();
    },
    isLocalOrigin: (origin: unknown) => origin === withoutSavingOrigin || isLocalOrigin(origin),
    connect() {
      connect();
      undoManager.on('stack-item-added', noteBoth);
      undoManager.on('stack-item-updated', noteAfter);
      undoManager.on('stack-item-popped', returnCaret);
      stopCorrecting = correctRestoredPlaces(undoManager.doc, undoManager);
    },
    disconnect() {
      undoManager.off('stack-item-added', noteBoth);
      undoManager.off('stack-item-updated', noteAfter);
      undoManager.off('stack-item-popped', returnCaret);
      stopCorrecting();
      disconnect();
    },
    beginStep() {
      YjsEditor.flushLocalChanges(editor);
      undoManager.stopCapturing();
      textBefore = editor.children;
    },
    undo: go('undo'),
    redo: go('redo'),
  });
  return result;
}

function isSameText(one: readonly Descendant[], other: readonly Descendant[] | undefined): boolean {
  const identityOf = (block: Descendant | undefined) =>
    serializeRichTextContentIdentity([block] as unknown as RichTextValue);
  return (
    one.length === other?.length &&
    one.every((block, index) => block === other[index] || identityOf(block) === identityOf(other[index]))
  );
}
