import type { AudioChunk } from '#shared/audio-chunk.ts';
import { SpeechHelper } from './helper-process.ts';
import { HelperPipeline } from './pipeline.ts';
import type { SpeechPipelineModule, VadContext } from './speech.ts';

/** The models run on the processor, whatever the backend asks for. */
export const speechPipelineModule: SpeechPipelineModule = {
  Pipeline: HelperPipeline,
  createVadContext: ({ model }) => new HelperVadContext(model),
  getGpuDevices: () => [],
  getVulkanDiagnostics: () => ({ incompleteCount: 0, deviceCount: 0, layers: [] }),
};

/** A tenth of a second at a time is soon enough for a meter. */
const BATCH_SAMPLES = 1_600;

class HelperVadContext implements VadContext {
  readonly #helper: SpeechHelper;
  readonly #batch = new Float32Array(BATCH_SAMPLES);
  #length = 0;
  #isSpeech = false;

  constructor(model: string) {
    this.#helper = new SpeechHelper((message) => {
      if (message.event === 'voice') this.#isSpeech = message.isSpeech;
    });
    this.#helper.ask('openVoice', model).catch((error) => {
      if (!this.#helper.hasEnded) console.error('[Speech] The live meter has no ear for speech:', error);
    });
  }

  process(samples: AudioChunk): number {
    if (this.#helper.hasEnded) throw new Error('The helper for live speech detection has ended');
    for (let done = 0; done < samples.length; ) {
      const part = samples.subarray(done, done + BATCH_SAMPLES - this.#length);
      this.#batch.set(part, this.#length);
      this.#length += part.length;
      done += part.length;
      if (this.#length < BATCH_SAMPLES) break;
      this.#helper.tell({ tell: 'voice', value: this.#batch });
      this.#length = 0;
    }
    return this.#isSpeech ? 1 : 0;
  }

  free(): void {
    this.#helper.stop();
  }
}
