import { loudnessOf } from '#shared/audio-chunk.ts';

/** How loud speech is where a microphone is near. */
const NEAR_LEVEL = 0.06;
/** More would make speech out of the noise of the microphone itself. */
const MOST_GAIN = 30;
/** Loudness is judged this often; half of what was loud is forgotten after a few seconds. */
const BLOCK = 512;
const HALF_LIFE_SECONDS = 3;
const RELEASE = 0.5 ** (BLOCK / 16_000 / HALF_LIFE_SECONDS);

/**
 * Brings speech from the other end of the room as near as that beside the microphone, for models that know speech at
 * its usual loudness. Never makes anything softer.
 */
export class GainControl {
  #level = 0;
  #gain = MOST_GAIN;

  apply(sound: Float32Array): Float32Array {
    const louder = new Float32Array(sound.length);
    for (let start = 0; start < sound.length; start += BLOCK) {
      const block = sound.subarray(start, start + BLOCK);
      this.#level = Math.max(loudnessOf(block), this.#level * RELEASE);
      const gain = Math.min(MOST_GAIN, Math.max(1, NEAR_LEVEL / this.#level));
      // Louder step by step, softer at once: nothing may be cut off.
      const from = Math.min(this.#gain, gain);
      for (let index = 0; index < block.length; index++) {
        const now = from + ((gain - from) * index) / block.length;
        louder[start + index] = Math.max(-1, Math.min(1, (block[index] as number) * now));
      }
      this.#gain = gain;
    }
    return louder;
  }
}
