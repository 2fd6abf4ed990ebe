import { currentAccount } from '#main/accounts/current-account.ts';
import type { ModelManager } from '#main/models/downloads/model-manager.ts';
import type { SpeechRecognitionEvent, SpeechRecognitionSession } from '#platform/audio/audio.ts';
import type { VadContext } from '#platform/speech/speech.ts';
import type { GpuDevice } from '#shared/recording/gpu-device.ts';
import type { PipelineLoader } from './pipeline/pipeline-loader.ts';
import {
  blacklistOpenvino,
  createSessionGuarded,
  isOpenvinoBlacklisted,
  preparePipelineSafety,
  resolvePipelineLoadSentinel,
} from './pipeline/pipeline-safety.ts';
import { PipelineService, setPipelineService } from './pipeline/pipeline-service.ts';
import { SpeechRecognition } from './speech-recognition.ts';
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

let whenLoading: (() => Promise<PipelineLoader>) | null = null;

/** Makes the one pipeline service. Nothing is loaded before somebody asks for it. */
export function startSpeech(needs: SpeechNeeds): PipelineService {
  preparePipelineSafety(needs.appVersion);
  let loader: Promise<PipelineLoader> | null = null;
  const getLoader = () => {
    loader ??= import('./pipeline/pipeline-loader.ts').then((file) => new file.PipelineLoader(needs));
    return loader;
  };
  whenLoading = getLoader;
  const service = new PipelineService({
    resolveServerType,
    resolveRequestedTranscription,
    currentAccount,
    resolveTranscriptionApi,
    buildConfig: async (...request) => (await getLoader()).buildConfig(...request),
    load: async (...request) => (await getLoader()).load(...request),
    openSession: createSessionGuarded,
    reportExclamationOnlyOutput(backend, count) {
      console.warn(`[PipelineService] ${count} segments came back as only exclamation marks on ${backend}`);
      if (backend !== 'openvino-hybrid' || isOpenvinoBlacklisted()) return false;
      blacklistOpenvino('exclamation_output');
      return true;
    },
  });
  needs.models.events.on('downloadCompleted', () => service.replaceModels());
  setPipelineService(service);
  resolvePipelineLoadSentinel().catch((error) => {
    console.error('[PipelineSafety] The last run’s load could not be looked at:', error);
  });
  return service;
}

/** For the choice in the settings; empty where there is none. */
export async function getGpuDevices(): Promise<GpuDevice[]> {
  return (await whenLoading?.())?.getGpuDevices() ?? [];
}

/** Tells speech from other sound for the level meter of a recording. */
export async function createLiveVadContext(): Promise<VadContext> {
  const loader = await whenLoading?.();
  if (!loader) throw new Error('Speech recognition has not started yet');
  return loader.createLiveVadContext();
}

/** Writes down what is said into a text field, also while the pipeline serves a recording. */
export function startSpeechRecognition(
  language: string,
  onEvent: (event: SpeechRecognitionEvent) => void,
): SpeechRecognitionSession | null {
  if (!whenLoading) return null;
  const loading = whenLoading().then((loader) => loader.loadRecognizer(language));
  return new SpeechRecognition(loading, onEvent);
}
