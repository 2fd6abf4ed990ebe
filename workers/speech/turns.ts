import { SoundBuffer } from '#platform/speech/sound-buffer.ts';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { likenessOf, SpeakerSorter } from './speakers.ts';
import { LONGEST_PIECE, type SpeechPiece } from './speech-finder.ts';
import type { VoicePrinter } from './voice-prints.ts';

/** After a longer pause the words before it help no more. */
const LONGEST_PAUSE = 0.8 * SAMPLE_RATE;
/** Less alike than this a stretch is somebody else's, whoever else it sounds like. */
const LEAST_LIKENESS = 0.3;
/** How far a sentence may seem to end from the pause that really ends it. */
const PAUSE_TOLERANCE = 1.5 * SAMPLE_RATE;

/** What one speaker says in one go. */
export interface Turn extends SpeechPiece {
  /** Where the speech between its pauses begins and ends. */
  parts: { from: number; to: number }[];
}

interface OpenTurn {
  parts: Turn['parts'];
  speaker: number | null;
  print: Float32Array | undefined;
}

/** What was settled before a helper began anew, and by whom it was said. */
interface Earlier {
  pieces: readonly { print?: Float32Array; duration: number }[];
  speakers: readonly number[];
}

/**
 * Puts a speaker's stretches together again: in noise, words are understood by those around them. Whoever listens live
 * can't wait for that.
 */
export class TurnJoiner {
  readonly #sound: SoundBuffer;
  readonly #printer: VoicePrinter | undefined;
  /** Hears each stretch by itself. */
  readonly #sorter = new SpeakerSorter();
  #turn: OpenTurn | null = null;

  constructor(position: number, printer: VoicePrinter | undefined, { pieces, speakers }: Earlier) {
    this.#sound = new SoundBuffer(position);
    this.#printer = printer;
    if (!printer) return;
    for (const { print, duration } of pieces) this.#sorter.add(print, duration);
    this.#sorter.goOnFrom(speakers);
  }

  /** Where the turn begins that may still go on. */
  get start(): number | undefined {
    return this.#turn?.parts[0]?.from;
  }

  /** All of the stream, pauses included. */
  hear(sound: Float32Array): void {
    this.#sound.append(sound);
  }

  /** Answers the turns that have ended; no later piece begins before `settledTo`. */
  join(pieces: readonly SpeechPiece[], settledTo: number): Turn[] {
    const ended = pieces.flatMap((piece) => this.#add(piece));
    const end = this.#turn?.parts.at(-1)?.to ?? settledTo;
    if (settledTo - end >= LONGEST_PAUSE) ended.push(...this.end());
    this.#sound.forgetBefore(this.start ?? settledTo);
    return ended;
  }

  #add({ start, samples }: SpeechPiece): Turn[] {
    const part = { from: start, to: start + samples.length };
    const print = this.#printer?.print(samples);
    let speaker: number | null = null;
    if (this.#printer) {
      this.#sorter.add(print, samples.length / SAMPLE_RATE);
      speaker = this.#sorter.sort().at(-1) ?? null;
    }
    const turn = this.#turn;
    const last = turn?.parts.at(-1);
    const goesOn =
      turn &&
      last &&
      turn.speaker === speaker &&
      part.from - last.to < LONGEST_PAUSE &&
      part.to - (this.start ?? 0) <= LONGEST_PIECE &&
      (!print || !turn.print || likenessOf(print, turn.print) >= LEAST_LIKENESS);
    if (goesOn) {
      turn.parts.push(part);
      turn.print = print ?? turn.print;
      return [];
    }
    const ended = this.end();
    this.#turn = { parts: [part], speaker, print };
    return ended;
  }

  /** Nothing more comes. */
  end(): Turn[] {
    const parts = this.#turn?.parts;
    this.#turn = null;
    const [first] = parts ?? [];
    const last = parts?.at(-1);
    if (!parts || !first || !last) return [];
    return [{ start: first.from, samples: this.#sound.slice(first.from, last.to), parts }];
  }
}

/** Lines that can be found in the sound: the text is cut where a sentence ends in a pause. */
export function cutAtPauses(
  text: string,
  parts: Turn['parts'],
): { text: string; from: number; to: number }[] {
  const sentences = text.match(/.+?(?:[.!?…]["'”’)]*(?:\s+|$)|[。？！]|$)/gsu) ?? [text];
  const pauses = findPauses(sentences, parts);
  const cuts = [...pauses.keys(), sentences.length - 1];
  return cuts.map((last, index) => {
    const first = index === 0 ? 0 : (cuts[index - 1] as number) + 1;
    const firstPart = parts[pauses.get(first - 1) ?? 0];
    const lastPart = parts[(pauses.get(last) ?? parts.length) - 1];
    return {
      text: sentences
        .slice(first, last + 1)
        .join('')
        .trim(),
      from: firstPart?.from ?? 0,
      to: lastPart?.to ?? 0,
    };
  });
}

/** By the sentence that ends in it, the index of the part after each pause. */
function findPauses(sentences: readonly string[], parts: Turn['parts']): Map<number, number> {
  const letters = runningSums(sentences.map((sentence) => sentence.length));
  const places = runningSums(parts.map(({ from, to }) => to - from));
  const allLetters = letters.pop() ?? 0;
  const end = places.pop() ?? 0;
  const found = new Map<number, number>();
  // Everybody speaks about as fast all the time. Counted from the last pause that was found, errors don't add up.
  let last = { letters: 0, place: 0 };
  for (const [sentence, written] of letters.entries()) {
    const pace = (end - last.place) / (allLetters - last.letters);
    const ends = letters.map((count) => last.place + (count - last.letters) * pace);
    const pause = nearestTo(ends[sentence] as number, places);
    const place = places[pause];
    if (place === undefined || place <= last.place || nearestTo(place, ends) !== sentence) continue;
    if (Math.abs(place - (ends[sentence] as number)) > PAUSE_TOLERANCE) continue;
    found.set(sentence, pause + 1);
    last = { letters: written, place };
  }
  return found;
}

function runningSums(values: readonly number[]): number[] {
  let sum = 0;
  return values.map((value) => (sum += value));
}

/** The index of the nearest place. */
function nearestTo(place: number, places: readonly number[]): number {
  const distances = places.map((other) => Math.abs(other - place));
  return distances.indexOf(Math.min(...distances));
}
