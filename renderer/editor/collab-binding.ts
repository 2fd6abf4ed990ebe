import { YHistoryEditor, YjsEditor } from '@slate-yjs/core';
import { PathApi, type SlateEditor } from 'platejs';
import { createPlatePlugin, type PlateEditor } from 'platejs/react';
import type { Operation } from 'slate';
import { type Doc, type UndoManager, XmlText } from 'yjs';
import { createSharedDocumentPlugin, SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import { createEmptyRichTextValue } from '#shared/rich-text/value.ts';
import { drawLettersFirst } from './letters-first.ts';
import { withSharedUndo } from './undo/shared-undo.ts';

/** Binds an editor to a document that others write in at the same time. */
export interface NoteCollabConfig {
  /** Marks the changes made in this editor. */
  localOrigin: { type: 'renderer'; accountId?: string; noteId: string; instanceId: string };
  provider: { type: string; options: unknown };
  doc: Doc;
  /** What can be undone. It outlives the editor when the document does. */
  undoManager?: UndoManager;
}

/** Carries a document's changes to and from the others. */
export interface CollabProvider {
  readonly isConnected: boolean;
  readonly isSynced: boolean;
  connect(): void;
  disconnect(): void;
  destroy(): void;
}

export interface CollabProviderInput {
  doc: Doc;
  options: never;
  onConnect(): void;
  onDisconnect(): void;
  onError(error: Error): void;
  onSyncChange(isSynced: boolean): void;
}

type CollabProviderClass = new (input: CollabProviderInput) => CollabProvider;

const providerClasses = new Map<string, CollabProviderClass>();

/** Called once at start by whoever owns a kind of provider. */
export function registerCollabProviderType(type: string, providerClass: CollabProviderClass): void {
  providerClasses.set(type, providerClass);
}

/** Undo takes back only what was written here, in the steps of the editor's own undo. */
function createSharedUndoPlugin(config: NoteCollabConfig) {
  return createPlatePlugin({
    key: 'sharedUndo',
    extendEditor: ({ editor }) => {
      const shared = withSharedUndo(editor as never, config.undoManager);
      config.undoManager = shared.undoManager;
      // The editor's own steps would be kept as well, and every change by others be fitted into them.
      Object.assign(editor, { writeHistory: () => {} });

      let last: Operation | undefined;
      // The editor begins a new list with each of the user's actions.
      let action: readonly Operation[] | undefined;
      const belongsToLast = (operation: Operation) => {
        if (editor.api.isSplittingOnce()) return false;
        if (editor.api.isMerging() || editor.api.isSaving() === false) return true;
        return last !== undefined && (shared.operations === action || continuesText(operation, last));
      };
      const { apply } = shared;
      shared.apply = (operation) => {
        const isStep = operation.type !== 'set_selection' && YjsEditor.isLocal(shared);
        if (isStep && YHistoryEditor.isSaving(shared)) {
          if (!belongsToLast(operation)) shared.beginStep();
          last = operation;
          action = shared.operations;
        }
        apply(operation);
      };
      return shared as never;
    },
  });
}

/** Whether letters are typed or deleted right where the last ones were. */
function continuesText(operation: Operation, last: Operation): boolean {
  if (operation.type === 'insert_text' && last.type === 'insert_text')
    return PathApi.equals(operation.path, last.path) && operation.offset === last.offset + last.text.length;
  if (operation.type === 'remove_text' && last.type === 'remove_text')
    return (
      PathApi.equals(operation.path, last.path) && operation.offset + operation.text.length === last.offset
    );
  return false;
}

/** They come before all plugins that have a say in how undo works. */
export function createCollabPlugins(config: NoteCollabConfig) {
  const root = config.doc.get(SHARED_ROOT, XmlText);
  return [
    createSharedDocumentPlugin(root, { localOrigin: config.localOrigin }),
    createSharedUndoPlugin(config),
  ];
}

/** A change that undo knows nothing of, whoever keeps the steps. */
export function withoutUndo(editor: SlateEditor, change: () => void): void {
  if (YHistoryEditor.isYHistoryEditor(editor)) YHistoryEditor.withoutSaving(editor, change);
  else editor.tf.withoutSaving(change);
}

export interface CollabBinding {
  /** Connects, waits for the first sync and shows the document. */
  initialize(): Promise<void>;
  destroy(): void;
}

export function createCollabBinding(editor: SlateEditor, { doc, provider }: NoteCollabConfig): CollabBinding {
  const shared = editor as unknown as YjsEditor;
  let connection: CollabProvider | undefined;
  let stopWaiting = () => {};
  let drawLettersAtOnce = () => {};
  let isDestroyed = false;

  async function initialize(): Promise<void> {
    const ProviderClass = providerClasses.get(provider.type);
    if (!ProviderClass) throw new Error(`no collaboration provider "${provider.type}"`);
    // However long it takes: what is typed into a document that isn't there would stand beside its text. One that was
    // open before is there.
    await new Promise<void>((resolve) => {
      stopWaiting = resolve;
      if (doc.get(SHARED_ROOT, XmlText).length > 0) resolve();
      connection = new ProviderClass({
        doc,
        options: provider.options as never,
        onConnect: () => {},
        onDisconnect: () => {},
        onError: (error) => console.error('[NoteEditor] The shared document has a problem:', error),
        onSyncChange: (isSynced) => {
          if (isSynced) resolve();
        },
      });
      connection.connect();
    });
    if (isDestroyed) return;
    YjsEditor.connect(shared);
    if (typeof window !== 'undefined') drawLettersAtOnce = drawLettersFirst(editor as PlateEditor);
    // An editor can't show a document without any block, which is how a new one arrives.
    if (editor.children.length === 0) editor.tf.insertNodes(createEmptyRichTextValue(), { at: [0] });
    editor.api.onChange();
  }

  function destroy(): void {
    isDestroyed = true;
    stopWaiting();
    drawLettersAtOnce();
    if (YjsEditor.connected(shared)) YjsEditor.disconnect(shared);
    connection?.destroy();
  }

  return { initialize, destroy };
}
