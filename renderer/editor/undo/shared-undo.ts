import { relativeRangeToSlateRange, type YHistoryEditor, YjsEditor } from '@slate-yjs/core';
import { Transforms } from 'slate';
import { UndoManager } from 'yjs';
import { isInDocument, type SharedRange, toSharedRange } from '#shared/rich-text/shared-places.ts';
import { correctRestoredPlaces } from './restored-places.ts';

/** A step of undo, as far as it is told of. */
interface Step {
  stackItem: { meta: Map<string, unknown> };
  type: 'undo' | 'redo';
}

const CARET_BEFORE = 'selectionBefore';
const CARET_AFTER = 'selection';

/**
 * Takes back what was written here, and not what others wrote; the caret returns to where it was. Does the same as the
 * binding's own undo, which looks through all blocks for the caret, three times for each letter.
 */
export function withSharedUndo(editor: YjsEditor, kept: UndoManager | undefined): YHistoryEditor {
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

  let stopCorrecting = () => {};

  const { onChange, isLocalOrigin, connect, disconnect } = editor;
  const noteCaretAfter = ({ stackItem }: Step) => stackItem.meta.set(CARET_AFTER, readCaret());
  const noteBothCarets = (step: Step) => {
    noteCaretAfter(step);
    step.stackItem.meta.set(CARET_BEFORE, lastCaret);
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
  const run = (change: () => void) => () => {
    if (!YjsEditor.connected(editor)) return;
    YjsEditor.flushLocalChanges(editor);
    change();
  };
  return Object.assign(editor, {
    undoManager,
    withoutSavingOrigin,
    onChange() {
      onChange();
      lastCaret = readCaret();
    },
    isLocalOrigin: (origin: unknown) => origin === withoutSavingOrigin || isLocalOrigin(origin),
    connect() {
      connect();
      undoManager.on('stack-item-added', noteBothCarets);
      undoManager.on('stack-item-updated', noteCaretAfter);
      undoManager.on('stack-item-popped', returnCaret);
      stopCorrecting = correctRestoredPlaces(undoManager.doc, undoManager);
    },
    disconnect() {
      undoManager.off('stack-item-added', noteBothCarets);
      undoManager.off('stack-item-updated', noteCaretAfter);
      undoManager.off('stack-item-popped', returnCaret);
      stopCorrecting();
      disconnect();
    },
    undo: run(() => undoManager.undo()),
    redo: run(() => undoManager.redo()),
  });
}
