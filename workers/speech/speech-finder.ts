import sherpa, { type Vad } from 'sherpa-onnx-node';
import { SoundBuffer } from '#platform/speech/sound-buffer.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** The only size that the model takes. */
export const VAD_WINDOW = 512;
/**
 * A longer pause ends sentences later and puts two speakers into one stretch; a shorter one cuts sentences into
 * halves that are written down worse.
 */
const PAUSE_SECONDS = 0.3;
const SHORTEST_SPEECH_SECONDS = 0.25;
/** What the model needs to notice that somebody speaks. */
const NOTICE_SAMPLES = 0.5 * SAMPLE_RATE;
/** The recogniser hears 30 s at a time and drops the rest. */
export const LONGEST_PIECE = 24 * SAMPLE_RATE;
/** A long stretch is cut where its last seconds are quietest. */
const CUT_SEARCH = 5 * SAMPLE_RATE;
const CUT_WINDOW = 0.1 * SAMPLE_RATE;
/** Ends of words that the model takes for silence. */
const TAIL = 0.1 * SAMPLE_RATE;

export interface SpeechPiece {
  /** Place of its first sample in the stream. */
  start: number;
  samples: Float32Array;
}

export interface SpeechFinderOptions {
  model: string;
  /** Place of the first sample that will be pushed. */
  position: number;
  /** Silence stays in the pieces, so that they cover the whole stream. */
  keepsSilence: boolean;
}

export function createVad(model: string, pauseSeconds: number, shortestSeconds: number): Vad {
  return new sherpa.Vad(
    {
      sileroVad: {
        model,
        threshold: 0.5,
        minSilenceDuration: pauseSeconds,
        minSpeechDuration: shortestSeconds,
        windowSize: VAD_WINDOW,
      },
      sampleRate: SAMPLE_RATE,
      numThreads: 1,
    },
    60,
  );
}

/** Cuts a stream of sound into stretches of speech that a recogniser can take. */
export class SpeechFinder {
  readonly #vad: Vad;
  readonly #keepsSilence: boolean;
  readonly #sound: SoundBuffer;
  /** Where the sound begins that the model has heard since it last began anew. */
  #heardFrom: number;
  #heardTo: number;
  /** End of the last piece. */
  #doneTo: number;
  /** Where the speech that goes on now began. */
  #speechFrom: number | null = null;

  constructor({ model, position, keepsSilence }: SpeechFinderOptions) {
    this.#vad = createVad(model, PAUSE_SECONDS, SHORTEST_SPEECH_SECONDS);
    this.#keepsSilence = keepsSilence;
    this.#sound = new SoundBuffer(position);
    this.#heardFrom = position;
    this.#heardTo = position;
    this.#doneTo = position;
  }

  /** No later piece begins before this place. */
  get settledTo(): number {
    if (this.#keepsSilence) return this.#doneTo;
    return Math.max(
      this.#doneTo,
      Math.min(this.#speechFrom ?? Number.POSITIVE_INFINITY, this.#heardTo - NOTICE_SAMPLES),
    );
  }

  push(sound: Float32Array): SpeechPiece[] {
    this.#sound.append(sound);
    const pieces: SpeechPiece[] = [];
    while (this.#sound.end - this.#heardTo >= VAD_WINDOW) {
      this.#vad.acceptWaveform(this.#sound.slice(this.#heardTo, this.#heardTo + VAD_WINDOW));
      this.#heardTo += VAD_WINDOW;
      pieces.push(...this.#takePieces());
      if (!this.#vad.isDetected()) this.#speechFrom = null;
      else this.#speechFrom ??= Math.max(this.#doneTo, this.#heardTo - NOTICE_SAMPLES);
      const from = this.#keepsSilence ? this.#doneTo : this.#speechFrom;
      if (from !== null && this.#heardTo - from >= LONGEST_PIECE) pieces.push(this.#cut(from));
    }
    this.#sound.forgetBefore(this.settledTo);
    return pieces;
  }

  /** What is still going on when the stream ends. */
  flush(): SpeechPiece[] {
    this.#vad.flush();
    const pieces = this.#takePieces(this.#sound.end);
    if (this.#keepsSilence && this.#sound.end > this.#doneTo)
      pieces.push(this.#piece(this.#doneTo, this.#sound.end));
    return pieces;
  }

  #takePieces(end = this.#heardTo): SpeechPiece[] {
    const pieces: SpeechPiece[] = [];
    while (!this.#vad.isEmpty()) {
      const { start, samples } = this.#vad.front(false);
      this.#vad.pop();
      const from = this.#keepsSilence ? this.#doneTo : Math.max(this.#doneTo, this.#heardFrom + start);
      const to = Math.min(end, this.#heardFrom + start + samples.length + TAIL);
      if (to > from) pieces.push(this.#piece(from, to));
    }
    return pieces;
  }

  #piece(from: number, to: number): SpeechPiece {
    this.#doneTo = to;
    return { start: from, samples: this.#sound.slice(from, to) };
  }

  /** Somebody speaks without a pause: the model begins anew at the cut, and so forgets what it had gathered. */
  #cut(from: number): SpeechPiece {
    const searched = this.#sound.slice(this.#heardTo - CUT_SEARCH, this.#heardTo);
    const place = this.#heardTo - searched.length + quietestPlace(searched, CUT_WINDOW);
    const piece = this.#piece(from, place);
    this.#vad.reset();
    this.#heardFrom = place;
    this.#heardTo = place;
    this.#speechFrom = null;
    return piece;
  }
}

/** Where the sound is quietest for the length of a window: the best place to cut it. */
function quietestPlace(sound: Float32Array, window: number): number {
  let energy = 0;
  let lowest = Number.POSITIVE_INFINITY;
  let place = Math.floor(sound.length / 2);
  for (let index = 0; index < sound.length; index++) {
    energy += (sound[index] as number) ** 2;
    if (index >= window) energy -= (sound[index - window] as number) ** 2;
    if (index >= window - 1 && energy < lowest) {
      lowest = energy;
      place = index - Math.floor(window / 2);
    }
  }
  return place;
}
