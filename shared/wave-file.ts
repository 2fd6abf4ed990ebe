/*
 * Turns samples between -1 and 1 into a complete WAV file in memory: a header of 44 bytes, then
 * the samples, with numbers in little-endian order.
 */
import { type AudioChunk, SAMPLE_RATE } from './audio-chunk.ts';

/** A WAV file: 16-bit, one channel. */
export function encodeWav(samples: AudioChunk): ArrayBuffer {
  const bytes = new ArrayBuffer(44 + 2 * samples.length);
  const view = new DataView(bytes);
  const word = (place: number, text: string) => {
    for (let index = 0; index < 4; index++) view.setUint8(place + index, text.charCodeAt(index));
  };
  word(0, 'RIFF');
  // The size leaves out the first 8 bytes: 44 - 8 = 36.
  view.setUint32(4, 36 + 2 * samples.length, true);
  word(8, 'WAVE');
  word(12, 'fmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, 1, true);
  view.setUint32(24, SAMPLE_RATE, true);
  view.setUint32(28, 2 * SAMPLE_RATE, true);
  view.setUint16(32, 2, true);
  view.setUint16(34, 16, true);
  word(36, 'data');
  view.setUint32(40, 2 * samples.length, true);
  samples.forEach((sample, index) => {
    // Without the clamp, 1.5 would overflow 16 bits and wrap round to a negative value; now it
    // becomes 32767.
    view.setInt16(44 + 2 * index, Math.round(Math.max(-1, Math.min(1, sample)) * 32767), true);
  });
  return bytes;
}
