import { setImmediate } from 'node:timers/promises';
import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import { findPage, safeSend } from '#bridge/server/events.ts';
import { readNoteBody, readOtherNoteBodies } from '#main/notes/components/note-body.ts';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import { failureDetails } from '#shared/coded-error.ts';
import type {
  AiSuggestionFeedback,
  MeetingNotesCollabAck,
  MeetingNotesCollabBootstrap,
} from '#shared/notes/meeting-notes.ts';
import { parseStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import type { MeetingNotesCollabOrigin, MeetingNotesCollabSession } from './collab-session.ts';
import { isMeetingNotesLogOn, logMeetingNotesMainCollabEvent } from './debug-log.ts';
import { DocumentSaver } from './document-saver.ts';
import { storedTextOf } from './stored-body.ts';
import {
  digestOf,
  readDocumentOrigin,
  readDocumentToJoin,
  readStoredDocument,
  type StoredDocument,
  type StoredText,
  textsSeenBy,
} from './stored-document.ts';
import { SuggestionReviews } from './suggestion-reviews.ts';

export type MeetingNotesEvent = EventName & `meetingNotes:${string}`;

/** What one open note needs of the service that keeps it. */
export interface SessionOwner {
  /** Events carry it, so that windows of another account don't take them for theirs. */
  readonly account: { accountId?: string | null };
  tellMainWindow<N extends MeetingNotesEvent>(event: N, payload: EventPayload<N>): void;
  /** Answers the text as it is stored now. */
  store(noteId: string, content: RichTextValue, document: StoredDocument): Promise<string>;
  mayWorkLater(error: unknown): boolean;
}

/** A note that is open: its live document, and all that happens when somebody changes that. */
export class MeetingNotesSession {
  readonly noteId: string;
  readonly collab: MeetingNotesCollabSession;
  readonly saver: DocumentSaver;
  readonly reviews: SuggestionReviews;
  /** The AI is at work in it. */
  isProcessing = false;
  abortController: AbortController | null = null;
  /** When somebody last did something in it. */
  lastUpdate = Date.now();
  /** Whether edits of the AI come as suggestions. */
  reviewMode = true;
  readonly #owner: SessionOwner;
  /** What this session has read from the store or written there last. */
  #storedText: string;
  /** Of the note's other texts those that this one holds already. */
  #otherBodies = '';
  /** While text comes from the store: nobody needs to store that again. */
  #isTakingOver = false;

  static async open(noteId: string, stored: StoredText, owner: SessionOwner): Promise<MeetingNotesSession> {
    // An editor takes a while to load, and the program's first window shall not wait for that.
    const { MeetingNotesCollabSession } = await import('./collab-session.ts');
    // Whoever asked to read the text meanwhile gets it first.
    await setImmediate();
    let session: MeetingNotesSession | undefined;
    const storedText = stored.text ?? '';
    const collab = await MeetingNotesCollabSession.create(
      noteId,
      parseStoredRichText(storedText),
      (...update) => session?.handleUpdate(...update),
      readStoredDocument(stored),
    );
    session = new MeetingNotesSession(collab, storedText, owner);
    return session;
  }

  private constructor(collab: MeetingNotesCollabSession, storedText: string, owner: SessionOwner) {
    this.noteId = collab.noteId;
    this.collab = collab;
    this.#owner = owner;
    this.#storedText = storedText;
    collab.rememberText(storedText, collab.value);
    this.reviews = new SuggestionReviews(collab);
    this.saver = new DocumentSaver({
      read: () => collab.value,
      write: async (value) => {
        this.#storedText = await owner.store(this.noteId, value, collab.stored);
        collab.rememberText(this.#storedText, value);
      },
      mayWorkLater: (error) => owner.mayWorkLater(error),
      onFailed: (error) => {
        console.error('[MeetingNotes] Failed to autosave session:', error);
        owner.tellMainWindow('meetingNotes:saveFailed', {
          noteId: this.noteId,
          ...failureDetails(error),
        });
      },
    });
    this.#log('session_initialized', { reviewMode: true, revision: collab.revision });
  }

  // ── Windows ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** Some window shows it. */
  get isShown(): boolean {
    return [...this.collab.connectedRendererIds].some((id) => findPage(id) !== undefined);
  }

  connectRenderer(senderId: number): MeetingNotesCollabBootstrap {
    const { noteId, collab, reviewMode } = this;
    const bootstrap = collab.connectRenderer(senderId);
    const { revision } = collab;
    this.#log('renderer_connected', {
      senderId,
      revision,
      bootstrapBytes: bootstrap.length,
      connectedRenderers: collab.connectedRendererIds.size,
      reviewMode,
    });
    const isLogged = isMeetingNotesLogOn();
    return { noteId, sessionId: collab.id, bootstrap, revision, reviewMode, isLogged };
  }

  disconnectRenderer(senderId: number): void {
    const { collab } = this;
    collab.disconnectRenderer(senderId);
    const connectedRenderers = collab.connectedRendererIds.size;
    this.#log('renderer_disconnected', { senderId, revision: collab.revision, connectedRenderers });
  }

  applyRendererUpdate(senderId: number, update: Uint8Array): MeetingNotesCollabAck {
    const { collab } = this;
    const details = { senderId, updateBytes: update.length, revisionBeforeApply: collab.revision };
    this.#log('renderer_update_received', details);
    const wasMissingUpdates = collab.isMissingUpdates;
    const ack = collab.applyRendererUpdate(senderId, update);
    if (collab.isMissingUpdates !== wasMissingUpdates) {
      trackDiagnosticEvent(wasMissingUpdates ? 'note_collab_gap_healed' : 'note_collab_gap_detected');
    }
    return ack;
  }

  /** Runs inside whatever has changed the document. */
  private handleUpdate(
    update: Uint8Array,
    origin: MeetingNotesCollabOrigin | undefined,
    revision: number,
  ): void {
    this.lastUpdate = Date.now();
    if (!this.#isTakingOver) this.saver.schedule();
    const skipSenderId = origin?.type === 'renderer' ? origin.senderId : undefined;
    const recipientCount = this.#broadcast(update, revision, skipSenderId);
    const details = { revision, updateBytes: update.length };
    this.#log('broadcast_update', { ...details, skipSenderId, recipientCount });
    const author = origin?.type === 'renderer' ? `renderer:${origin.senderId}` : `main:${origin?.source}`;
    const connectedRenderers = this.collab.connectedRendererIds.size;
    this.#log('doc_update', { ...details, origin: origin ? author : 'unknown', connectedRenderers });
    if (this.reviews.synchronize()) this.#tellSuggestions();
  }

  /** Answers how many windows it went to. */
  #broadcast(update: Uint8Array, revision: number, skipSenderId: number | undefined): number {
    const connected = this.collab.connectedRendererIds;
    const payload = {
      ...this.#owner.account,
      noteId: this.noteId,
      sessionId: this.collab.id,
      update,
      revision,
    };
    let recipients = 0;
    for (const id of connected) {
      if (id === skipSenderId) continue;
      const page = findPage(id);
      // One whose page is gone without a word doesn't come back under its old name.
      if (!page) connected.delete(id);
      else if (safeSend(page, 'meetingNotes:collabUpdate', payload)) recipients += 1;
    }
    return recipients;
  }

  // ── Suggestions of the AI ───────────────────────────────────────────────────────────────────────────────────

  review(decide: (suggestions: MeetingNotesCollabSession['tools']['suggestions']) => AiSuggestionFeedback[]) {
    const feedback = decide(this.collab.tools.suggestions);
    this.collab.flushEditorChanges();
    this.announceSuggestions();
    return feedback;
  }

  announceSuggestions(): void {
    this.reviews.synchronize();
    this.#tellSuggestions();
  }

  #tellSuggestions(): void {
    const { noteId, collab, reviews } = this;
    const payload = { noteId, revision: collab.revision, suggestions: reviews.views() };
    this.#owner.tellMainWindow('meetingNotes:suggestionsChanged', payload);
  }

  // ── What another device wrote ───────────────────────────────────────────────────────────────────────────────

  /** What others wrote before they had the text that the note shows. Theirs stays, for whoever still writes into it. */
  async takeOverOtherBodies(): Promise<void> {
    const others = await readOtherNoteBodies(this.noteId);
    const known = others.map(({ updated_hlc }) => updated_hlc).join();
    if (known === this.#otherBodies) return;
    const documents = await Promise.all(others.map((body) => readDocumentToJoin(storedTextOf(body))));
    await this.takeOverDocuments(documents.filter((document) => document !== undefined));
    this.#otherBodies = known;
  }

  /** A text that others wrote elsewhere only while nobody writes here: else this one wins, and its next save overwrites it. */
  async takeOverStoredText(): Promise<void> {
    await this.takeOverOtherBodies();
    const { collab, saver, reviews } = this;
    const { revision } = collab;
    const body = await readNoteBody(this.noteId);
    const text = body?.content_text ?? '';
    if (!body || text === this.#storedText) return;
    const stored = storedTextOf(body);
    const document = await readDocumentToJoin(stored);
    if (document && (await this.takeOverDocuments([document]))) {
      collab.rememberText(text, parseStoredRichText(text));
      return;
    }
    if (!document && (await this.takeOverBeginning(stored))) return;
    const seen = textsSeenBy(stored, document);
    // Who wrote it hasn't had what was written here last.
    if (document || (seen.length > 0 && !seen.includes(digestOf(this.#storedText)))) {
      const value = parseStoredRichText(text);
      collab.leaveOrigin();
      return this.takeOverText(value, collab.findBase(value, seen), stored);
    }
    if (collab.revision !== revision || saver.isUnsaved || this.isProcessing || reviews.isPending) return;
    this.#isTakingOver = true;
    try {
      collab.setContent(parseStoredRichText(text));
      collab.leaveOrigin();
      collab.rememberText(text, collab.value);
    } finally {
      this.#isTakingOver = false;
    }
    this.#storedText = text;
    saver.markStored();
    if (collab.revision === revision) return;
    console.log(`[MeetingNotes] Applied stored content into live session (note=${this.noteId})`);
  }

  /**
   * Takes in what somebody has made of `base` outside of every window, and what the store may hold already. Settles when it is
   * stored.
   */
  async takeOverText(text: RichTextValue, base: RichTextValue, stored?: StoredText): Promise<void> {
    this.collab.joinContent(text, base);
    if (stored) this.collab.rememberText(stored.text, text);
    await this.#storeBeside();
  }

  /**
   * Takes in what was written into this document on other computers. False when none of it was. Settles when the store has
   * all of it.
   */
  async takeOverDocuments(documents: readonly StoredDocument[]): Promise<boolean> {
    const joined = documents.filter((document) => this.collab.joinDocument(document));
    if (joined.length > 0) await this.#storeBeside();
    return joined.length > 0;
  }

  /**
   * Two people open a new note at the same moment, and the other one's empty text comes in place of this one's: with it, this
   * document has begun as well. False for any other text.
   */
  async takeOverBeginning({ text, metadata }: StoredText): Promise<boolean> {
    const isUntouched = readDocumentOrigin(metadata) === undefined;
    if (!isUntouched || !this.collab.beganWith(parseStoredRichText(text))) return false;
    await this.#storeBeside();
    return true;
  }

  /** The store may hold this text already, or one that others have written. */
  async #storeBeside(): Promise<void> {
    this.lastUpdate = Date.now();
    await this.saver.flush(async () => {
      this.#storedText = (await readNoteBody(this.noteId))?.content_text ?? '';
      return parseStoredRichText(this.#storedText);
    });
  }

  close(): void {
    this.saver.pause();
    this.collab.destroy();
  }

  #log(event: string, details: Record<string, unknown>): void {
    const { noteId, collab } = this;
    logMeetingNotesMainCollabEvent({
      event,
      noteId,
      details,
      doc: () => collab.getSnapshot(),
      ...(event !== 'broadcast_update' && { editor: () => collab.value }),
    });
  }
}
