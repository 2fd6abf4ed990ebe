import type { NativeAudioFormat } from '#platform/audio/audio.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { SILENCE_PEAK_THRESHOLD } from './capture-constants.ts';

/** The samples of a recorder's chunk, read where they lie. */
export function readNativeFloat32Audio(
  buffer: Uint8Array,
  format: NativeAudioFormat,
  source: 'Microphone' | 'System',
): AudioChunk {
  const { sampleRate, channelsPerFrame, bitsPerChannel, isFloat } = format;
  if (sampleRate !== SAMPLE_RATE || channelsPerFrame !== 1 || bitsPerChannel !== 32 || !isFloat) {
    throw new Error(
      `${source} audio must be normalised by the native module before it is handed over. ` +
        `Received ${sampleRate}Hz, ${channelsPerFrame}ch, ${bitsPerChannel}bit, isFloat: ${isFloat}`,
    );
  }
  if (buffer.byteLength % Float32Array.BYTES_PER_ELEMENT !== 0) {
    throw new Error(`${source} audio buffer length ${buffer.byteLength} is not aligned to Float32 samples`);
  }
  // Samples can be read in place only where a number may begin; a buffer cut out of a larger one may lie beside that.
  const bytes = buffer.byteOffset % Float32Array.BYTES_PER_ELEMENT === 0 ? buffer : Uint8Array.from(buffer);
  return new Float32Array(bytes.buffer, bytes.byteOffset, bytes.byteLength / Float32Array.BYTES_PER_ELEMENT);
}

/** Stops at the first sample that can be heard, which in speech is one of the first few. */
export function isAudible(samples: AudioChunk): boolean {
  for (let index = 0; index < samples.length; index++) {
    if (Math.abs(samples[index] as number) >= SILENCE_PEAK_THRESHOLD) return true;
  }
  return false;
}
