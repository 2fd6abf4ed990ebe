import { type ChildProcess, spawn } from 'node:child_process';
import { endOfFFmpeg, getFFmpegPath } from '#main/audio/encoding/ffmpeg.ts';
import { readAudioDurationMs } from '#main/notes/files/audio-duration.ts';
import { type AudioChunk, SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { CodedError } from '#shared/coded-error.ts';

/** Reads any audio or video file as the samples that speech recognition takes. */

const BYTES_PER_SAMPLE = Float32Array.BYTES_PER_ELEMENT;

/** A stretch of a file, on its own timeline. */
export interface AudioRange {
  startMs: number;
  durationMs: number;
}

export interface DecodeProgress {
  decodedSamples: number;
  /** Null for a file that doesn't tell. */
  durationMs: number | null;
}

export interface DecodeOptions {
  /** Whoever cancels this owner ends the decoder. */
  ownerId: string;
  filePath: string;
  rangeMs?: AudioRange | undefined;
  /** The decoder waits until the samples were taken. */
  onChunk: (samples: AudioChunk) => void | Promise<void>;
  onProgress?: ((progress: DecodeProgress) => void) | undefined;
  probeDuration?: (filePath: string) => Promise<number | null>;
  spawnProcess?: (binaryPath: string, args: string[]) => ChildProcess;
}

const activeImports = new Map<string, Set<() => void>>();

/** Ends every decoder of the owner; each fails with "BACKGROUND_JOB_CANCELLED". */
export function cancelAudioImport(ownerId: string): void {
  for (const cancel of activeImports.get(ownerId) ?? []) cancel();
}

function registerDecoder(ownerId: string, cancel: () => void): () => void {
  const decoders = activeImports.get(ownerId) ?? new Set();
  activeImports.set(ownerId, decoders);
  decoders.add(cancel);
  return () => {
    decoders.delete(cancel);
    if (decoders.size === 0 && activeImports.get(ownerId) === decoders) activeImports.delete(ownerId);
  };
}

/** Null for a file that doesn't tell. */
export async function probeAudioDurationMs(filePath: string): Promise<number | null> {
  try {
    return (await readAudioDurationMs(filePath)) || null;
  } catch (error) {
    console.error('[AudioImport] Failed to probe audio duration:', error);
    return null;
  }
}

export function spawnFfmpegProcess(binaryPath: string, args: string[]): ChildProcess {
  return spawn(binaryPath, args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
}

const inSeconds = (ms: number) => (ms / 1000).toFixed(3);

/** The options of ffmpeg that choose a stretch of its input; they stand before it, so that it seeks. */
export function rangeArguments(startMs: number, durationMs: number | null): string[] {
  return ['-ss', inSeconds(startMs), ...(durationMs === null ? [] : ['-t', inSeconds(durationMs)])];
}

/** Done when the whole file or range was decoded and every chunk was taken. */
export async function streamAudioFileToFloat32(options: DecodeOptions): Promise<void> {
  const { ownerId, filePath, rangeMs, onChunk, onProgress } = options;
  const durationMs = rangeMs
    ? rangeMs.durationMs
    : await (options.probeDuration ?? probeAudioDurationMs)(filePath);
  const decoder = (options.spawnProcess ?? spawnFfmpegProcess)(
    options.spawnProcess ? 'ffmpeg' : getFFmpegPath(),
    [
      ...['-hide_banner', '-loglevel', 'error', '-nostdin'],
      ...(rangeMs ? rangeArguments(rangeMs.startMs, rangeMs.durationMs) : []),
      ...['-i', filePath, '-vn', '-sn', '-dn'],
      ...['-ar', String(SAMPLE_RATE), '-ac', '1', '-f', 'f32le', 'pipe:1'],
    ],
  );
  let isCancelled = false;
  const unregister = registerDecoder(ownerId, () => {
    isCancelled = true;
    decoder.kill('SIGKILL');
  });

  const assembler = new F32leChunkAssembler();
  let decodedSamples = 0;
  let failure: { error: unknown } | null = null;
  const take = async (bytes: Buffer) => {
    try {
      for (const samples of assembler.push(bytes)) {
        await onChunk(samples);
        decodedSamples += samples.length;
        onProgress?.({ decodedSamples, durationMs });
      }
    } catch (error) {
      failure ??= { error };
      decoder.kill('SIGKILL');
    }
  };
  let taking = Promise.resolve();
  decoder.stdout?.on('data', (bytes: Buffer) => {
    decoder.stdout?.pause();
    taking = taking.then(async () => {
      if (!failure && !isCancelled) await take(bytes);
      decoder.stdout?.resume();
    });
  });

  try {
    const { code, said } = await endOfFFmpeg(decoder);
    await taking;
    if (failure) throw (failure as { error: unknown }).error;
    if (isCancelled) throw new CodedError('BACKGROUND_JOB_CANCELLED');
    if (code !== 0) {
      throw new Error(said ? `Audio decode failed: ${said}` : `Audio decode failed with code ${code}`);
    }
    assembler.finish();
  } finally {
    unregister();
  }
}

/** Reads from a pipe end anywhere, also within a sample. */
export class F32leChunkAssembler {
  #carried: Buffer = Buffer.alloc(0);

  push(bytes: Buffer): AudioChunk[] {
    const all = this.#carried.length > 0 ? Buffer.concat([this.#carried, bytes]) : bytes;
    const aligned = all.length - (all.length % BYTES_PER_SAMPLE);
    this.#carried = Buffer.from(all.subarray(aligned));
    return aligned > 0 ? [bufferToFloat32(all.subarray(0, aligned))] : [];
  }

  finish(): void {
    const { length } = this.#carried;
    if (length > 0) throw new Error(`Decoded audio ended with ${length} incomplete byte(s)`);
  }
}

export function bufferToFloat32(bytes: Buffer): AudioChunk {
  const samples = new Float32Array(bytes.length / BYTES_PER_SAMPLE);
  bytes.copy(new Uint8Array(samples.buffer));
  return samples;
}
