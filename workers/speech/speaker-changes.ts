import sherpa, { type OfflineSpeakerDiarization } from 'sherpa-onnx-node';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';
import { likenessOf } from './speakers.ts';
import type { SpeechPiece } from './speech-finder.ts';
import type { VoicePrinter } from './voice-prints.ts';

/** Two people hardly fit into less. */
const SHORTEST_PIECE_SECONDS = 2;
/** Shorter parts are written down badly, and are mostly a cough or an overlap. */
const SHORTEST_PART_SECONDS = 0.6;
/**
 * In a room with an echo one voice is often taken for two, and the sentence that is cut there loses words. Two people are
 * hardly ever as alike as this.
 */
const SAME_VOICE = 0.4;

/** People answer each other without a pause: finds where the voice changes inside a stretch of speech. */
export class SpeakerChanges {
  readonly #diarizer: OfflineSpeakerDiarization;
  readonly #printer: VoicePrinter;

  constructor(segmentationModel: string, printModel: string, printer: VoicePrinter) {
    this.#printer = printer;
    this.#diarizer = new sherpa.OfflineSpeakerDiarization({
      segmentation: { pyannote: { model: segmentationModel, windowShiftRatio: 0.25 }, numThreads: 1 },
      embedding: { model: printModel, numThreads: 1 },
      clustering: { numClusters: -1, threshold: 0.6 },
      minDurationOn: 0.3,
      minDurationOff: 0.5,
    });
  }

  split(piece: SpeechPiece): SpeechPiece[] {
    const { start, samples } = piece;
    if (samples.length < SHORTEST_PIECE_SECONDS * SAMPLE_RATE) return [piece];
    const cuts: number[] = [];
    const shortest = SHORTEST_PART_SECONDS * SAMPLE_RATE;
    let before: { end: number; speaker: number } | null = null;
    for (const turn of this.#diarizer.process(samples)) {
      // Both may speak for a moment; the middle of it is as good as any place.
      const place = before ? Math.round(((before.end + turn.start) / 2) * SAMPLE_RATE) : 0;
      const isLongEnough = place - (cuts.at(-1) ?? 0) >= shortest && samples.length - place >= shortest;
      if (before && before.speaker !== turn.speaker && isLongEnough) cuts.push(place);
      before = turn;
    }
    const kept = this.#withoutSameVoice(samples, cuts);
    return [0, ...kept].map((from, index) => ({
      start: start + from,
      samples: samples.slice(from, kept[index]),
    }));
  }

  /** What lies between two cuts is compared with all that the speaker before it has said. */
  #withoutSameVoice(samples: Float32Array, cuts: readonly number[]): number[] {
    const kept: number[] = [];
    for (const [index, cut] of cuts.entries()) {
      const before = this.#printer.print(samples.subarray(kept.at(-1) ?? 0, cut));
      const after = this.#printer.print(samples.subarray(cut, cuts[index + 1]));
      if (!before || !after || likenessOf(before, after) < SAME_VOICE) kept.push(cut);
    }
    return kept;
  }
}
