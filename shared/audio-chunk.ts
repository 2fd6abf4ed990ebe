/** Samples a second of all sound that Orvo works with: 32-bit floats, one channel, full scale ±1. */
export const SAMPLE_RATE = 16_000;

/** A block of sound of any length. */
export type AudioChunk = Float32Array;

export function joinChunks(chunks: readonly AudioChunk[]): AudioChunk {
  const sound = new Float32Array(chunks.reduce((sum, { length }) => sum + length, 0));
  let place = 0;
  for (const chunk of chunks) {
    sound.set(chunk, place);
    place += chunk.length;
  }
  return sound;
}

/** The root of the mean of the squares, 0 to 1. */
export function loudnessOf(sound: AudioChunk): number {
  let sum = 0;
  for (const sample of sound) sum += sample * sample;
  return Math.sqrt(sum / sound.length);
}
