/*
 * Holds a fixed length of sound in a ring: writes go in at a position that wraps round, and reads
 * copy out from as far behind it as there are unread samples. Those two numbers are all the state
 * besides the array, so a write into a full ring overwrites the oldest samples without a word.
 */
import type { AudioChunk } from '#shared/audio-chunk.ts';

/** Keeps the newest samples, as many as it has room for. */
export class CircularAudioBuffer {
  readonly #samples: Float32Array;
  #writePosition = 0;
  #available = 0;

  constructor(capacity: number) {
    this.#samples = new Float32Array(capacity);
  }

  write(samples: AudioChunk): void {
    const capacity = this.#samples.length;
    const kept = samples.length > capacity ? samples.subarray(-capacity) : samples;
    const untilEnd = Math.min(kept.length, capacity - this.#writePosition);
    this.#samples.set(kept.subarray(0, untilEnd), this.#writePosition);
    this.#samples.set(kept.subarray(untilEnd), 0);
    this.#writePosition = (this.#writePosition + kept.length) % capacity;
    this.#available = Math.min(this.#available + kept.length, capacity);
  }

  /** Takes the oldest samples out; undefined, and nothing taken, when there are fewer. */
  read(count: number): AudioChunk | undefined {
    if (this.#available < count) return undefined;
    const capacity = this.#samples.length;
    // With room for 8, write position 2 and 5 available, (2 - 5 + 8) % 8 = 5: a read of 4 copies
    // indices 5 to 7, then 0.
    const start = (this.#writePosition - this.#available + capacity) % capacity;
    const untilEnd = Math.min(count, capacity - start);
    const block = new Float32Array(count);
    block.set(this.#samples.subarray(start, start + untilEnd));
    block.set(this.#samples.subarray(0, count - untilEnd), untilEnd);
    this.#available -= count;
    return block;
  }

  getAvailable(): number {
    return this.#available;
  }

  clear(): void {
    this.#writePosition = 0;
    this.#available = 0;
  }
}
