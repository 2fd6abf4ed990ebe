import { type ChildProcess, spawn } from 'node:child_process';
import type { Writable } from 'node:stream';
import { settleWithTimeout } from '#main/foundation/time-limit.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { LEAST_ENCODING_SPEED } from './constants.ts';
import { getFFmpegPath } from './ffmpeg.ts';

/** A quarter of a second of 16-bit samples. */
const WRITE_BYTES = SAMPLE_RATE / 2;

/** How an encoder ended. */
export interface EncoderEnd {
  readonly reason: string;
  /** It gave up because it couldn't write, or couldn't be started; nobody ended it from outside. */
  readonly gaveUp: boolean;
}

/**
 * One ffmpeg that turns samples into frames and appends them to the recording's file by itself. It holds the file
 * open on its own, so what it was given reaches the disk even when the core dies meanwhile.
 */
export class EncoderProcess {
  /** Completes when the process is gone. */
  readonly exited: Promise<EncoderEnd>;
  readonly #program: ChildProcess;
  readonly #input: Writable;
  #takesSound = true;
  #skippedBytes: number;
  /** Sound that goes to the encoder together with what follows. */
  #waiting: Buffer[] = [];
  #waitingBytes = 0;
  /** What it needs for sound that it was given at once. */
  #backlogMs = 0;

  /** What it writes begins with `leadSamples` of silence, in whose place the first sound is left out. */
  constructor(args: readonly string[], file: { readonly fd: number }, leadSamples: number) {
    this.#skippedBytes = leadSamples * 2;
    const isTalkative = Boolean(process.env.DEBUG_FFMPEG);
    this.#program = spawn(getFFmpegPath(), args, {
      stdio: ['pipe', file.fd, isTalkative ? 'pipe' : 'ignore'],
      // Ctrl-C in the terminal ends the core in its own order, the recording's last seconds included.
      detached: true,
    });
    this.#input = this.#program.stdin as Writable;
    this.#program.stderr?.on('data', (text) => console.log('[FFmpeg]', String(text)));
    // The reason for a broken pipe is how the process ended.
    this.#input.on('error', () => {});
    this.exited = new Promise((resolve) => {
      this.#program.once('error', ({ message }) => resolve({ reason: message, gaveUp: true }));
      this.#program.once('exit', (code, signal) => {
        const reason = signal ? `FFmpeg was ended by ${signal}` : `FFmpeg exited with code ${code}`;
        resolve({ reason, gaveUp: Boolean(code) });
      });
    });
    void this.exited.then(() => {
      this.#takesSound = false;
    });
  }

  /** Completes when the encoder has room for more; false when it had none for the whole time. */
  async write(pcm: Buffer, timeoutMs: number): Promise<boolean> {
    if (!this.#takesSound || this.#give(pcm, WRITE_BYTES)) return true;
    const drained = new Promise<void>((resolve) => this.#input.once('drain', resolve));
    const outcome = await settleWithTimeout(
      Promise.race([drained, this.exited]),
      timeoutMs + this.#backlogMs,
    );
    this.#backlogMs = 0;
    return outcome === 'settled';
  }

  /** Gives everything at once; it waits in memory until the encoder has taken it. */
  prefill(buffers: readonly Buffer[]): void {
    for (const pcm of buffers) this.#give(pcm, 0);
    const samples = this.#input.writableLength / 2;
    this.#backlogMs = (samples / SAMPLE_RATE / LEAST_ENCODING_SPEED) * 1000;
  }

  /** Each write wakes the encoder, which costs more than the encoding; so sound waits until there is `atLeast` so much. */
  #give(pcm: Buffer, atLeast: number): boolean {
    const skipped = Math.min(this.#skippedBytes, pcm.length);
    this.#skippedBytes -= skipped;
    this.#waiting.push(pcm.subarray(skipped));
    this.#waitingBytes += pcm.length - skipped;
    if (this.#waitingBytes === 0 || this.#waitingBytes < atLeast) return true;
    const together = Buffer.concat(this.#waiting);
    this.#waiting = [];
    this.#waitingBytes = 0;
    return this.#input.write(together);
  }

  /** Lets it write out what it has; kills it when that takes too long. */
  async finish(timeoutMs: number): Promise<void> {
    this.#takesSound = false;
    this.#input.end(Buffer.concat(this.#waiting));
    if ((await settleWithTimeout(this.exited, timeoutMs + this.#backlogMs)) === 'settled') return;
    console.error(`FFmpeg did not stop within ${timeoutMs}ms; preserving flushed audio`);
    await this.kill(timeoutMs);
  }

  /** False when it is still there: a process that waits for a hanging disk can't be ended. */
  async kill(timeoutMs: number): Promise<boolean> {
    this.#takesSound = false;
    this.#program.kill('SIGKILL');
    return (await settleWithTimeout(this.exited, timeoutMs)) === 'settled';
  }
}
