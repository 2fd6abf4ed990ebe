import type { FinalSpeakers, FromHelper, SessionStart } from '#platform/speech/messages.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { GainControl } from './gain.ts';
import type { Models } from './models.ts';
import { SpeakerSorter } from './speakers.ts';
import { SpeechFinder, type SpeechPiece } from './speech-finder.ts';
import { VOICE_PRINT_MODEL } from './voice-prints.ts';

/** Finds speech in a stream of sound, has it written down stretch by stretch, and sorts out who said it. */
export class Session {
  readonly #models: Models;
  readonly #send: (message: FromHelper) => void;
  readonly #finder: SpeechFinder;
  readonly #sorter: SpeakerSorter | null;
  readonly #gain: GainControl | null;
  readonly #stopped = new AbortController();
  /** Found, and not yet settled. */
  #waiting: SpeechPiece[] = [];
  #working: Promise<void> | null = null;
  #lastText: string;

  constructor(
    models: Models,
    { position, pieces, speakers }: SessionStart,
    send: (message: FromHelper) => void,
  ) {
    this.#models = models;
    this.#send = send;
    this.#finder = new SpeechFinder({ model: models.vadPath, position, keepsSilence: models.keepsSilence });
    this.#gain = models.controlsGain ? new GainControl() : null;
    this.#sorter = models.printer ? new SpeakerSorter() : null;
    for (const { print, duration } of pieces) this.#sorter?.add(print, duration);
    if (speakers) this.#sorter?.goOnFrom(speakers);
    this.#lastText = pieces.at(-1)?.text ?? '';
  }

  /**
   * Comes back when the speech that ended in this sound is settled. When it fails, the sound was not taken, and what
   * was found before is tried again with the next one.
   */
  async push(samples: Float32Array): Promise<number> {
    await this.#work();
    this.#take(this.#finder.push(this.#gain?.apply(samples) ?? samples));
    // A failure now belongs to the next push: this sound is in.
    await this.#work().catch(() => {});
    return this.#settledTo;
  }

  async finalize(): Promise<FinalSpeakers | undefined> {
    await this.#work();
    this.#take(this.#finder.flush());
    await this.#work();
    return this.#sorter ? { ...this.#sorter.finish(), model: VOICE_PRINT_MODEL } : undefined;
  }

  stop(): void {
    this.#waiting = [];
    this.#stopped.abort();
  }

  get #settledTo(): number {
    return this.#waiting[0]?.start ?? this.#finder.settledTo;
  }

  #take(pieces: SpeechPiece[]): void {
    const { changes } = this.#models;
    this.#waiting.push(...(changes ? pieces.flatMap((piece) => changes.split(piece)) : pieces));
  }

  /** Settles what waits, in order. */
  #work(): Promise<void> {
    this.#working ??= this.#settleAll().finally(() => {
      this.#working = null;
    });
    return this.#working;
  }

  async #settleAll(): Promise<void> {
    for (let piece = this.#waiting[0]; piece; piece = this.#waiting[0]) {
      await this.#settle(piece);
      if (this.#stopped.signal.aborted) return;
      this.#waiting.shift();
    }
  }

  async #settle({ start, samples }: SpeechPiece): Promise<void> {
    const { writer, printer } = this.#models;
    this.#send({ event: 'working', from: start, to: start + samples.length });
    // The recogniser works on a thread of its own meanwhile.
    const writing = writer?.write(samples, this.#stopped.signal) ?? Promise.resolve(null);
    writing.catch(() => {});
    const print = printer?.print(samples);
    const written = await writing;
    if (written === '' || this.#stopped.signal.aborted) return;
    const text = withCapital(written ?? '', this.#lastText);
    this.#lastText = text;
    const duration = samples.length / SAMPLE_RATE;
    this.#sorter?.add(print, duration);
    this.#send({
      event: 'settled',
      piece: { start: start / SAMPLE_RATE, duration, text, ...(print && { print }) },
      ...(this.#sorter && { speakers: this.#sorter.sort() }),
    });
  }
}

/** The recogniser doesn't know what came before, and begins some sentences in lower case. */
export function withCapital(text: string, before: string): string {
  const isSentence = before === '' || /[.!?…]["'”’)]*$/.test(before);
  return isSentence
    ? text.replace(/^\p{Ll}(?=[\p{Ll}'’]*(?:$|[^\p{L}\p{N}]))/u, (first) => first.toUpperCase())
    : text;
}
