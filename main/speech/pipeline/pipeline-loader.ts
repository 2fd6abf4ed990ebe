/*
 * Joins the model files, the graphics card probe and the choice of backend into the functions that
 * a pipeline service needs for loading. A load takes a finished base config, adds the model
 * directory and, where needed, the encoder, and hands both to the backends. Those call back into
 * this object for the card list and the encoder path, and send each attempt through the guarded
 * load, which keeps a record on disk meanwhile. A separate recogniser and the voice detection
 * context go straight to the speech module instead.
 */
import { speechPipelineModule } from '#platform/speech/module.ts';
import type { SpeechPipeline, VadContext } from '#platform/speech/speech.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import { GpuProbe } from '../machine/gpu-probe.ts';
import { SpeechModels } from '../speech-models.ts';
import type { SpeechNeeds } from '../start-speech.ts';
import { PipelineBackends } from './pipeline-backend.ts';
import { resolvePipelineLanguage } from './pipeline-load.ts';
import { loadPipelineGuarded } from './pipeline-safety.ts';
import type { PipelineServiceParts } from './pipeline-service.ts';

/** Everything around the speech module that only a load needs; its own file, because no start of Orvo does. */
export class PipelineLoader {
  readonly #models: SpeechModels;
  readonly #gpus: GpuProbe;
  readonly #backends: PipelineBackends;

  constructor({ models, isAppQuitting }: SpeechNeeds) {
    const module = speechPipelineModule;
    const { platform } = process;
    this.#models = new SpeechModels(models);
    this.#gpus = new GpuProbe({ platform, module, isAppQuitting, describeGpus: async () => '' });
    this.#backends = new PipelineBackends({
      platform,
      getGpuDevices: () => this.getGpuDevices(),
      resolveOpenvinoEncoderPath: () => this.#models.resolveOpenvinoEncoderPath(),
      load: (config, signal) => loadPipelineGuarded(module, config, signal, this.#models.replaceDamaged),
    });
  }

  buildConfig: PipelineServiceParts['buildConfig'] = (request, language) =>
    this.#models.buildBasePipelineConfig(request, language);

  load: PipelineServiceParts['load'] = async (config, { serverType, gpuDevice }, target, signal) => {
    // The encoder path is resolved only for a Mac with the coreml server and a local Whisper
    // model; an empty model path counts as none. Elsewhere the backend gets "", which the other
    // kinds don't read.
    const needsEncoder = process.platform === 'darwin' && serverType === 'coreml' && config.whisperModelPath;
    return this.#backends.load(config, {
      modelDir: await this.#models.getModelDir(),
      serverType,
      gpuDevice,
      target,
      signal,
      whisperEncoderPath: needsEncoder ? await this.#models.resolveWhisperEncoderPath() : '',
    });
  };

  /** A recogniser beside the pipeline, whatever that is busy with. */
  async loadRecognizer(language: string): Promise<SpeechPipeline> {
    // Runs on the device whatever the settings say: the cloud is switched off here, so "auto" as
    // language becomes "" and not undefined.
    const config = await this.#models.buildBasePipelineConfig(
      { transcriptionOnly: true, diarizationOnly: false, useTranscriptionApi: false },
      resolvePipelineLanguage(language, false),
    );
    // The backend is fixed to Vulkan with no card named, so neither the card list nor the choice
    // of backends plays a part.
    return speechPipelineModule.Pipeline.load(
      { ...config, backend: { type: 'vulkan' } },
      undefined,
      this.#models.replaceDamaged,
    );
  }

  getGpuDevices(): Promise<GpuDevice[]> {
    return this.#gpus.getGpuDevices();
  }

  async createLiveVadContext(): Promise<VadContext> {
    const model = await this.#models.getVadModelPath();
    return speechPipelineModule.createVadContext({ model, n_threads: 1, no_prints: true });
  }
}
