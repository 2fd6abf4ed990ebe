import {
  applyUpdate,
  type Doc,
  decodeStateVector,
  encodeStateAsUpdate,
  encodeStateVector,
  encodeStateVectorFromUpdate,
  mergeUpdates,
  XmlText,
} from 'yjs';
import type { AccountClient } from '#bridge/client/api.ts';
import type { MeetingNotesDebugPayload } from '#bridge/contract/meeting-notes.ts';
import { registerPendingSave } from '#renderer/documents/pending-saves.ts';
import type {
  CollabProvider,
  CollabProviderInput,
  NoteCollabConfig,
} from '#renderer/editor/collab-binding.ts';
import { hasCode } from '#shared/coded-error.ts';
import type { MeetingNotesCollabAck, MeetingNotesCollabBootstrap } from '#shared/notes/meeting-notes.ts';
import { getMeetingNotesDocSnapshot } from '#shared/rich-text/document-snapshot.ts';
import { SHARED_ROOT } from '#shared/rich-text/shared-document.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { type KnownDocument, textOfDocument } from './known-document.ts';

export const MEETING_NOTES_IPC_PROVIDER_TYPE = 'meeting-notes-ipc';

/** Marks what came from the core; it isn't sent back. */
const REMOTE_ORIGIN = Symbol('meeting-notes-remote-origin');

/** A connection or a send that has failed is tried again by itself. */
const RETRY_MS = 5000;

export interface MeetingNotesProviderOptions {
  noteId: string;
  /** Names this copy in the log. */
  instanceId: string;
  localOrigin: NoteCollabConfig['localOrigin'];
  known: KnownDocument;
  api: AccountClient['meetingNotes'];
  onSaveError(error: Error, retry: () => void): void;
  /** Nothing is left that waits to be sent. */
  onSaveSuccess(): void;
  onReadyStateChange(isReady: boolean): void;
  /** The document couldn't be opened, and is asked for again. */
  onRefused(): void;
  onReviewModeChange(reviewMode: boolean): void;
  /** The core has begun with another document, which holds all of this one's text by now. */
  onReplaced(): void;
  /** The note is shown, or its copy kept, so the core's document must not be closed. */
  staysJoined(): boolean;
  /** What the user wrote and the core hasn't taken is lost with this window. */
  describeUnsent(text: RichTextValue): Promise<{ title: string; markdown: string }>;
}

type LogFields = Omit<MeetingNotesDebugPayload, 'event' | 'instanceId' | 'doc'>;

/** Answers whether the core keeps a log; nobody else needs the whole text written out for every letter. */
let isLogged = false;

/**
 * Keeps a window's copy of a note's live document and the core's in step. The core stores it; the provider sees to it that
 * every change made here gets there, also when the note is left, the editor goes or the program ends.
 */
export class MeetingNotesCollabProvider implements CollabProvider {
  readonly type = MEETING_NOTES_IPC_PROVIDER_TYPE;
  readonly document: Doc;
  readonly sharedRoot: XmlText;
  readonly options: MeetingNotesProviderOptions;
  isConnected = false;
  isSynced = false;
  isConnecting = false;
  /** Not yet acknowledged. */
  pendingUpdates: Uint8Array[] = [];
  mainSessionId: string | null = null;
  /**
   * How far the core's document reaches; null until a change made here was acknowledged, so that whoever only reads
   * sends nothing.
   */
  mainStateVector: Uint8Array | null = null;
  localChangeSeq = 0;
  resyncedChangeSeq = -1;
  lastSendFailed = false;
  private readonly api: AccountClient['meetingNotes'];
  private readonly binding: CollabProviderInput;
  private readonly unregisterPendingSave: () => void;
  private cleanupCollabUpdate: (() => void) | null = null;
  private sendLoop: Promise<void> | null = null;
  /** Answers to an earlier connection change nothing any more. */
  private connectionId = 0;
  private reconnectTimer: ReturnType<typeof setTimeout> | undefined;
  private resendTimer: ReturnType<typeof setTimeout> | undefined;
  private isDestroyed = false;
  /** The core has another document than the one that this is a copy of. */
  private isReplaced = false;
  /** The text with which that one goes on. */
  private handedOver: RichTextValue | null = null;

  constructor(input: CollabProviderInput) {
    this.binding = input;
    this.options = input.options as MeetingNotesProviderOptions;
    this.document = input.doc;
    this.sharedRoot = this.document.get(SHARED_ROOT, XmlText);
    this.api = this.options.api;
    this.unregisterPendingSave = registerPendingSave(
      () => this.resync(),
      async () =>
        this.pendingUpdates.length > 0
          ? [await this.options.describeUnsent(textOfDocument(this.document))]
          : [],
    );
  }

  // ── Connection ──────────────────────────────────────────────────────────────────────────────────────────────

  connect(): void {
    if (this.isConnected || this.isConnecting) return;
    this.isConnecting = true;
    const id = ++this.connectionId;
    const { noteId, known } = this.options;
    this.document.on('update', this.handleDocUpdate);
    // Before the request: what comes ahead of its answer is taken over too.
    this.cleanupCollabUpdate = this.api.onCollabUpdate(({ noteId: changed, sessionId, update, revision }) => {
      if (changed !== noteId || (known.sessionId && known.sessionId !== sessionId)) return;
      this.logCollabEvent('collab_update_received', {
        origin: 'main',
        updateBytes: update.length,
        incomingRevision: revision,
      });
      // At once: the editor's own changes are handed over by now, and nobody can type in between.
      applyUpdate(this.document, update, REMOTE_ORIGIN);
      known.add(update);
    });
    this.logCollabEvent('collab_connect_requested');
    this.api.collabConnect(noteId).then(
      (reply) => {
        if (id === this.connectionId) this.join(reply);
        // Left sooner than the document was open: the core took the page in afterwards.
        else this.leave();
      },
      (thrown: unknown) => {
        if (id === this.connectionId) this.handleConnectFailure(toError(thrown));
      },
    );
  }

  private join(reply: MeetingNotesCollabBootstrap): void {
    const { known, onReviewModeChange, onReadyStateChange } = this.options;
    this.isConnecting = false;
    isLogged = reply.isLogged;
    if (known.sessionId && known.sessionId !== reply.sessionId) {
      this.isConnected = true;
      this.isReplaced = true;
      void this.drain();
      return;
    }
    // A copy that is opened again may hold what couldn't be sent before.
    const isAhead = reachesBeyond(this.document, encodeStateVectorFromUpdate(reply.bootstrap));
    const missing = isAhead
      ? encodeStateAsUpdate(this.document, encodeStateVectorFromUpdate(reply.bootstrap))
      : null;
    known.join(reply.sessionId, reply.bootstrap, this.document);
    applyUpdate(this.document, reply.bootstrap, REMOTE_ORIGIN);
    this.mainSessionId = reply.sessionId;
    this.mainStateVector = null;
    if (missing) this.queue(missing);
    this.isConnected = true;
    this.isSynced = true;
    onReviewModeChange(reply.reviewMode);
    onReadyStateChange(true);
    this.binding.onConnect();
    this.binding.onSyncChange(true);
    void this.flushUpdates();
    this.logCollabEvent('collab_connected', {
      origin: 'main-bootstrap',
      updateBytes: reply.bootstrap.length,
      incomingRevision: reply.revision,
      details: { reviewMode: reply.reviewMode, ready: true },
    });
  }

  private handleConnectFailure(error: Error): void {
    this.isConnecting = false;
    this.logCollabEvent('collab_connect_failed', { details: { message: error.message } });
    this.options.onReadyStateChange(false);
    this.binding.onError(error);
    this.disconnect();
    if (hasCode(error, 'note_access_revoked')) return;
    this.options.onRefused();
    // A copy that was open before is written in meanwhile.
    this.document.on('update', this.handleDocUpdate);
    this.reconnectTimer = setTimeout(() => this.connect(), RETRY_MS);
  }

  disconnect(): void {
    const { isConnected, isSynced } = this;
    this.connectionId++;
    clearTimeout(this.reconnectTimer);
    this.isConnecting = false;
    this.isConnected = false;
    this.isSynced = false;
    // Another editor may have joined already.
    if (!this.options.staysJoined()) this.options.onReadyStateChange(false);
    this.cleanupCollabUpdate?.();
    this.cleanupCollabUpdate = null;
    this.document.off('update', this.handleDocUpdate);
    // Its first send goes out before the request below.
    void this.resync();
    if (isConnected) {
      this.leave();
      this.binding.onDisconnect();
    }
    if (isSynced) this.binding.onSyncChange(false);
  }

  private leave(): void {
    if (!this.options.staysJoined()) this.api.collabDisconnect(this.options.noteId).catch(() => {});
  }

  /** What isn't sent by now is still asked for before the window closes. */
  destroy(): void {
    this.isDestroyed = true;
    this.disconnect();
    void (this.sendLoop ?? Promise.resolve()).then(() => this.unregisterOnceSent());
  }

  private unregisterOnceSent(): void {
    if (this.isDestroyed && this.pendingUpdates.length === 0) this.unregisterPendingSave();
  }

  // ── Changes made here ───────────────────────────────────────────────────────────────────────────────────────

  private readonly handleDocUpdate = (update: Uint8Array, origin: unknown): void => {
    const isSent = origin !== REMOTE_ORIGIN;
    this.logCollabEvent('collab_doc_update', {
      origin: this.describeUpdateOrigin(origin),
      updateBytes: update.length,
      sendToMain: isSent,
    });
    if (!isSent) return;
    this.queue(update);
    // Only with the rest of what the user's action changes: the core tidies up what it gets, and a table without its
    // paragraphs would get them twice.
    queueMicrotask(() => void this.flushUpdates());
  };

  private queue(update: Uint8Array): void {
    this.localChangeSeq++;
    this.pendingUpdates.push(update);
  }

  flushUpdates(): Promise<void> {
    return this.isConnected ? this.drain() : Promise.resolve();
  }

  /** Also works when it isn't connected: the core takes the last words of a note that was left. */
  drain(): Promise<void> {
    if (this.sendLoop) return this.sendLoop;
    if (this.pendingUpdates.length === 0 && !this.isReplaced) return Promise.resolve();
    clearTimeout(this.resendTimer);
    this.sendLoop = this.sendQueued().finally(() => {
      this.sendLoop = null;
      this.unregisterOnceSent();
    });
    return this.sendLoop;
  }

  private async sendQueued(): Promise<void> {
    const id = this.connectionId;
    const { noteId, known } = this.options;
    this.lastSendFailed = false;
    let isHealed = false;
    try {
      while (this.pendingUpdates.length > 0 && !this.isReplaced) {
        const count = this.pendingUpdates.length;
        const update = mergeUpdates(this.pendingUpdates);
        const { ack } = await this.api.collabSendUpdate({ noteId, sessionId: known.sessionId, update });
        if (!ack) {
          this.isReplaced = true;
          break;
        }
        this.pendingUpdates.splice(0, count);
        known.add(update);
        this.noteMainState(ack);
        if (this.pendingUpdates.length > 0 || isHealed || !this.isMainBehind()) continue;
        isHealed = true;
        console.warn('[MeetingNotes] Main was missing updates; re-sending.');
        this.pendingUpdates.push(encodeStateAsUpdate(this.document, this.mainStateVector ?? undefined));
      }
      if (this.isReplaced) await this.moveToNewDocument();
    } catch (thrown) {
      this.handleSendFailure(toError(thrown));
      return;
    }
    this.options.onSaveSuccess();
    if (id !== this.connectionId || !this.isConnected) return;
    this.isSynced = true;
    this.binding.onSyncChange(true);
  }

  private handleSendFailure(error: Error): void {
    this.lastSendFailed = true;
    const { isConnected } = this;
    if (isConnected) {
      this.isSynced = false;
      this.binding.onSyncChange(false);
      this.binding.onError(error);
    } else if (hasCode(error, 'note_access_revoked')) {
      // There is nothing left that it could be written into.
      this.pendingUpdates = [];
      this.options.onSaveSuccess();
      return;
    }
    clearTimeout(this.resendTimer);
    this.resendTimer = setTimeout(() => void this.drain(), RETRY_MS);
    // The page is about to say that the note is gone; trying again couldn't help.
    if (hasCode(error, 'note_access_revoked')) return;
    if (!isConnected && hasCode(error, 'transfer_in_progress')) return;
    this.options.onSaveError(error, () => void this.drain());
  }

  /**
   * The core's document was closed, and the one that is open now has a life of its own: joined to this one, the whole
   * text would stand there twice. It gets what it lacks as an ordinary edit.
   */
  private async moveToNewDocument(): Promise<void> {
    const { noteId, known } = this.options;
    let changes: number;
    do {
      changes = this.localChangeSeq;
      const base = this.handedOver ?? known.getStoredText();
      const content = textOfDocument(this.document);
      if (this.pendingUpdates.length > 0 || JSON.stringify(base) !== JSON.stringify(content)) {
        await this.api.userEdit({ noteId, content, base });
      }
      this.handedOver = content;
    } while (changes !== this.localChangeSeq);
    this.pendingUpdates = [];
    this.isReplaced = false;
    this.mainStateVector = null;
    this.options.onReplaced();
  }

  private noteMainState({ sessionId, stateVector }: MeetingNotesCollabAck): void {
    this.mainStateVector = sessionId === this.mainSessionId ? stateVector : null;
  }

  private isMainBehind(): boolean {
    return this.mainStateVector !== null && reachesBeyond(this.document, this.mainStateVector);
  }

  /**
   * The closing pass: sends everything that the core may lack, deletions included, which no state vector shows. What it
   * has already changes nothing.
   */
  async resync(): Promise<void> {
    if (this.resyncedChangeSeq === this.localChangeSeq && this.pendingUpdates.length === 0) return;
    if (!this.mainStateVector) {
      await this.drain();
      return;
    }
    const changes = this.localChangeSeq;
    this.pendingUpdates.push(encodeStateAsUpdate(this.document, this.mainStateVector));
    await this.drain();
    if (!this.lastSendFailed && this.pendingUpdates.length === 0) this.resyncedChangeSeq = changes;
  }

  // ── Log ─────────────────────────────────────────────────────────────────────────────────────────────────────

  private describeUpdateOrigin(origin: unknown): string {
    if (origin === this.options.localOrigin) return `renderer-local:${this.options.instanceId}`;
    return origin === REMOTE_ORIGIN ? 'main-remote' : 'unknown';
  }

  private logCollabEvent(event: string, fields?: LogFields): void {
    logCollabEvent(this.options, this.document, event, fields);
  }
}

export function logCollabEvent(
  { api, noteId, instanceId }: Pick<MeetingNotesProviderOptions, 'api' | 'noteId' | 'instanceId'>,
  document: Doc,
  event: string,
  fields: LogFields = {},
): void {
  if (!isLogged) return;
  const doc = getMeetingNotesDocSnapshot(document, document.get(SHARED_ROOT, XmlText));
  api.debugLogCollabEvent({ noteId, payload: { event, instanceId, ...fields, doc } }).catch(() => {});
}

/** Whether somebody's changes in the document go further than the state vector tells. */
function reachesBeyond(doc: Doc, stateVector: Uint8Array): boolean {
  const reached = decodeStateVector(stateVector);
  const own = decodeStateVector(encodeStateVector(doc));
  return [...own].some(([client, clock]) => (reached.get(client) ?? 0) < clock);
}

const toError = (thrown: unknown) => (thrown instanceof Error ? thrown : new Error(String(thrown)));
