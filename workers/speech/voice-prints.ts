import sherpa, { type SpeakerEmbeddingExtractor } from 'sherpa-onnx-node';
import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** Prints are compared only with others of the same model. */
export const VOICE_PRINT_MODEL = 'cam++-zh-en-192';
/** Below it there is no voice to know again. */
const SHORTEST_SECONDS = 0.4;
/** A longer stretch tells no more of a voice, and takes longer. */
const LONGEST_SECONDS = 8;

export class VoicePrinter {
  readonly #extractor: SpeakerEmbeddingExtractor;

  constructor(model: string) {
    this.#extractor = new sherpa.SpeakerEmbeddingExtractor({ model, numThreads: 1 });
  }

  print(speech: Float32Array): Float32Array | undefined {
    if (speech.length < SHORTEST_SECONDS * SAMPLE_RATE) return undefined;
    const stream = this.#extractor.createStream();
    const samples = speech.subarray(0, LONGEST_SECONDS * SAMPLE_RATE);
    stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
    stream.inputFinished();
    // Asked too early it answers with garbage.
    return this.#extractor.isReady(stream) ? this.#extractor.compute(stream, false) : undefined;
  }
}
