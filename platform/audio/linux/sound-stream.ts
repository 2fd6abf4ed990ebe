import { type ChildProcess, spawn } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import type { NativeAudioFormat } from '../audio.ts';
import { CLIENT_NAME, REFUSAL_TIMEOUT_MS, STREAM_STOP_TIMEOUT_MS } from './constants.ts';
import { firstLine, toolEnvironment } from './pactl.ts';

const BYTES_PER_SAMPLE = Float32Array.BYTES_PER_ELEMENT;

export interface SoundStreamOptions {
  /** A microphone, or the monitor of an output. */
  source: string;
  sampleRate: number;
  chunkDurationMs: number;
  onSound(sound: Uint8Array): void;
  /** The stream ended without `stop`. */
  onEnd(reason: string): void;
}

export function formatOf({ sampleRate }: { sampleRate: number }): NativeAudioFormat {
  return { sampleRate, channelsPerFrame: 1, bitsPerChannel: 32, isFloat: true, encoding: 'float32le' };
}

/** What one source of the sound server hears, as 32-bit floats in one channel. */
export class SoundStream {
  readonly source: string;
  readonly #child: ChildProcess;
  readonly #exited: Promise<void>;
  /** Fulfilled by the first sound. */
  readonly #heard = Promise.withResolvers<void>();
  #end: string | undefined;
  #isStopping = false;
  #rest: Uint8Array | undefined;

  constructor({ source, sampleRate, chunkDurationMs, onSound, onEnd }: SoundStreamOptions) {
    this.source = source;
    const child = spawn(
      'parec',
      [
        '--raw',
        '--format=float32le',
        '--channels=1',
        `--rate=${sampleRate}`,
        `--device=${source}`,
        `--client-name=${CLIENT_NAME}`,
        // Without it sound comes in lumps of one to two seconds.
        `--latency-msec=${chunkDurationMs}`,
        // Otherwise PipeWire goes on with another device, without a word, when this one is gone.
        '--property=node.dont-reconnect=true',
      ],
      { stdio: ['ignore', 'pipe', 'pipe'], env: toolEnvironment() },
    );
    this.#child = child;
    let complaint = '';
    child.stderr.on('data', (text) => (complaint += text));
    child.stdout.on('data', (bytes: Buffer) => {
      const sound = this.#wholeSamples(bytes);
      if (this.#isStopping || sound.length === 0) return;
      this.#heard.resolve();
      onSound(sound);
    });
    this.#exited = new Promise<void>((resolve) => {
      const end = (reason: unknown) => {
        this.#end ??= firstLine(complaint) || `parec ended with ${reason}`;
        resolve();
        if (!this.#isStopping) onEnd(this.#end);
      };
      child.once('close', end);
      child.once('error', end);
    });
  }

  /** Completes with the first sound, or when the server seems to grant it; rejects when it refuses. */
  async opened(): Promise<void> {
    await Promise.race([
      this.#heard.promise,
      this.#exited,
      sleep(REFUSAL_TIMEOUT_MS, undefined, { ref: false }),
    ]);
    if (this.#end !== undefined) throw new Error(`The sound server gives no sound: ${this.#end}`);
  }

  get pid(): number | undefined {
    return this.#child.pid;
  }

  async stop(): Promise<void> {
    this.#isStopping = true;
    if (this.#end !== undefined) return;
    this.#child.kill();
    await Promise.race([this.#exited, sleep(STREAM_STOP_TIMEOUT_MS, undefined, { ref: false })]);
    if (this.#end === undefined) this.#child.kill('SIGKILL');
  }

  /** A pipe may cut a sample in two. */
  #wholeSamples(bytes: Uint8Array): Uint8Array {
    const all = this.#rest ? Buffer.concat([this.#rest, bytes]) : bytes;
    const whole = all.length - (all.length % BYTES_PER_SAMPLE);
    this.#rest = whole < all.length ? all.subarray(whole) : undefined;
    return whole < all.length ? all.subarray(0, whole) : all;
  }
}
