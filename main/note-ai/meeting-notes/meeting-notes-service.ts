import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import { findPage, runForNoPage, safeSend, sendToMainWindow } from '#bridge/server/events.ts';
import { assertNoteWorkNotReserved } from '#main/accounts/transfer-reservations.ts';
import { assertNoteAccessible } from '#main/database/access-filters.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { trackDiagnosticEvent } from '#main/telemetry/analytics.ts';
import { captureErrorOncePerWindow } from '#main/telemetry/error-reports.ts';
import type {
  AiSuggestionFeedback,
  AiSuggestionView,
  MeetingNotesAutoFillStatus,
  MeetingNotesCollabAck,
  MeetingNotesCollabBootstrap,
  MeetingNotesStatus,
} from '#shared/notes/meeting-notes.ts';
import { parseStoredRichText, serializeStoredRichText } from '#shared/rich-text/stored.ts';
import type { RichTextNode, RichTextValue } from '#shared/rich-text/value.ts';
import { AutoFill } from './auto-fill.ts';
import type { MeetingNotesCollabOrigin, MeetingNotesCollabSession } from './collab-session.ts';
import { SESSION_EVICTION_MS, STORE_RECONCILE_QUIET_MS } from './constants.ts';
import { logMeetingNotesMainCollabEvent } from './debug-log.ts';
import { DocumentSaver } from './document-saver.ts';
import { openStoredBody, readStoredBody, writeStoredBody } from './stored-body.ts';
import { SuggestionReviews } from './suggestion-reviews.ts';

export interface MeetingNotesSession {
  readonly collab: MeetingNotesCollabSession;
  readonly saver: DocumentSaver;
  readonly reviews: SuggestionReviews;
  /** The AI is at work in it. */
  isProcessing: boolean;
  abortController: AbortController | null;
  /** When somebody last did something in it. */
  lastUpdate: number;
  /** Whether edits of the AI come as suggestions. */
  reviewMode: boolean;
  /** The text in the store that this session has read or written last. */
  storedText: string;
  /** While text from the store is taken over: nobody needs to store that again. */
  isTakingOver: boolean;
}

/**
 * The live documents of the notes in one store. While one is open, it holds the note's text: windows and the AI change
 * it, and it is stored a moment later.
 */
export class MeetingNotesService {
  readonly accountContext: AccountOperationContext | undefined;
  readonly sessions = new Map<string, MeetingNotesSession>();
  readonly autoFill = new AutoFill(this);
  readonly #openings = new Map<string, Promise<void>>();
  /** Whole texts on their way into the store without a session. */
  readonly #directSaves = new Map<string, Promise<unknown>>();
  readonly #notesInTransfer = new Set<string>();
  #reconcileTimer: NodeJS.Timeout | undefined;
  #reconciling: Promise<void> | undefined;
  #isClosing = false;

  constructor(accountContext?: AccountOperationContext) {
    this.accountContext = accountContext;
  }

  // ── Opening ─────────────────────────────────────────────────────────────────────────────────────────────────

  hasSession(noteId: string): boolean {
    return this.sessions.has(noteId);
  }

  async ensureSession(noteId: string): Promise<MeetingNotesSession> {
    await this.#run(() => assertNoteAccessible(noteId));
    if (!this.sessions.has(noteId)) {
      const opening = this.#openings.get(noteId) ?? this.#run(() => this.#open(noteId));
      this.#openings.set(noteId, opening);
      try {
        await opening;
      } finally {
        if (this.#openings.get(noteId) === opening) this.#openings.delete(noteId);
      }
    }
    const session = this.sessions.get(noteId);
    if (!session) throw new Error(`Missing meeting notes session for note ${noteId}`);
    return session;
  }

  async #open(noteId: string): Promise<void> {
    // An editor takes a while to load, and the first window shall not wait for that.
    const { MeetingNotesCollabSession } = await import('./collab-session.ts');
    const storedText = await openStoredBody(noteId);
    const collab = await MeetingNotesCollabSession.create(
      noteId,
      parseStoredRichText(storedText),
      (update, origin, revision) => this.#handleUpdate(noteId, update, origin, revision),
    );
    const saver = new DocumentSaver({
      read: () => collab.value,
      write: (value) => this.#run(() => this.#store(noteId, value)),
      // A note that comes back out of the trash is looked at again then.
      mayWorkLater: (error) => !this.#isClosing && !isNoteGone(error),
      onFailed: (error) => {
        console.error('[MeetingNotes] Failed to autosave session:', error);
        this.#tellMainWindow('meetingNotes:saveFailed', { noteId });
      },
    });
    const session: MeetingNotesSession = {
      collab,
      saver,
      reviews: new SuggestionReviews(collab),
      isProcessing: false,
      abortController: null,
      lastUpdate: Date.now(),
      reviewMode: true,
      storedText,
      isTakingOver: false,
    };
    this.sessions.set(noteId, session);
    this.#log(session, 'session_initialized', { reviewMode: true, revision: collab.revision });
  }

  // ── Windows ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** Also during a transfer: it can be read. */
  async connectRenderer(noteId: string, senderId: number): Promise<MeetingNotesCollabBootstrap> {
    const session = await this.ensureSession(noteId);
    const { collab, reviewMode } = session;
    const bootstrap = collab.connectRenderer(senderId);
    const { revision } = collab;
    const connectedRenderers = collab.connectedRendererIds.size;
    const details = { senderId, revision, bootstrapBytes: bootstrap.length, connectedRenderers, reviewMode };
    this.#log(session, 'renderer_connected', details);
    return { noteId, sessionId: collab.id, bootstrap, revision, reviewMode };
  }

  async disconnectRenderer(noteId: string, senderId: number): Promise<void> {
    const session = this.sessions.get(noteId);
    if (!session) return;
    const { collab } = session;
    collab.disconnectRenderer(senderId);
    const connectedRenderers = collab.connectedRendererIds.size;
    this.#log(session, 'renderer_disconnected', { senderId, revision: collab.revision, connectedRenderers });
    await this.maybeCleanupSession(noteId).catch((error) =>
      console.error('[MeetingNotes] Failed to cleanup session:', error),
    );
  }

  async applyRendererUpdate(
    noteId: string,
    senderId: number,
    update: Uint8Array,
  ): Promise<MeetingNotesCollabAck | null> {
    await this.assertEditorWritable(noteId);
    const session = await this.ensureSession(noteId);
    this.#assertTakesEdits(noteId);
    const { collab } = session;
    const details = { senderId, updateBytes: update.length, revisionBeforeApply: collab.revision };
    this.#log(session, 'renderer_update_received', details);
    const wasMissingUpdates = collab.isMissingUpdates;
    const ack = collab.applyRendererUpdate(senderId, update);
    if (collab.isMissingUpdates !== wasMissingUpdates) {
      trackDiagnosticEvent(wasMissingUpdates ? 'note_collab_gap_healed' : 'note_collab_gap_detected');
    }
    return ack;
  }

  /** Fails for a note that the account has lost, that is on its way into another one, or whose account is closing. */
  async assertEditorWritable(noteId: string): Promise<void> {
    await this.#run(async () => {
      await assertNoteAccessible(noteId);
      this.assertNotPreparingTransfer(noteId);
      await assertNoteWorkNotReserved(noteId);
    });
    this.#assertTakesEdits(noteId);
  }

  assertNotPreparingTransfer(noteId: string): void {
    if (this.#notesInTransfer.has(noteId)) throw new Error('transfer_in_progress');
  }

  #assertTakesEdits(noteId: string): void {
    this.assertNotPreparingTransfer(noteId);
    if (this.#isClosing) throw new Error('Account editor is closing');
  }

  /** Runs inside whatever has changed the document. */
  #handleUpdate(
    noteId: string,
    update: Uint8Array,
    origin: MeetingNotesCollabOrigin | undefined,
    revision: number,
  ): void {
    const session = this.sessions.get(noteId);
    if (!session) return;
    session.lastUpdate = Date.now();
    if (!session.isTakingOver) session.saver.schedule();
    const skipSenderId = origin?.type === 'renderer' ? origin.senderId : undefined;
    const connected = session.collab.connectedRendererIds;
    for (const id of connected) {
      if (id === skipSenderId) continue;
      const page = findPage(id);
      if (page) safeSend(page, 'meetingNotes:collabUpdate', { ...this.#account, noteId, update, revision });
      // Its page is gone and didn't say so.
      else connected.delete(id);
    }
    const details = { revision, updateBytes: update.length };
    const recipientCount =
      connected.size - (skipSenderId !== undefined && connected.has(skipSenderId) ? 1 : 0);
    this.#log(session, 'broadcast_update', { ...details, skipSenderId, recipientCount });
    const author =
      origin && (origin.type === 'renderer' ? `renderer:${origin.senderId}` : `main:${origin.source}`);
    const connectedRenderers = connected.size;
    this.#log(session, 'doc_update', { ...details, origin: author ?? 'unknown', connectedRenderers });
    if (session.reviews.synchronize()) this.#tellSuggestions(noteId, session);
  }

  // ── Reading and writing as a whole ──────────────────────────────────────────────────────────────────────────

  async getContent(noteId: string): Promise<RichTextValue> {
    const session = this.sessions.get(noteId);
    if (session) return session.collab.getContent();
    return this.#run(async () => parseStoredRichText((await readStoredBody(noteId))?.content_text));
  }

  /** Settles when the text is stored. */
  async saveUserEdit(noteId: string, content: RichTextValue): Promise<void> {
    await this.assertEditorWritable(noteId);
    const session = this.sessions.get(noteId);
    if (!session) {
      await this.#saveDirectly(noteId, content);
      return;
    }
    session.collab.setContent(content);
    session.lastUpdate = Date.now();
    await session.saver.flush();
  }

  /** Adds blocks at the end; the separator goes between only when something stands there. Settles when they are stored. */
  async appendUserContent(
    noteId: string,
    blocks: readonly RichTextNode[],
    { separator = [] }: { separator?: readonly RichTextNode[] } = {},
  ): Promise<void> {
    await this.assertEditorWritable(noteId);
    const session = await this.ensureSession(noteId);
    this.#assertTakesEdits(noteId);
    session.collab.append(blocks, separator);
    await session.saver.flush();
  }

  /** One after the other, so that the last one stays. */
  async #saveDirectly(noteId: string, content: RichTextValue): Promise<void> {
    const earlier = this.#directSaves.get(noteId);
    const save = (async () => {
      await earlier?.catch(() => {});
      await this.#run(() => this.#store(noteId, content));
    })();
    this.#directSaves.set(noteId, save);
    try {
      await save;
    } finally {
      if (this.#directSaves.get(noteId) === save) this.#directSaves.delete(noteId);
    }
  }

  async #store(noteId: string, content: RichTextValue): Promise<void> {
    await assertNoteAccessible(noteId);
    const text = serializeStoredRichText(content);
    const session = this.sessions.get(noteId);
    const updatedAt = await writeStoredBody(noteId, text);
    if (session) session.storedText = text;
    if (updatedAt) this.#tellMainWindow('meetingNotes:saved', { noteId, updatedAt });
  }

  // ── Saving ──────────────────────────────────────────────────────────────────────────────────────────────────

  async flushSessionSave(noteId: string): Promise<void> {
    await this.sessions.get(noteId)?.saver.flush();
  }

  /** Settles when the store holds what the note says now. */
  async flushNote(noteId: string): Promise<void> {
    await this.#directSaves.get(noteId);
    await this.flushSessionSave(noteId);
  }

  /** A window tries again after a failed save. Events tell what came of it. */
  async flushPendingSave(noteId: string): Promise<void> {
    try {
      await this.flushSessionSave(noteId);
    } catch (error) {
      console.error('[MeetingNotes] Failed to flush pending save:', error);
      this.#tellMainWindow('meetingNotes:saveFailed', { noteId });
    }
  }

  /** Answers the documents that can't be stored now. They stay open, and edits go on. */
  async saveAll(): Promise<{ noteId: string; content: RichTextValue; error: unknown }[]> {
    await Promise.allSettled(this.#directSaves.values());
    const failures = [];
    for (const [noteId, { saver, collab }] of this.sessions) {
      try {
        await saver.flush();
      } catch (error) {
        // Whoever deleted it didn't want its last words; they must not keep an account from closing.
        if (isNoteGone(error)) continue;
        console.error('[MeetingNotes] Failed to save an open document:', error);
        failures.push({ noteId, content: collab.getContent(), error });
      }
    }
    return failures;
  }

  /** For the end of the program or of an account: takes no more edits, ends the AI's work and stores everything. */
  async flushAllPendingSaves({ strict = false } = {}): Promise<void> {
    this.#isClosing = true;
    clearTimeout(this.#reconcileTimer);
    for (const session of this.sessions.values()) session.abortController?.abort();
    const failures = await this.saveAll();
    if (!strict || failures.length === 0) return;
    // Nothing is closed then, so the notes must go on as before.
    this.#isClosing = false;
    for (const { saver } of this.sessions.values()) saver.resume();
    throw new AggregateError(
      failures.map(({ error }) => error),
      'Could not save all account editor sessions',
    );
  }

  /** Fails, and closes nothing, while a text can't be stored. */
  async dispose(): Promise<void> {
    await Promise.allSettled(this.#openings.values());
    await this.flushAllPendingSaves({ strict: true });
    for (const noteId of [...this.sessions.keys()]) this.#close(noteId);
  }

  // ── What changed in the store ───────────────────────────────────────────────────────────────────────────────

  /** Another device may have changed a note that is open here. */
  onStoredNoteComponentsChanged(): void {
    if (this.#isClosing || this.sessions.size === 0) return;
    clearTimeout(this.#reconcileTimer);
    this.#reconcileTimer = setTimeout(() => {
      const earlier = this.#reconciling;
      this.#reconciling = (async () => {
        await earlier;
        for (const [noteId, session] of [...this.sessions]) await this.#reconcile(noteId, session);
      })();
    }, STORE_RECONCILE_QUIET_MS);
  }

  async #reconcile(noteId: string, session: MeetingNotesSession): Promise<void> {
    try {
      await this.#run(async () => {
        try {
          await assertNoteAccessible(noteId);
        } catch {
          session.abortController?.abort();
          session.saver.pause();
          return;
        }
        session.saver.resume();
        await this.#takeOverStoredText(noteId, session);
      });
    } catch (error) {
      console.error(
        `[MeetingNotes] Failed to reconcile session with stored content (note=${noteId}):`,
        error,
      );
      const { name, message } = error as Error;
      captureErrorOncePerWindow(`meeting-notes-reconcile:${name}:${message}`, error as Error, {
        operation: 'meeting_notes_store_reconcile',
      });
    }
  }

  /** Only while nobody here is writing: else this document wins, and its next save overwrites the store. */
  async #takeOverStoredText(noteId: string, session: MeetingNotesSession): Promise<void> {
    const { collab, saver, reviews } = session;
    const isProducing = () => saver.isUnsaved || session.isProcessing || reviews.isPending;
    if (isProducing()) return;
    const { revision } = collab;
    const body = await readStoredBody(noteId);
    const text = body?.content_text ?? '';
    if (!body || text === session.storedText) return;
    if (collab.revision !== revision || isProducing() || this.sessions.get(noteId) !== session) return;
    session.isTakingOver = true;
    try {
      collab.setContent(parseStoredRichText(text));
    } finally {
      session.isTakingOver = false;
    }
    session.storedText = text;
    saver.markStored();
    if (collab.revision !== revision) {
      console.log(`[MeetingNotes] Applied stored content into live session (note=${noteId})`);
    }
  }

  // ── Suggestions of the AI ───────────────────────────────────────────────────────────────────────────────────

  getSuggestions(noteId: string): AiSuggestionView[] {
    this.syncSuggestionMetadata(noteId);
    return this.serializeSuggestions(noteId);
  }

  serializeSuggestions(noteId: string): AiSuggestionView[] {
    return this.sessions.get(noteId)?.reviews.views() ?? [];
  }

  /** Tells whether anything is new. */
  syncSuggestionMetadata(noteId: string): boolean {
    return this.sessions.get(noteId)?.reviews.synchronize() ?? false;
  }

  emitSuggestionsChanged(noteId: string): void {
    const session = this.sessions.get(noteId);
    if (!session) return;
    session.reviews.synchronize();
    this.#tellSuggestions(noteId, session);
  }

  acceptSuggestionById(noteId: string, suggestionId: string): AiSuggestionFeedback | null {
    return this.#review(noteId, ({ tools }) => tools.suggestions.accept(suggestionId))[0] ?? null;
  }

  /** Empty when the user has changed what was suggested: that stays. */
  rejectSuggestionById(noteId: string, suggestionId: string): AiSuggestionFeedback[] {
    return this.#review(noteId, ({ tools }) => tools.suggestions.reject(suggestionId));
  }

  acceptAllSuggestionsForNote(noteId: string): AiSuggestionFeedback[] {
    return this.#review(noteId, ({ tools }) => tools.suggestions.accept());
  }

  rejectAllSuggestionsForNote(noteId: string): AiSuggestionFeedback[] {
    return this.#review(noteId, ({ tools }) => tools.suggestions.reject());
  }

  setReviewMode(noteId: string, enabled: boolean): void {
    const session = this.sessions.get(noteId);
    if (session) session.reviewMode = enabled;
  }

  #review(
    noteId: string,
    review: (collab: MeetingNotesCollabSession) => AiSuggestionFeedback[],
  ): AiSuggestionFeedback[] {
    const session = this.sessions.get(noteId);
    if (!session) return [];
    const feedback = review(session.collab);
    session.collab.flushEditorChanges();
    this.emitSuggestionsChanged(noteId);
    return feedback;
  }

  #tellSuggestions(noteId: string, { collab, reviews }: MeetingNotesSession): void {
    const { revision } = collab;
    this.#tellMainWindow('meetingNotes:suggestionsChanged', {
      noteId,
      revision,
      suggestions: reviews.views(),
    });
  }

  // ── Status of the AI ────────────────────────────────────────────────────────────────────────────────────────

  getAutoFillStatus(noteId: string): MeetingNotesAutoFillStatus {
    const session = this.sessions.get(noteId);
    const enabled = this.autoFill.isAutoFillEnabled(noteId);
    return {
      enabled,
      isProcessing: session?.isProcessing ?? false,
      status: enabled ? 'idle' : 'disabled',
      lastUpdated: session?.lastUpdate ?? Date.now(),
    };
  }

  updateStatus(noteId: string, status: MeetingNotesStatus, { errorCode }: { errorCode?: string } = {}): void {
    const enabled = this.autoFill.isAutoFillEnabled(noteId);
    const code = errorCode === undefined ? {} : { errorCode };
    this.#tellMainWindow('meetingNotes:statusChanged', {
      noteId,
      enabled,
      status,
      ...code,
      lastUpdated: Date.now(),
    });
  }

  // ── Transfer to another account ─────────────────────────────────────────────────────────────────────────────

  /** Stores the notes and takes no more edits of them, until the function that comes back is called. */
  async prepareForTransfer(noteIds: readonly string[]): Promise<() => void> {
    for (const noteId of noteIds) this.assertNotPreparingTransfer(noteId);
    for (const noteId of noteIds) this.#notesInTransfer.add(noteId);
    const release = () => {
      for (const noteId of noteIds) this.#notesInTransfer.delete(noteId);
    };
    try {
      for (const noteId of noteIds) await this.flushNote(noteId);
      return release;
    } catch (error) {
      release();
      throw error;
    }
  }

  // ── Closing ─────────────────────────────────────────────────────────────────────────────────────────────────

  async maybeCleanupSession(noteId: string, maxInactiveMs = SESSION_EVICTION_MS): Promise<void> {
    const session = this.sessions.get(noteId);
    const isIdle = () =>
      session && !this.#isInUse(noteId, session) && Date.now() - session.lastUpdate >= maxInactiveMs;
    if (!isIdle()) return;
    await session?.saver.flush().catch((error) => {
      if (!isNoteGone(error)) throw error;
    });
    if (isIdle() && this.sessions.get(noteId) === session) this.#close(noteId);
  }

  /** Stores and closes what nobody has used for a while. What can't be stored stays open. */
  async cleanupInactiveSessions(maxInactiveMs = SESSION_EVICTION_MS): Promise<void> {
    for (const noteId of [...this.sessions.keys()]) {
      await this.maybeCleanupSession(noteId, maxInactiveMs).catch((error) =>
        console.error('[MeetingNotes] Failed to save inactive session:', error),
      );
    }
  }

  #isInUse(noteId: string, { collab, isProcessing }: MeetingNotesSession): boolean {
    const isOpen = [...collab.connectedRendererIds].some((id) => findPage(id) !== undefined);
    return isProcessing || isOpen || this.autoFill.isAutoFillEnabled(noteId);
  }

  #close(noteId: string): void {
    const session = this.sessions.get(noteId);
    this.sessions.delete(noteId);
    session?.saver.pause();
    session?.collab.destroy();
  }

  // ── Helpers ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** In the account whose notes these are, and for no single window: timers that start here go on after it. */
  #run<T>(work: () => T): T {
    const { accountContext } = this;
    return runForNoPage(() => (accountContext ? runWithAccountOperation(accountContext, work) : work()));
  }

  get #account(): { accountId?: string | null } {
    return this.accountContext ? { accountId: this.accountContext.accountId } : {};
  }

  #tellMainWindow<N extends EventName & `meetingNotes:${string}`>(event: N, payload: EventPayload<N>): void {
    sendToMainWindow(event, { ...this.#account, ...payload });
  }

  #log({ collab }: MeetingNotesSession, event: string, details: Record<string, unknown>): void {
    logMeetingNotesMainCollabEvent({
      event,
      noteId: collab.noteId,
      details,
      doc: () => collab.getSnapshot(),
      ...(event !== 'broadcast_update' && { editor: () => collab.value }),
    });
  }
}

/** Deleted, or no longer the account's to see. */
const isNoteGone = (error: unknown) => (error as Error).message === 'note_access_revoked';
