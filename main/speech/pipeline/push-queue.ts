import { type AudioChunk, joinChunks, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { hasCode } from '#shared/coded-error.ts';
import {
  LARGEST_PUSH_SAMPLES,
  MAX_CONSECUTIVE_PUSH_FAILURES,
  PUSH_BATCH_SAMPLES,
  PUSH_RETRY_PAUSE_MS,
} from '../constants.ts';

export interface PushQueueOptions {
  /** Whether a session takes sound now. */
  isOpen: () => boolean;
  push: (batch: AudioChunk) => Promise<void>;
  /** Pushing was given up; nothing more is pushed until `reset`. */
  onFailed: (message: string) => void;
}

/**
 * Live sound on its way to the recogniser: gathered into batches, pushed one at a time, and pushed again when that
 * failed, because a dropped batch would leave a hole that nobody knows of and move every later sentence.
 */
export class PushQueue {
  readonly #options: PushQueueOptions;
  #pending: AudioChunk[] = [];
  #batches: AudioChunk[] = [];
  #waitingSamples = 0;
  #pendingSamples = 0;
  #isPushing = false;
  #failures = 0;
  #hasGivenUp = false;
  #retry: NodeJS.Timeout | undefined;
  /** Of all pushes that came to an end, and the milliseconds that they took. */
  pushedSamples = 0;
  pushMs = 0;

  constructor(options: PushQueueOptions) {
    this.#options = options;
  }

  get queuedSeconds(): number {
    return this.#waitingSamples / SAMPLE_RATE;
  }

  get isEmpty(): boolean {
    return !this.#isPushing && this.#waitingSamples === 0;
  }

  add(chunk: AudioChunk): void {
    if (this.#hasGivenUp || chunk.length === 0) return;
    this.#pending.push(chunk);
    this.#pendingSamples += chunk.length;
    this.#waitingSamples += chunk.length;
    if (this.#pendingSamples >= PUSH_BATCH_SAMPLES) this.flush();
  }

  flush(): void {
    if (this.#pendingSamples > 0) {
      this.#batches.push(joinChunks(this.#pending));
      this.#pending = [];
      this.#pendingSamples = 0;
    }
    this.#drain();
  }

  /** Forgets what waits; a push that runs comes to its own end. */
  clear(): void {
    clearTimeout(this.#retry);
    this.#retry = undefined;
    this.#pending = [];
    this.#batches = [];
    this.#pendingSamples = 0;
    this.#waitingSamples = 0;
  }

  /** For a new session. */
  reset(): void {
    this.clear();
    this.#failures = 0;
    this.#hasGivenUp = false;
    this.pushedSamples = 0;
    this.pushMs = 0;
  }

  #drain(): void {
    if (this.#isPushing || this.#retry || !this.#options.isOpen()) return;
    if (this.#failures === 0) this.#joinWaiting();
    const batch = this.#batches[0];
    if (!batch) return;
    this.#isPushing = true;
    void this.#push(batch);
  }

  /**
   * On a busy machine the way to the recogniser and back may take longer than a batch lasts. Whoever is behind goes it less
   * often, or would never catch up, however quick the recogniser is.
   */
  #joinWaiting(): void {
    let samples = 0;
    const count = this.#batches.findIndex((batch) => {
      samples += batch.length;
      return samples > LARGEST_PUSH_SAMPLES;
    });
    if (this.#batches.length < 2 || count === 0 || count === 1) return;
    this.#batches.unshift(joinChunks(this.#batches.splice(0, count < 0 ? this.#batches.length : count)));
  }

  async #push(batch: AudioChunk): Promise<void> {
    const started = performance.now();
    let failure: { error: unknown } | null = null;
    try {
      await this.#options.push(batch);
    } catch (error) {
      failure = { error };
    }
    this.#isPushing = false;
    this.pushMs += performance.now() - started;
    const isCancelled = hasCode(failure?.error, 'operation_cancelled');
    if (isCancelled) console.debug('[PipelineService] Push cancelled');
    if (!failure || isCancelled) {
      this.#failures = 0;
      this.#settle(batch);
      this.#drain();
      return;
    }
    console.error('[PipelineService] Push failed:', failure.error);
    this.#failures++;
    if (this.#failures < MAX_CONSECUTIVE_PUSH_FAILURES) {
      this.#retry = setTimeout(
        () => {
          this.#retry = undefined;
          this.#drain();
        },
        PUSH_RETRY_PAUSE_MS * 2 ** (this.#failures - 1),
      );
      return;
    }
    this.#settle(batch);
    this.clear();
    this.#hasGivenUp = true;
    const reason = failure.error instanceof Error ? `: ${failure.error.message}` : '';
    this.#options.onFailed(`Transcription failed after ${MAX_CONSECUTIVE_PUSH_FAILURES} attempts${reason}`);
  }

  /** The batch leaves the queue, unless the queue was cleared while it was pushed. */
  #settle(batch: AudioChunk): void {
    this.pushedSamples += batch.length;
    if (this.#batches[0] !== batch) return;
    this.#batches.shift();
    this.#waitingSamples -= batch.length;
  }
}
