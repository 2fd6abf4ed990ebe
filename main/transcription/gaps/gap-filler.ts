import type { GapFillEnding } from '#bridge/contract/transcription.ts';
import { runForNoPage } from '#bridge/server/events.ts';
import { runWithoutAccount } from '#main/database/operation-context.ts';
import { isAppQuitting } from '#main/foundation/process/quitting.ts';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { listTranscriptGaps, type TranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { resolveTranscriptionApiEnabled } from '#main/speech/transcription-mode.ts';
import { CodedError } from '#shared/coded-error.ts';
import { cancelAudioImport } from '../files/audio-decoder.ts';
import { isBackgroundJobActive } from '../jobs/background-job.ts';
import {
  ACCOUNT_CHANGED,
  GAP_UPDATE_INTERVAL_MS,
  GapFill,
  type GapFillOutcome,
  type GapFillTrigger,
  type GapPass,
  gapFillOwner,
  setGapWait,
  tellOfGaps,
  trackGapFill,
} from './gap-fill.ts';

/** Whoever wants the speech engine waits no longer. */
const YIELD_TIMEOUT_MS = 5000;

type AccountId = string | null;

/** What the filler has to know of the program around it. */
export interface TranscriptGapFillHooks {
  /** The account on screen. */
  selectedAccountId(): AccountId;
  runSelected<T>(work: () => Promise<T>): Promise<T>;
  isRecording(): boolean;
  isOnline(): boolean;
}

/** The gap that a recording has left, or all of a note. */
export type GapRequest = { gapId: string } | { noteId: string };

interface Requests {
  readonly stopGapIds: Set<string>;
  readonly manualNoteIds: Set<string>;
}

/** A device is busy for long, so its user says when. */
export const fillsOnDevice = () => !resolveTranscriptionApiEnabled();

/**
 * Writes down what recordings have missed, from their saved sound: one gap after the other, and only while nobody else
 * wants the speech engine. What it gives up it takes up again when it is asked.
 */
export class TranscriptGapFiller {
  readonly #hooks: TranscriptGapFillHooks;
  readonly #requests = new Map<AccountId, Requests>();
  /** Ends with the last pass that was asked for. */
  #running: Promise<void> | null = null;
  #pass: { accountId: AccountId; done: Promise<void> } | null = null;
  #yieldRequested = false;
  #filling: { gap: TranscriptGap; doneMs: number } | null = null;
  #notifiedAt = 0;

  constructor(hooks: TranscriptGapFillHooks) {
    this.#hooks = hooks;
  }

  get isActive(): boolean {
    return this.#running !== null;
  }

  /** Null while nothing of the note is being filled, else 0 to 1. */
  progressFor(noteId: string): number | null {
    if (this.#filling?.gap.noteId !== noteId) return null;
    const { gap, doneMs } = this.#filling;
    const totalMs = gap.endMs - gap.startMs;
    return totalMs > 0 ? doneMs / totalMs : 0;
  }

  /** For the notes of this account. */
  request(accountId: AccountId, wanted: GapRequest): void {
    const requests = this.#requests.get(accountId) ?? { stopGapIds: new Set(), manualNoteIds: new Set() };
    this.#requests.set(accountId, requests);
    if ('gapId' in wanted) requests.stopGapIds.add(wanted.gapId);
    else requests.manualNoteIds.add(wanted.noteId);

    const previous = this.#running;
    // Whoever asks doesn't wait, and may be gone before the end.
    const running = runForNoPage(() =>
      runWithoutAccount(async () => {
        await previous;
        await this.#runPass(accountId);
        if (this.#running === running) this.#running = null;
      }),
    );
    this.#running = running;
  }

  /** Another account is on screen: whatever is being filled belongs to the one before. */
  async leaveAccount(): Promise<void> {
    if (this.#pass && this.#pass.accountId !== this.#hooks.selectedAccountId()) await this.giveWay();
  }

  /** Ends what is being filled; done when it has let go, or hangs. */
  async giveWay(): Promise<void> {
    if (!this.#pass) return;
    this.#yieldRequested = true;
    if (this.#filling) {
      const ownerId = gapFillOwner(this.#filling.gap);
      const pipeline = getPipelineService();
      cancelAudioImport(ownerId);
      pipeline.cancelPipelineProcessing(ownerId);
      await pipeline.closePipeline(ownerId).catch(() => {});
    }
    if (this.#pass) await settleWithTimeout(this.#pass.done, YIELD_TIMEOUT_MS);
  }

  async #runPass(accountId: AccountId): Promise<void> {
    const requests = this.#requests.get(accountId);
    this.#requests.delete(accountId);
    const hooks = this.#hooks;
    const isFree = !hooks.isRecording() && !isBackgroundJobActive() && !isAppQuitting();
    if (!requests || !isFree || hooks.selectedAccountId() !== accountId) return;
    this.#yieldRequested = false;
    const done = this.#fillRequested(accountId, requests).catch((error) =>
      console.error('[TranscriptGapFill] Fill pass failed:', error),
    );
    this.#pass = { accountId, done };
    await done;
    this.#pass = null;
  }

  async #fillRequested(accountId: AccountId, requests: Requests): Promise<void> {
    const hooks = this.#hooks;
    const onDevice = fillsOnDevice();
    const inAccount: GapPass['inAccount'] = async (work) => {
      if (hooks.selectedAccountId() !== accountId) throw new CodedError(ACCOUNT_CHANGED);
      return hooks.runSelected(work);
    };
    const mustGiveWay = () => this.#yieldRequested || hooks.isRecording();
    for (const gap of await inAccount(() => listTranscriptGaps())) {
      const trigger = triggerOf(gap, requests);
      if (!trigger) continue;
      if (mustGiveWay()) return;
      if (trigger === 'stop' && (onDevice || gap.wait === 'quota' || gap.wait === 'auth')) continue;
      if (!onDevice && !hooks.isOnline()) {
        await inAccount(() => setGapWait(gap, 'network'));
        trackGapFill(gap, { trigger, onDevice }, { outcome: 'failed', reason: 'network' });
        return;
      }
      const outcome = await this.#fillGap(gap, {
        ...{ trigger, onDevice, inAccount, mustGiveWay },
        isYielding: () => this.#yieldRequested,
        onProgress: (doneUntilMs) => this.#setDone(doneUntilMs),
      });
      if (outcome !== 'filled' && outcome !== 'dropped') return;
    }
  }

  async #fillGap(gap: TranscriptGap, pass: GapPass): Promise<GapFillOutcome> {
    const ownerId = gapFillOwner(gap);
    const pipeline = getPipelineService();
    const stopYielding = pipeline.registerYieldingPipelineOwner(ownerId, { giveWay: () => this.giveWay() });
    this.#filling = { gap, doneMs: 0 };
    this.#notify(gap.noteId);
    let ending: GapFillEnding | undefined;
    try {
      const outcome = await new GapFill(gap, pass).run();
      if (outcome === 'filled' || outcome === 'dropped') ending = outcome;
      return outcome;
    } finally {
      stopYielding();
      this.#filling = null;
      await pipeline.closePipeline(ownerId).catch(() => {});
      this.#notify(gap.noteId, ending);
    }
  }

  #setDone(doneUntilMs: number): void {
    const filling = this.#filling;
    if (!filling) return;
    filling.doneMs = Math.max(filling.doneMs, doneUntilMs - filling.gap.startMs);
    if (Date.now() - this.#notifiedAt >= GAP_UPDATE_INTERVAL_MS) this.#notify(filling.gap.noteId);
  }

  #notify(noteId: string, ending?: GapFillEnding): void {
    this.#notifiedAt = Date.now();
    tellOfGaps(noteId, ending);
  }
}

function triggerOf({ id, noteId }: TranscriptGap, requests: Requests): GapFillTrigger | null {
  if (requests.manualNoteIds.has(noteId)) return 'manual';
  return requests.stopGapIds.has(id) ? 'stop' : null;
}
