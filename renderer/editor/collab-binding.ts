import { withYHistory, YHistoryEditor, YjsEditor } from '@slate-yjs/core';
import type { SlateEditor } from 'platejs';
import { createPlatePlugin } from 'platejs/react';
import { type Doc, XmlText } from 'yjs';
import { createSharedDocumentPlugin, SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import { createEmptyRichTextValue } from '#shared/rich-text/value.ts';

/** Binds an editor to a document that others write in at the same time. */
export interface NoteCollabConfig {
  /** Marks the changes made in this editor. */
  localOrigin: { type: 'renderer'; accountId?: string; noteId: string; instanceId: string };
  provider: { type: string; options: unknown };
  doc: Doc;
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

const FIRST_SYNC_TIMEOUT_MS = 5000;

/** Undo takes back only what was written here. */
const SharedUndoPlugin = createPlatePlugin({
  key: 'sharedUndo',
  extendEditor: ({ editor }) => withYHistory(editor as never) as never,
});

export function createCollabPlugins({ doc, localOrigin }: NoteCollabConfig) {
  return [
    createSharedDocumentPlugin(doc.get(SHARED_ROOT, XmlText), { localOrigin, tidiesForOthers: false }),
    SharedUndoPlugin,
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
  let isDestroyed = false;

  async function initialize(): Promise<void> {
    const ProviderClass = providerClasses.get(provider.type);
    if (!ProviderClass) throw new Error(`no collaboration provider "${provider.type}"`);
    await new Promise<void>((resolve) => {
      const timeout = setTimeout(resolve, FIRST_SYNC_TIMEOUT_MS);
      connection = new ProviderClass({
        doc,
        options: provider.options as never,
        onConnect: () => {},
        onDisconnect: () => {},
        onError: (error) => console.error('[NoteEditor] The shared document has a problem:', error),
        onSyncChange: (isSynced) => {
          if (!isSynced) return;
          clearTimeout(timeout);
          resolve();
        },
      });
      connection.connect();
    });
    if (isDestroyed) return;
    YjsEditor.connect(shared);
    // An editor can't show a document without any block, which is how a new one arrives.
    if (editor.children.length === 0 && connection?.isSynced)
      editor.tf.insertNodes(createEmptyRichTextValue(), { at: [0] });
    editor.api.onChange();
  }

  function destroy(): void {
    isDestroyed = true;
    if (YjsEditor.connected(shared)) YjsEditor.disconnect(shared);
    connection?.destroy();
  }

  return { initialize, destroy };
}
