/** Samples a second of all sound that Orvo works with: 32-bit floats, one channel, full scale ±1. */
export const SAMPLE_RATE = 16_000;

/** A block of sound of any length. */
export type AudioChunk = Float32Array;
