import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { SILENCE_FILL_INTERVAL_MS, SUSPEND_GAP_MS } from './capture-constants.ts';

/**
 * Writes the silence of a microphone that is gone. It follows the clock and not its own ticks, so a busy machine
 * can't make a gap shorter than it was.
 */
export class SilenceWriter {
  #since: number;
  #lastTick = performance.now();
  #samplesSent = 0;
  readonly #write: (silence: AudioChunk) => void;
  readonly #timer: NodeJS.Timeout;

  /** `since`, by the clock of `performance`, may lie in the past: the first tick makes up for it. */
  constructor(since: number, write: (silence: AudioChunk) => void) {
    this.#since = since;
    this.#write = write;
    this.#timer = setInterval(() => this.#writeOwed(), SILENCE_FILL_INTERVAL_MS);
  }

  /** Writes what is owed up to now. */
  stop(): void {
    clearInterval(this.#timer);
    this.#writeOwed();
  }

  #writeOwed(): void {
    const now = performance.now();
    const gap = now - this.#lastTick;
    this.#lastTick = now;
    if (gap > SUSPEND_GAP_MS) this.#since += gap;

    const owed = Math.floor(((now - this.#since) * SAMPLE_RATE) / 1000) - this.#samplesSent;
    if (owed <= 0) return;
    this.#samplesSent += owed;
    this.#write(new Float32Array(owed));
  }
}
