import { ModelManager } from '#main/models/model-manager.ts';
import { speechPipelineModule } from '#platform/speech/module.ts';
import type { GpuDevice, VadContext } from '#platform/speech/speech.ts';
import { GpuProbe } from './gpu-probe.ts';
import { PipelineBackends } from './pipeline-backend.ts';
import {
  blacklistOpenvino,
  createSessionGuarded,
  isOpenvinoBlacklisted,
  loadPipelineGuarded,
  preparePipelineSafety,
  resolvePipelineLoadSentinel,
} from './pipeline-safety.ts';
import { PipelineService, setPipelineService } from './pipeline-service.ts';
import { SpeechModels } from './speech-models.ts';
import {
  resolveRequestedTranscription,
  resolveServerType,
  resolveTranscriptionApi,
} from './transcription-mode.ts';

export interface SpeechNeeds {
  models: ModelManager;
  appVersion: string;
  isAppQuitting: () => boolean;
}

let probe: GpuProbe | null = null;

/** Makes the one pipeline service. Nothing is loaded before somebody asks for it. */
export function startSpeech({ models: manager, appVersion, isAppQuitting }: SpeechNeeds): PipelineService {
  preparePipelineSafety(appVersion);
  const module = speechPipelineModule;
  const { platform } = process;
  const models = new SpeechModels(manager);
  const gpus = new GpuProbe({ platform, module, isAppQuitting, describeGpus: async () => '' });
  probe = gpus;
  const backends = new PipelineBackends({
    platform,
    getGpuDevices: () => gpus.getGpuDevices(),
    resolveOpenvinoEncoderPath: () => models.resolveOpenvinoEncoderPath(),
    load: (config, signal) => loadPipelineGuarded(module, config, signal),
  });
  const service = new PipelineService({
    resolveServerType,
    resolveRequestedTranscription,
    resolveTranscriptionApi,
    buildConfig: (request, language) => models.buildBasePipelineConfig(request, language),
    async load(config, { serverType, gpuDevice }, target, signal) {
      const needsEncoder = platform === 'darwin' && serverType === 'coreml' && config.whisperModelPath;
      return backends.load(config, {
        modelDir: await models.getModelDir(),
        serverType,
        gpuDevice,
        target,
        signal,
        whisperEncoderPath: needsEncoder ? await models.resolveWhisperEncoderPath() : '',
      });
    },
    openSession: createSessionGuarded,
    reportExclamationOnlyOutput(backend, count) {
      console.warn(`[PipelineService] ${count} segments came back as only exclamation marks on ${backend}`);
      if (backend !== 'openvino-hybrid' || isOpenvinoBlacklisted()) return false;
      blacklistOpenvino('exclamation_output');
      return true;
    },
  });
  setPipelineService(service);
  resolvePipelineLoadSentinel().catch((error) => {
    console.error('[PipelineSafety] The last run’s load could not be looked at:', error);
  });
  return service;
}

/** For the choice in the settings; empty where there is none. */
export async function getGpuDevices(): Promise<GpuDevice[]> {
  return probe ? probe.getGpuDevices() : [];
}

/** Tells speech from other sound for the level meter of a recording. */
export async function createLiveVadContext(): Promise<VadContext> {
  const model = await new SpeechModels(ModelManager.getInstance()).getVadModelPath();
  return speechPipelineModule.createVadContext({ model, n_threads: 1, no_prints: true });
}
