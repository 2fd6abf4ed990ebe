import { runWithoutAccount } from '#main/database/operation-context.ts';
import type { PipelineService, YieldingOwner } from '#main/speech/pipeline/pipeline-service.ts';
import { convertAlignedSegments } from '#main/speech/pipeline/segments.ts';
import { gpuChoice } from '#main/speech/transcription-mode.ts';
import type { AudioChunk } from '#shared/audio-chunk.ts';
import { DICTATION_LANGUAGE, DICTATION_OWNER_ID, NETWORK_PATIENCE_MS } from './constants.ts';
import { resolveQuickTranscribeBackend } from './dictation-backend.ts';

interface Needs {
  readonly speech: PipelineService;
  readonly isEnabled: () => boolean;
  /** Nobody dictates, records or transcribes, so the pipeline may be loaded ahead of use. */
  readonly isFree: () => boolean;
  /** Somebody else wants the pipeline: ends the utterance under way, or tells when it has ended by itself. */
  readonly owner: YieldingOwner;
}

/** The speech pipeline as dictation uses it: loaded ahead, taken for one utterance, given back. */
export class DictationPipeline {
  readonly #needs: Needs;
  readonly #stops: (() => void)[];
  #warmingUp: Promise<void> | null = null;
  #isWarmUpOwed = false;
  #prepared: Promise<void> | null = null;
  /** Sound from before the session was there; null while it is. */
  #held: AudioChunk[] | null = null;
  #isHeld = false;

  constructor(needs: Needs) {
    this.#needs = needs;
    this.#stops = [
      needs.speech.onPipelineStateChange((state) => {
        // Whoever had the pipeline has closed it, and the models went with it.
        if (state === 'idle' && !this.#warmingUp) this.#isWarmUpOwed = true;
        if (state === 'idle' || state === 'ready') this.warmUpIfOwed();
      }),
      needs.speech.registerYieldingPipelineOwner(DICTATION_OWNER_ID, needs.owner),
    ];
  }

  #load() {
    return {
      language: DICTATION_LANGUAGE,
      transcriptionOnly: true,
      isUrgent: true,
      gpuDevice: gpuChoice(),
      transcriptionBackend: resolveQuickTranscribeBackend(),
    };
  }

  /** Has the models ready before the first word; at once, or when the pipeline is free. */
  scheduleWarmUp(): void {
    const { speech, isEnabled, isFree } = this.#needs;
    this.#isWarmUpOwed = isEnabled();
    if (!this.#isWarmUpOwed || this.#warmingUp) return;
    if (!isFree() || !['idle', 'ready'].includes(speech.getPipelineState())) return;
    this.#isWarmUpOwed = false;
    // The event that leads here may belong to anybody's recording.
    this.#warmingUp = runWithoutAccount(() => speech.warmPipeline(this.#load()))
      // Often because nobody is signed in, which is no fault of the program.
      .catch((error) => console.warn('[QuickTranscribe] Failed to warm pipeline:', error))
      .finally(() => {
        this.#warmingUp = null;
        this.warmUpIfOwed();
      });
  }

  warmUpIfOwed(): void {
    if (this.#isWarmUpOwed) this.scheduleWarmUp();
  }

  /** Opens a session while the user speaks. Its failure shows in `write`. */
  prepare(): void {
    this.#isHeld = true;
    this.#held = [];
    this.#prepared = this.#openSession();
    this.#prepared.catch(() => {});
  }

  async #openSession(): Promise<void> {
    const { speech } = this.#needs;
    await this.#warmingUp;
    await speech.loadPipeline({ ...this.#load(), ownerId: DICTATION_OWNER_ID });
    speech.createSession(DICTATION_OWNER_ID, { emitSegments: false, waitForNetwork: true });
    for (const chunk of this.#held ?? []) speech.pushAudio(chunk, DICTATION_OWNER_ID);
    this.#held = null;
  }

  /** Sentences that have ended are written down while the user goes on speaking, so that little is left for the end. */
  hear(chunk: AudioChunk): void {
    if (this.#held) this.#held.push(chunk);
    else this.#needs.speech.pushAudio(chunk, DICTATION_OWNER_ID);
  }

  /** All that was heard; "" when nothing was said. */
  async write(): Promise<string> {
    const { speech } = this.#needs;
    await this.#prepared;
    const patience = setTimeout(() => speech.stopWaitingForNetwork(DICTATION_OWNER_ID), NETWORK_PATIENCE_MS);
    const { segments } = await speech
      .finalizeSession(DICTATION_OWNER_ID)
      .finally(() => clearTimeout(patience));
    // The pipeline has let go of its owner, and stays loaded.
    this.#isHeld = false;
    this.#prepared = null;
    const texts = convertAlignedSegments(segments).map(({ text }) => text);
    return texts.filter(Boolean).join(' ').trim();
  }

  /** Gives up what was prepared. */
  async release(): Promise<void> {
    const prepared = this.#prepared;
    this.#prepared = null;
    await prepared?.catch(() => {});
    if (!this.#isHeld) return;
    this.#isHeld = false;
    try {
      await this.#needs.speech.closePipeline(DICTATION_OWNER_ID);
    } catch (error) {
      console.error('[QuickTranscribe] Failed to stop active pipeline:', error);
    }
  }

  /** Nothing is loaded from now on. */
  async close(): Promise<void> {
    for (const stop of this.#stops) stop();
    await this.release();
    this.#isWarmUpOwed = false;
    await this.#warmingUp;
  }
}
