import { execFileSync } from 'node:child_process';
import { readdirSync, readlinkSync } from 'node:fs';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** For tests: sound in which each second begins with a beep, so that a file tells when its sound was made. */
export const CHUNKS_PER_SECOND = 10;
const CHUNK_SAMPLES = SAMPLE_RATE / CHUNKS_PER_SECOND;

export function beepChunk(index: number): AudioChunk {
  const chunk = new Float32Array(CHUNK_SAMPLES);
  if (index % CHUNKS_PER_SECOND === 0) {
    for (let sample = 0; sample < CHUNK_SAMPLES; sample++) chunk[sample] = Math.sin(sample / 2) / 2;
  }
  return chunk;
}

/** When beeps begin in a file, in milliseconds. */
export function findBeeps(filePath: string): number[] {
  const args = ['-v', 'error', '-i', filePath, '-f', 's16le', '-ar', `${SAMPLE_RATE}`, '-ac', '1', 'pipe:1'];
  const bytes = execFileSync('ffmpeg', args, { maxBuffer: 2 ** 30, stdio: ['ignore', 'pipe', 'ignore'] });
  const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2);
  const beeps: number[] = [];
  let lastLoud = -SAMPLE_RATE;
  for (const [index, sample] of samples.entries()) {
    if (Math.abs(sample) < 8000) continue;
    if (index - lastLoud > SAMPLE_RATE / 4) beeps.push((index / SAMPLE_RATE) * 1000);
    lastLoud = index;
  }
  return beeps;
}

/** The process that writes the file. */
export function writerOf(filePath: string): number | null {
  for (const pid of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    try {
      if (Number(pid) !== process.pid && readlinkSync(`/proc/${pid}/fd/1`) === filePath) return Number(pid);
    } catch {
      // It has ended, or belongs to somebody else.
    }
  }
  return null;
}
