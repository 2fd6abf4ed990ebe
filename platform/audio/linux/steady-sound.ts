import { BACKLOG_WAIT_MS, CLOCK_TOLERANCE, LATE_AFTER_MS } from './constants.ts';

const BYTES_PER_SAMPLE = Float32Array.BYTES_PER_ELEMENT;

/**
 * Puts silence where a sound server lost sound, as one does that was stopped for a moment or starved on a busy
 * machine, so that what comes later keeps its place in time.
 */
export class SteadySound {
  readonly #write: (sound: Uint8Array) => void;
  readonly #bytesPerMs: number;
  /** When the sound began, by the clock of `performance`; none before the first of it. */
  #beginning: number | undefined;
  #written = 0;
  /** Sound that came late waits here until it is known whether what is missing before it still comes. */
  #held: Uint8Array[] | undefined;
  #lastPushAt = 0;
  #settling: NodeJS.Timeout | undefined;

  constructor(sampleRate: number, write: (sound: Uint8Array) => void) {
    this.#bytesPerMs = (sampleRate * BYTES_PER_SAMPLE) / 1000;
    this.#write = write;
  }

  push(sound: Uint8Array): void {
    this.#lastPushAt = performance.now();
    if (this.#held) {
      this.#held.push(sound);
      return;
    }
    const durationMs = sound.length / this.#bytesPerMs;
    this.#beginning ??= this.#lastPushAt - durationMs;
    const lateMs = this.#missingMs(sound.length);
    if (lateMs > LATE_AFTER_MS) {
      this.#held = [sound];
      // What stands in the pipe is read between a timer and the next `setImmediate`, however busy this process is.
      this.#settling = setTimeout(() => setImmediate(() => this.#settle()), BACKLOG_WAIT_MS);
      return;
    }
    // The beginning is measured at the sound that came with the least delay.
    this.#beginning += Math.min(lateMs, durationMs * CLOCK_TOLERANCE);
    this.#pass(sound);
  }

  /** For whoever knows that nothing comes: the silence up to now, without what the next sound may still bring. */
  goOnSilently(): void {
    if (this.#held || this.#beginning === undefined) return;
    this.#lastPushAt = performance.now();
    this.#passSilence(this.#missingMs(0) - LATE_AFTER_MS / 2);
  }

  stop(): void {
    clearTimeout(this.#settling);
    this.#held = undefined;
  }

  #settle(): void {
    const held = this.#held;
    if (!held) return;
    this.#held = undefined;
    const heldBytes = held.reduce((sum, { length }) => sum + length, 0);
    const missingMs = this.#missingMs(heldBytes);
    if (missingMs > LATE_AFTER_MS / 2) this.#passSilence(missingMs);
    for (const sound of held) this.#pass(sound);
  }

  /** How much sound there should have been by the latest push, besides what was written and `coming`. */
  #missingMs(coming: number): number {
    return this.#lastPushAt - (this.#beginning ?? 0) - (this.#written + coming) / this.#bytesPerMs;
  }

  #passSilence(durationMs: number): void {
    const samples = Math.floor((durationMs * this.#bytesPerMs) / BYTES_PER_SAMPLE);
    if (samples > 0) this.#pass(new Uint8Array(samples * BYTES_PER_SAMPLE));
  }

  #pass(sound: Uint8Array): void {
    this.#written += sound.length;
    this.#write(sound);
  }
}
