import type { MeetingNotesService } from '#main/documents/meeting-notes-service.ts';
import type { MeetingNotesSession } from '#main/documents/meeting-notes-session.ts';
import type { Notetaker } from '#main/documents/operations.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import { isQuotaExceededError, OrvoAIError } from '#main/models/failures/ai-error.ts';
import type { TranscriptWindow } from '#main/speech/recording/recording-needs.ts';
import { type FailureAnswer, failureAnswer } from '#shared/coded-error.ts';
import { AiCycle } from './ai-cycle.ts';

/**
 * Lets the AI write along in notes while they are recorded: whenever more is written down, a model looks at the document
 * and adds what it lacks. There is one run for a note at a time; what comes meanwhile goes into the next one.
 */
export class AutoFill implements Notetaker {
  readonly #service: MeetingNotesService;
  readonly #pending = new Map<string, TranscriptWindow[]>();

  constructor(service: MeetingNotesService) {
    this.#service = service;
  }

  isAutoFillEnabled(noteId: string): boolean {
    return this.#service.autoFillEnabled.has(noteId);
  }

  async startAutoFill(noteId: string): Promise<{ success: true } | FailureAnswer> {
    try {
      await this.#service.ensureSession(noteId);
    } catch (error) {
      return failureAnswer(error, 'Failed to start auto-fill');
    }
    this.#service.autoFillEnabled.add(noteId);
    this.#service.updateStatus(noteId, 'idle');
    return { success: true };
  }

  /** The reason is told to windows, when it wasn't the user. */
  stopAutoFill(noteId: string, reason?: string): void {
    this.#service.autoFillEnabled.delete(noteId);
    this.#pending.delete(noteId);
    const session = this.#service.sessions.get(noteId);
    if (!session) return;
    session.abortController?.abort();
    release(session);
    const logged = (what: string) => (error: unknown) =>
      console.error(`[MeetingNotes] Failed to ${what}:`, error);
    this.#service.flushSessionSave(noteId).catch(logged('save session after stopping auto-fill'));
    this.#service.maybeCleanupSession(noteId).catch(logged('cleanup session'));
    this.#service.updateStatus(noteId, 'disabled', reason === undefined ? {} : { errorCode: reason });
  }

  /** Settles once the AI has dealt with it, or when it has to wait for a run that is under way. */
  async onTranscriptAdded(noteId: string, window: TranscriptWindow): Promise<void> {
    if (!this.isAutoFillEnabled(noteId) || !window.latest.trim()) return;
    // Not while the program ends or the note moves into another account: what is written then would be lost.
    await this.#service.assertEditorWritable(noteId);
    const session = this.#service.sessions.get(noteId) ?? (await this.#service.ensureSession(noteId));
    if (!this.isAutoFillEnabled(noteId)) return;
    if (session.isProcessing) {
      this.#pending.set(noteId, [...(this.#pending.get(noteId) ?? []), window]);
      return;
    }
    let next: TranscriptWindow | undefined = window;
    while (next && this.isAutoFillEnabled(noteId)) next = await this.#runAiCycle(noteId, session, next);
  }

  /** Answers what has come meanwhile. */
  async #runAiCycle(
    noteId: string,
    session: MeetingNotesSession,
    window: TranscriptWindow,
  ): Promise<TranscriptWindow | undefined> {
    const controller = new AbortController();
    session.isProcessing = true;
    session.abortController = controller;
    const cycle = new AiCycle(this.#service, noteId, session, controller);
    const startedAt = Date.now();
    console.log(`[MeetingNotes] AI cycle started for note ${noteId}`);
    let outcome = 'completed';
    try {
      await cycle.run(window);
    } catch (thrown) {
      const error = thrown as Error;
      cycle.log.failure(error);
      outcome = error.name === 'AbortError' ? 'aborted' : 'failed';
      if (outcome === 'failed') this.#handleFailure(noteId, error);
    }
    console.log(`[MeetingNotes] AI cycle ${outcome} for note ${noteId} in ${Date.now() - startedAt}ms`);
    cycle.log.end(noteId);
    // Stopped by the user, who may have started it again since: then another run has the document.
    if (session.abortController !== controller) return undefined;
    const pending = this.#pending.get(noteId) ?? [];
    this.#pending.delete(noteId);
    // Whoever else ended this run, such as the end of the program, wants no other.
    const next = outcome === 'aborted' ? undefined : mergeTranscriptWindows(pending);
    // The session stays taken until then: what comes in this moment has to wait like the rest.
    if (next?.latest) return next;
    release(session);
    this.#service.updateStatus(noteId, 'idle');
    return undefined;
  }

  #handleFailure(noteId: string, error: Error): void {
    if (isQuotaExceededError(error)) this.stopAutoFill(noteId, 'quota_exceeded');
    else if (error instanceof OrvoAIError) {
      const isSignedOut = error.code === 'LOGIN_REQUIRED';
      this.#service.updateStatus(noteId, 'error', isSignedOut ? { errorCode: 'login_required' } : {});
      console.log(`[MeetingNotes] AI connectivity issue for note ${noteId}: ${error.message}`);
    } else console.error(`[MeetingNotes] AI cycle of note ${noteId} failed:`, error);
  }
}

const notetakers = new WeakMap<MeetingNotesService, AutoFill>();

/** The notetaker of the notes that the running work belongs to. */
export function getAutoFill(): AutoFill {
  const service = getMeetingNotesService();
  const notetaker = notetakers.get(service) ?? new AutoFill(service);
  notetakers.set(service, notetaker);
  return notetaker;
}

function release(session: MeetingNotesSession): void {
  session.isProcessing = false;
  session.abortController = null;
  session.lastUpdate = Date.now();
}

/** What was said during a run, as one. */
export function mergeTranscriptWindows(windows: readonly TranscriptWindow[]): TranscriptWindow {
  const spoken = windows.filter(({ latest }) => latest.trim());
  return { context: spoken[0]?.context ?? '', latest: spoken.map(({ latest }) => latest).join('\n') };
}
