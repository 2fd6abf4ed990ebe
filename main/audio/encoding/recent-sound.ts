import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

const BYTES_PER_SAMPLE = 2;
/** Whole buffers go, many at a time: there are a hundred a second. */
const DROPPED_AT_ONCE = 60 * SAMPLE_RATE;
const SILENCE = Buffer.alloc(SAMPLE_RATE * BYTES_PER_SAMPLE);

/** The last minutes that went to an encoder, for the next one should this one die before it wrote them. */
export class RecentSound {
  readonly #capacity: number;
  #buffers: Buffer[] = [];
  #samples = 0;

  constructor(seconds: number) {
    this.#capacity = seconds * SAMPLE_RATE;
  }

  add(pcm: Buffer): void {
    this.#buffers.push(pcm);
    this.#samples += samplesIn(pcm);
    if (this.#samples < this.#capacity + DROPPED_AT_ONCE) return;
    let dropped = 0;
    while (this.#samples - samplesIn(this.#buffers[dropped] as Buffer) >= this.#capacity) {
      this.#samples -= samplesIn(this.#buffers[dropped++] as Buffer);
    }
    this.#buffers = this.#buffers.slice(dropped);
  }

  /** The last `count` samples, with silence for those that are gone. */
  last(count: number): { pcm: Buffer[]; silentSamples: number } {
    const silentSamples = Math.max(0, count - this.#samples);
    const pcm: Buffer[] = [];
    for (let rest = silentSamples; rest > 0; rest -= SAMPLE_RATE) {
      pcm.push(rest >= SAMPLE_RATE ? SILENCE : SILENCE.subarray(0, rest * BYTES_PER_SAMPLE));
    }
    let skipped = this.#samples - (count - silentSamples);
    for (const buffer of this.#buffers) {
      if (skipped < samplesIn(buffer)) pcm.push(buffer.subarray(skipped * BYTES_PER_SAMPLE));
      skipped = Math.max(0, skipped - samplesIn(buffer));
    }
    return { pcm, silentSamples };
  }
}

function samplesIn(pcm: Buffer): number {
  return pcm.length / BYTES_PER_SAMPLE;
}
