/*
 * Builds a real `PipelineService` on fixed answers, so that a test chooses through `load` which
 * recogniser runs.
 */
import type { SpeechPipeline } from '#platform/speech/speech.ts';
import { CodedError } from '#shared/coded-error.ts';
import { PipelineService } from './pipeline-service.ts';

/** For tests: a service on a recogniser of the test's own, without models, settings or a cloud that answers. */
export function createTestPipelineService(load: () => Promise<SpeechPipeline>): PipelineService {
  return new PipelineService({
    resolveServerType: () => 'metal',
    // A request that names no backend counts as on-device; any other is marked for the cloud, for
    // which `resolveTranscriptionApi` has nothing but a rejection.
    resolveRequestedTranscription: ({ transcriptionBackend = 'onDevice' }) => ({
      useTranscriptionApi: transcriptionBackend !== 'onDevice',
      cloudProvider: 'orvo',
    }),
    currentAccount: () => null,
    resolveTranscriptionApi: () => Promise.reject(new CodedError('CLOUD_TRANSCRIPTION_AUTH_FAILED')),
    buildConfig: async () => ({
      segModelPath: '',
      vadModelPath: '',
      noPrints: true,
      agcEnabled: true,
      silenceDisposalEnabled: true,
    }),
    // The test's `load` runs anew at each call, so it can hand out another recogniser, delay it or
    // fail.
    load: async () => ({ pipeline: await load(), backend: 'vulkan' }),
    openSession: (pipeline) => pipeline.createSession(),
    reportExclamationOnlyOutput: () => false,
  });
}
