/** The one form in which sound travels through the core: 32-bit float samples, mono, full scale ±1, any number. */
export type AudioChunk = Float32Array;

/** Samples of an `AudioChunk` per second. */
export const SAMPLE_RATE = 16_000;
