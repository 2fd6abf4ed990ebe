import type { FinalSpeakers, FromHelper, SessionStart } from '#platform/speech/messages.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { GainControl } from './gain.ts';
import type { Models } from './models.ts';
import { SpeakerSorter } from './speakers.ts';
import { SpeechFinder, type SpeechPiece } from './speech-finder.ts';
import { cutAtPauses, type Turn, TurnJoiner } from './turns.ts';
import { VOICE_PRINT_MODEL } from './voice-prints.ts';

/** Finds speech in a stream of sound, has it written down stretch by stretch, and sorts out who said it. */
export class Session {
  readonly #models: Models;
  readonly #send: (message: FromHelper) => void;
  readonly #finder: SpeechFinder;
  readonly #sorter: SpeakerSorter | null;
  readonly #gain: GainControl | null;
  readonly #stopped = new AbortController();
  readonly #joiner: TurnJoiner | null = null;
  /** Found, and not yet settled. */
  #waiting: (SpeechPiece & Partial<Turn>)[] = [];
  #working: Promise<void> | null = null;
  #lastText: string;

  constructor(
    models: Models,
    { position, pieces, speakers = [], joinsTurns }: SessionStart,
    send: (message: FromHelper) => void,
  ) {
    this.#models = models;
    this.#send = send;
    this.#finder = new SpeechFinder({ model: models.vadPath, position, keepsSilence: models.keepsSilence });
    this.#gain = models.controlsGain ? new GainControl() : null;
    this.#sorter = models.printer ? new SpeakerSorter() : null;
    for (const { print, duration } of pieces) this.#sorter?.add(print, duration);
    this.#sorter?.goOnFrom(speakers);
    // Silence that stays in the pieces joins them already, and who only sorts speakers has no words to understand.
    if (joinsTurns && !models.keepsSilence && models.writer) {
      this.#joiner = new TurnJoiner(position, models.printer, { pieces, speakers });
    }
    this.#lastText = pieces.at(-1)?.text ?? '';
  }

  /**
   * Comes back when the speech that ended in this sound is settled. When it fails, the sound was not taken, and what
   * was found before is tried again with the next one.
   */
  async push(samples: Float32Array): Promise<number> {
    await this.#work();
    const sound = this.#gain?.apply(samples) ?? samples;
    this.#joiner?.hear(sound);
    this.#take(this.#finder.push(sound));
    // A failure now belongs to the next push: this sound is in.
    await this.#work().catch(() => {});
    return this.#settledTo;
  }

  async finalize(): Promise<FinalSpeakers | undefined> {
    await this.#work();
    this.#take(this.#finder.flush());
    this.#waiting.push(...(this.#joiner?.end() ?? []));
    await this.#work();
    return this.#sorter ? { ...this.#sorter.finish(), model: VOICE_PRINT_MODEL } : undefined;
  }

  stop(): void {
    this.#waiting = [];
    this.#stopped.abort();
  }

  get #settledTo(): number {
    return this.#waiting[0]?.start ?? this.#joiner?.start ?? this.#finder.settledTo;
  }

  #take(found: SpeechPiece[]): void {
    const { changes } = this.#models;
    const pieces = changes ? found.flatMap((piece) => changes.split(piece)) : found;
    this.#waiting.push(...(this.#joiner?.join(pieces, this.#finder.settledTo) ?? pieces));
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

  async #settle({ start, samples, parts }: SpeechPiece & Partial<Turn>): Promise<void> {
    const { writer, printer } = this.#models;
    const end = start + samples.length;
    this.#send({ event: 'working', from: start, to: end });
    // The recogniser works on a thread of its own meanwhile.
    const writing = writer?.write(samples, this.#stopped.signal) ?? Promise.resolve(null);
    writing.catch(() => {});
    const print = printer?.print(samples);
    const written = await writing;
    if (written === '' || this.#stopped.signal.aborted) return;
    const text = withCapital(written ?? '', this.#lastText);
    this.#lastText = text;
    for (const line of cutAtPauses(text, parts ?? [{ from: start, to: end }])) {
      const duration = (line.to - line.from) / SAMPLE_RATE;
      this.#sorter?.add(print, duration);
      this.#send({
        event: 'settled',
        piece: { start: line.from / SAMPLE_RATE, duration, text: line.text, ...(print && { print }) },
        ...(this.#sorter && { speakers: this.#sorter.sort() }),
      });
    }
  }
}

/** The recogniser doesn't know what came before, and begins some sentences in lower case. */
export function withCapital(text: string, before: string): string {
  const isSentence = before === '' || /[.!?…]["'”’)]*$/.test(before);
  return isSentence
    ? text.replace(/^\p{Ll}(?=[\p{Ll}'’]*(?:$|[^\p{L}\p{N}]))/u, (first) => first.toUpperCase())
    : text;
}
