import type { EventPayload } from '#bridge/contract/contract.ts';
import { runForNoPage, sendToMainWindow } from '#bridge/server/events.ts';
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { assertNoteAccessible } from '#main/database/access-filters.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { recordOverwrittenNoteContent } from '#main/notes/components/content-history.ts';
import { readNoteBody } from '#main/notes/components/note-body.ts';
import { captureErrorOncePerWindow } from '#main/telemetry/error-reports.ts';
import { CodedError, failureDetails, hasCode } from '#shared/coded-error.ts';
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
import { SESSION_EVICTION_MS, STORE_RECONCILE_QUIET_MS, UNSHOWN_EVICTION_MS } from './constants.ts';
import { type MeetingNotesEvent, MeetingNotesSession, type SessionOwner } from './meeting-notes-session.ts';
import { keepLastWordsOfBody, openStoredBody, writeStoredBody } from './stored-body.ts';
import type { StoredDocument } from './stored-document.ts';

/**
 * The live documents of the notes in one store. While one is open, it holds the note's text: windows and the AI change
 * it, and it is stored a moment later.
 */
export class MeetingNotesService implements SessionOwner {
  readonly accountContext: AccountOperationContext | undefined;
  readonly account: { accountId?: string | null };
  readonly sessions = new Map<string, MeetingNotesSession>();
  /** The notetaker writes along in these; they stay open. */
  readonly autoFillEnabled = new Set<string>();
  readonly #openings = new Map<string, Promise<void>>();
  /** Whole texts on their way into the store without a session. */
  readonly #directSaves = new Map<string, Promise<unknown>>();
  readonly #notesInTransfer = new Set<string>();
  #reconcileTimer: NodeJS.Timeout | undefined;
  #reconciling: Promise<void> | undefined;
  #isClosing = false;

  constructor(accountContext?: AccountOperationContext) {
    this.accountContext = accountContext;
    this.account = accountContext ? { accountId: accountContext.accountId } : {};
  }

  // ── Opening and writing ─────────────────────────────────────────────────────────────────────────────────────

  hasSession(noteId: string): boolean {
    return this.sessions.has(noteId);
  }

  /** Or about to be. */
  isOpen(noteId: string): boolean {
    return this.sessions.has(noteId) || this.#openings.has(noteId);
  }

  async ensureSession(noteId: string): Promise<MeetingNotesSession> {
    await this.#run(() => assertNoteAccessible(noteId));
    return this.#findOrOpen(noteId);
  }

  async #findOrOpen(noteId: string): Promise<MeetingNotesSession> {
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
    // Whoever asked for it gets to use it before it is closed.
    session.lastUpdate = Date.now();
    return session;
  }

  async #open(noteId: string): Promise<void> {
    const session = await MeetingNotesSession.open(noteId, await openStoredBody(noteId), this);
    this.sessions.set(noteId, session);
    await session
      .takeOverOtherBodies()
      .catch((error) => console.error('[MeetingNotes] What others began to write has to wait:', error));
  }

  /** Also during a transfer: it can be read. */
  async connectRenderer(noteId: string, senderId: number): Promise<MeetingNotesCollabBootstrap> {
    return (await this.ensureSession(noteId)).connectRenderer(senderId);
  }

  async disconnectRenderer(noteId: string, senderId: number): Promise<void> {
    this.sessions.get(noteId)?.disconnectRenderer(senderId);
    await this.maybeCleanupSession(noteId).catch((error) =>
      console.error('[MeetingNotes] Failed to cleanup session:', error),
    );
  }

  /** An update names its session: joined to another document it would double the text. */
  async applyRendererUpdate(
    noteId: string,
    senderId: number,
    update: Uint8Array,
    sessionId?: string | null,
  ): Promise<MeetingNotesCollabAck | null> {
    const session = await this.openForWriting(noteId).catch((error) => {
      // Whoever was still writing when the note went: the trash gets that, too.
      const open = isNoteGone(error) && this.sessions.get(noteId);
      if (!open) throw error;
      return open;
    });
    if (sessionId && sessionId !== session.collab.id) return null;
    return session.applyRendererUpdate(senderId, update);
  }

  async getContent(noteId: string, blocks?: number): Promise<RichTextValue> {
    const session = this.sessions.get(noteId);
    if (session) return session.collab.getContent(blocks);
    const stored = await this.#run(() => readNoteBody(noteId));
    return parseStoredRichText(stored?.content_text).slice(0, blocks);
  }

  /** Takes the whole text; with the one that it was made from, only what differs. Settles when it is stored. */
  async saveUserEdit(noteId: string, content: RichTextValue, base?: RichTextValue): Promise<void> {
    await this.assertEditorWritable(noteId);
    const session = base ? await this.openForWriting(noteId) : this.sessions.get(noteId);
    if (!session) {
      await this.#saveDirectly(noteId, content);
      return;
    }
    if (base) session.collab.joinContent(content, base);
    else session.collab.setContent(content);
    session.lastUpdate = Date.now();
    await session.saver.flush();
  }

  /** Adds blocks at the end; the separator goes between only when something stands there. Settles when they are stored. */
  async appendUserContent(
    noteId: string,
    blocks: readonly RichTextNode[],
    { separator = [] }: { separator?: readonly RichTextNode[] } = {},
  ): Promise<void> {
    const session = await this.openForWriting(noteId);
    session.collab.append(blocks, separator);
    await session.saver.flush();
  }

  /** Lets the text's timestamps follow their sound after a stretch was taken out of the note's recording. */
  async moveTimestamps(noteId: string, removed: { startMs: number; endMs: number }): Promise<void> {
    const session = await this.openForWriting(noteId);
    session.collab.moveTimestamps(removed);
    await session.saver.flush();
  }

  /** For changes of its text. Fails for a note that takes none now. */
  async openForWriting(noteId: string): Promise<MeetingNotesSession> {
    // Every letter that somebody types comes this way, so the note is looked up no more than once.
    await this.assertEditorWritable(noteId);
    if (!this.sessions.has(noteId)) this.#closeUnlessShown(noteId);
    const session = await this.#findOrOpen(noteId);
    // It may have begun while the note was being opened.
    this.assertNotPreparingTransfer(noteId);
    return session;
  }

  /** Fails for a note that the account has lost, that is on its way into another one, or whose account is closing. */
  async assertEditorWritable(noteId: string): Promise<void> {
    await this.#run(async () => {
      await assertNoteAccessible(noteId);
      this.assertNotPreparingTransfer(noteId);
      await assertNoteWorkNotReserved(noteId);
    });
    this.assertNotPreparingTransfer(noteId);
    if (this.#isClosing) throw new Error('Account editor is closing');
  }

  // ── Saving ──────────────────────────────────────────────────────────────────────────────────────────────────

  async store(noteId: string, content: RichTextValue, document?: StoredDocument): Promise<string> {
    const text = serializeStoredRichText(content);
    const updatedAt = await this.#run(async () => {
      try {
        await assertNoteAccessible(noteId);
        // Nobody else writes into notes that belong to no account.
        return await writeStoredBody(noteId, text, this.accountContext && document);
      } catch (error) {
        if (isNoteGone(error)) await keepLastWordsOfBody(noteId, text);
        throw error;
      }
    });
    if (updatedAt) this.tellMainWindow('meetingNotes:saved', { noteId, updatedAt });
    return text;
  }

  /** A note that comes back out of the trash is looked at again then. */
  mayWorkLater(error: unknown): boolean {
    return !this.#isClosing && !isNoteGone(error);
  }

  /** One after the other, so that the last one stays. */
  async #saveDirectly(noteId: string, content: RichTextValue): Promise<void> {
    const earlier = this.#directSaves.get(noteId);
    const save = (async () => {
      await earlier?.catch(() => {});
      await this.store(noteId, content);
    })();
    this.#directSaves.set(noteId, save);
    try {
      await save;
    } finally {
      if (this.#directSaves.get(noteId) === save) this.#directSaves.delete(noteId);
    }
  }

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
      this.tellMainWindow('meetingNotes:saveFailed', { noteId, ...failureDetails(error) });
    }
  }

  /** Answers the documents that can't be stored now. They stay open, and edits go on. */
  async saveAll(): Promise<{ noteId: string; content: RichTextValue; error: unknown }[]> {
    await Promise.allSettled([...this.#openings.values(), ...this.#directSaves.values()]);
    const failures = [];
    for (const { noteId, saver, collab } of this.sessions.values()) {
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

  // ── What changed in the store ───────────────────────────────────────────────────────────────────────────────

  /** Another device may have changed a note that is open here. */
  onStoredNoteComponentsChanged(): void {
    if (this.#isClosing || this.sessions.size === 0) return;
    clearTimeout(this.#reconcileTimer);
    this.#reconcileTimer = setTimeout(() => {
      const earlier = this.#reconciling;
      this.#reconciling = (async () => {
        await earlier;
        for (const session of [...this.sessions.values()]) await this.#reconcile(session);
      })();
    }, STORE_RECONCILE_QUIET_MS);
  }

  async #reconcile(session: MeetingNotesSession): Promise<void> {
    const { noteId } = session;
    try {
      await this.#run(async () => {
        await assertNoteAccessible(noteId);
        session.saver.resume();
        await session.takeOverStoredText();
      });
    } catch (error) {
      if (isNoteGone(error)) {
        session.abortController?.abort();
        await session.saver.flush().catch(() => {});
        return;
      }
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

  // ── Suggestions and status of the AI ────────────────────────────────────────────────────────────────────────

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
    this.sessions.get(noteId)?.announceSuggestions();
  }

  acceptSuggestionById(noteId: string, suggestionId: string): AiSuggestionFeedback | null {
    return this.sessions.get(noteId)?.review((all) => all.accept(suggestionId))[0] ?? null;
  }

  /** Empty when the user has changed what was suggested: that stays. */
  rejectSuggestionById(noteId: string, suggestionId: string): AiSuggestionFeedback[] {
    return this.sessions.get(noteId)?.review((all) => all.reject(suggestionId)) ?? [];
  }

  acceptAllSuggestionsForNote(noteId: string): AiSuggestionFeedback[] {
    return this.sessions.get(noteId)?.review((all) => all.accept()) ?? [];
  }

  rejectAllSuggestionsForNote(noteId: string): AiSuggestionFeedback[] {
    return this.sessions.get(noteId)?.review((all) => all.reject()) ?? [];
  }

  setReviewMode(noteId: string, enabled: boolean): void {
    const session = this.sessions.get(noteId);
    if (session) session.reviewMode = enabled;
  }

  /** For the note's history: an edit that the user didn't want may be found out days later. Never fails. */
  async keepOverwritten(noteId: string, text: RichTextValue): Promise<void> {
    try {
      await this.#run(async () => {
        const body = await readNoteBody(noteId);
        if (!body) return;
        const overwritten = { ...body, content_text: serializeStoredRichText(text) };
        await recordOverwrittenNoteContent(overwritten, null, { always: true });
      });
    } catch (error) {
      console.error('[MeetingNotes] A text that the AI has replaced could not be kept:', error);
    }
  }

  getAutoFillStatus(noteId: string): MeetingNotesAutoFillStatus {
    const session = this.sessions.get(noteId);
    const enabled = this.autoFillEnabled.has(noteId);
    return {
      enabled,
      isProcessing: session?.isProcessing ?? false,
      status: enabled ? 'idle' : 'disabled',
      lastUpdated: session?.lastUpdate ?? Date.now(),
    };
  }

  updateStatus(noteId: string, status: MeetingNotesStatus, options: { errorCode?: string } = {}): void {
    const enabled = this.autoFillEnabled.has(noteId);
    const payload = { noteId, enabled, status, ...options, lastUpdated: Date.now() };
    this.tellMainWindow('meetingNotes:statusChanged', payload);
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

  assertNotPreparingTransfer(noteId: string): void {
    if (this.#notesInTransfer.has(noteId)) throw new CodedError('transfer_in_progress');
  }

  // ── Closing ─────────────────────────────────────────────────────────────────────────────────────────────────

  /** Stores and closes a note that nobody has used for a while. */
  async maybeCleanupSession(noteId: string, maxInactiveMs = SESSION_EVICTION_MS): Promise<void> {
    const session = this.sessions.get(noteId);
    if (!session) return;
    const isIdle = () =>
      !session.isProcessing &&
      !session.isShown &&
      !this.autoFillEnabled.has(noteId) &&
      Date.now() - session.lastUpdate >= maxInactiveMs;
    if (!isIdle()) return;
    await session.saver.flush().catch((error) => {
      if (!isNoteGone(error)) throw error;
    });
    if (isIdle()) this.#close(session);
  }

  /** For a note that was opened only to write into it. */
  #closeUnlessShown(noteId: string): void {
    const timer = setTimeout(async () => {
      await this.maybeCleanupSession(noteId, UNSHOWN_EVICTION_MS / 2).catch((error) =>
        console.error('[MeetingNotes] Failed to close a note that nobody shows:', error),
      );
      if (this.sessions.get(noteId)?.isShown === false) this.#closeUnlessShown(noteId);
    }, UNSHOWN_EVICTION_MS);
    timer.unref();
  }

  /** What can't be stored stays open. */
  async cleanupInactiveSessions(maxInactiveMs = SESSION_EVICTION_MS): Promise<void> {
    for (const noteId of [...this.sessions.keys()]) {
      await this.maybeCleanupSession(noteId, maxInactiveMs).catch((error) =>
        console.error('[MeetingNotes] Failed to save inactive session:', error),
      );
    }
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

  /** Fails, and closes nothing, while a text can't be stored that may not be lost. */
  async dispose({ mayLoseText = false } = {}): Promise<void> {
    await this.flushAllPendingSaves({ strict: !mayLoseText });
    for (const session of [...this.sessions.values()]) this.#close(session);
  }

  #close(session: MeetingNotesSession): void {
    this.sessions.delete(session.noteId);
    session.close();
  }

  // ── Helpers ─────────────────────────────────────────────────────────────────────────────────────────────────

  tellMainWindow<N extends MeetingNotesEvent>(event: N, payload: EventPayload<N>): void {
    sendToMainWindow(event, { ...this.account, ...payload });
  }

  /** In the account whose notes these are, and on behalf of no single window. */
  #run<T>(work: () => T): T {
    const { accountContext } = this;
    return runForNoPage(() => (accountContext ? runWithAccountOperation(accountContext, work) : work()));
  }
}

/** Deleted, or no longer the account's to see. */
const isNoteGone = (error: unknown) => hasCode(error, 'note_access_revoked');
