import { AsyncLocalStorage } from 'node:async_hooks';
import { YjsEditor } from '@slate-yjs/core';
import type { SlateEditor } from 'platejs';
import { applyUpdate, Doc, mergeUpdates, XmlText } from 'yjs';
import type {
  EventName,
  EventPayload,
  OperationArguments,
  OperationName,
  OperationResult,
} from '#bridge/contract/contract.ts';
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { runOperation } from '#bridge/server/registry.ts';
import type { MeetingNotesCollabUpdate } from '#shared/notes/meeting-notes.ts';
import { createSharedDocumentPlugin, SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import { type RichTextValue, serializeRichTextContentIdentity } from '#shared/rich-text/value.ts';
import { createHeadlessEditor } from './editor/editor-kit.ts';
import { setupMeetingNotesHandlers } from './operations.ts';

const REMOTE = Symbol('from the core');

/** Answers windows in a program without any AI. */
export function serveTestWindows(): void {
  setupMeetingNotesHandlers(() => {
    throw new Error('Nobody writes along here');
  });
}

/** For tests and measurements: an editor that takes part in a note's live document as a window does, but isn't seen. */
export class TestWindow implements Sender {
  static readonly open = new Set<TestWindow>();
  static #count = 0;

  readonly id = ++TestWindow.#count;
  readonly noteId: string;
  readonly doc = new Doc();
  readonly editor: SlateEditor;
  readonly told: [event: string, payload: unknown][] = [];
  /** While set, updates stay here; taking one out loses it. */
  held: Uint8Array[] | undefined;
  /** Its calls belong to the account in which it was opened. */
  readonly #inAccount = AsyncLocalStorage.snapshot();
  #waiting: Uint8Array[] = [];
  #sending = Promise.resolve();
  #isSending = false;

  constructor(noteId: string) {
    this.noteId = noteId;
    const root = this.doc.get(SHARED_ROOT, XmlText);
    const shared = { localOrigin: this };
    this.editor = createHeadlessEditor([createSharedDocumentPlugin(root, shared)]);
    TestWindow.open.add(this);
    connectPages({ all: () => TestWindow.open, main: () => [...TestWindow.open][0] ?? null });
  }

  static async join(noteId: string): Promise<TestWindow> {
    const window = new TestWindow(noteId);
    const { bootstrap } = await window.call('meetingNotes:collabConnect', noteId);
    applyUpdate(window.doc, bootstrap, REMOTE);
    YjsEditor.connect(window.editor as unknown as YjsEditor);
    window.doc.on('update', (update, origin) => {
      if (origin === REMOTE) return;
      if (window.held) window.held.push(update);
      else window.#waiting.push(update);
      if (window.#isSending) return;
      window.#sending = window.#send();
      window.#sending.catch(() => {});
    });
    return window;
  }

  get text(): string[] {
    return this.editor.children.map((_, index) => this.editor.api.string([index]));
  }

  get value(): RichTextValue {
    return this.editor.children as unknown as RichTextValue;
  }

  type(text: string, block = 0): void {
    this.editor.tf.insertText(text, { at: this.editor.api.end([block]) as never });
  }

  async call<N extends OperationName>(name: N, ...args: OperationArguments<N>): Promise<OperationResult<N>> {
    return (await this.#inAccount(() => runOperation({ sender: this }, name, args))) as OperationResult<N>;
  }

  /** Settles when the core has everything; fails when it refused something. */
  async sent(): Promise<void> {
    // The editor hands its changes over after the running code.
    await new Promise((resolve) => setImmediate(resolve));
    await this.#sending;
  }

  isDestroyed(): boolean {
    return !TestWindow.open.has(this);
  }

  send<N extends EventName>(event: N, payload: EventPayload<N>): void {
    this.told.push([event, payload]);
    if (event !== 'meetingNotes:collabUpdate') return;
    const { noteId, update } = payload as MeetingNotesCollabUpdate;
    // As over the bridge: not while the core is still in the middle of the change.
    if (noteId === this.noteId) setImmediate(() => applyUpdate(this.doc, update, REMOTE));
  }

  async leave(): Promise<void> {
    await this.sent();
    await this.call('meetingNotes:collabDisconnect', this.noteId);
    TestWindow.open.delete(this);
  }

  async #send(): Promise<void> {
    this.#isSending = true;
    try {
      while (this.#waiting.length > 0) {
        const update = mergeUpdates(this.#waiting.splice(0));
        await this.call('meetingNotes:collabSendUpdate', { noteId: this.noteId, update });
      }
    } finally {
      this.#isSending = false;
    }
  }
}

/** The same text for all that show the same. */
export function shownIn({ value }: { value: RichTextValue }): string {
  return value.map((block) => `${block.id} ${serializeRichTextContentIdentity([block])}`).join('\n');
}
