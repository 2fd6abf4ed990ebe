import type { Vad } from 'sherpa-onnx-node';
import { joinChunks } from '#shared/audio-chunk.ts';
import { createVad, VAD_WINDOW } from './speech-finder.ts';

/** A meter shall light up with the first syllable, and go out between sentences. */
const PAUSE_SECONDS = 0.15;
const SHORTEST_SPEECH_SECONDS = 0.05;

/** Tells whether somebody speaks now. */
export class LiveVoice {
  readonly #vad: Vad;
  readonly #tell: (isSpeech: boolean) => void;
  #rest = new Float32Array(0);
  #isSpeech = false;

  constructor(model: string, tell: (isSpeech: boolean) => void) {
    this.#vad = createVad(model, PAUSE_SECONDS, SHORTEST_SPEECH_SECONDS);
    this.#tell = tell;
  }

  hear(samples: Float32Array): void {
    const sound = joinChunks([this.#rest, samples]);
    let done = 0;
    for (; sound.length - done >= VAD_WINDOW; done += VAD_WINDOW) {
      this.#vad.acceptWaveform(sound.slice(done, done + VAD_WINDOW));
      // Nobody asks for the speech itself.
      while (!this.#vad.isEmpty()) this.#vad.pop();
    }
    this.#rest = sound.slice(done);
    if (this.#vad.isDetected() === this.#isSpeech) return;
    this.#isSpeech = !this.#isSpeech;
    this.#tell(this.#isSpeech);
  }
}
