/*
 * Describes the speech part of the program as a set of hooks for its host to call. Opening creates
 * the orchestrator that the handlers, the recovery service and the quit step later fetch, so it
 * has to come first. It also picks up the trace of a recording that was cut off, which the service
 * uses once a window is there.
 */
import { isAppQuitting } from '#main/foundation/process/quitting.ts';
import type { Room } from '#main/foundation/room.ts';
import { ModelManager } from '#main/models/downloads/model-manager.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { resolveSttSessionSentinel, type SttSessionSentinel } from './pipeline/pipeline-safety.ts';
import { getPipelineService } from './pipeline/pipeline-service.ts';
import { type SavedTranscriptHandlers, setupLiveRecordingHandlers } from './recording/operations.ts';
import type { RecordingNeeds } from './recording/recording-needs.ts';
import {
  getRecordingOrchestrator,
  RecordingOrchestrator,
  setRecordingOrchestrator,
} from './recording/recording-orchestrator.ts';
import { PIPELINE_SAFETY, transcribeInCloudOnly, turnDiarizationOnOnce } from './settings.ts';
import { setupSpeakerProfileHandlers } from './speakers/operations.ts';
import { startSpeech } from './start-speech.ts';

interface Needs {
  /** What a live recording asks of those who work with its text. */
  readonly createRecordingNeeds: (desktop: Desktop) => RecordingNeeds;
  readonly savedTranscripts: SavedTranscriptHandlers;
  /** Ends what else uses the speech engine, when Orvo quits. */
  readonly endTranscriptions: () => Promise<unknown>;
}

export function speech({ createRecordingNeeds, savedTranscripts, endTranscriptions }: Needs): Room {
  // Filled on opening and read when the service starts; null means that there is nothing to
  // recover.
  let killed: SttSessionSentinel | null = null;
  return {
    name: 'speech',
    settings: [PIPELINE_SAFETY],
    repairSettings(program) {
      turnDiarizationOnOnce();
      // Macs with Intel processors are switched to cloud transcription.
      if (program.platform === 'darwin' && process.arch === 'x64') transcribeInCloudOnly();
    },
    open({ program, desktop }) {
      setRecordingOrchestrator(new RecordingOrchestrator(createRecordingNeeds(desktop)));
      startSpeech({ models: ModelManager.getInstance(), appVersion: program.version, isAppQuitting });
      // Read before a new recording leaves its own.
      killed = resolveSttSessionSentinel();
    },
    operations() {
      setupLiveRecordingHandlers(getRecordingOrchestrator(), savedTranscripts);
      setupSpeakerProfileHandlers();
    },
    services: [
      {
        name: 'killedRecording',
        moment: 'withWindow',
        // The recovery gets a way to run its work under a given account id, as the recording may
        // belong to another account than the present one.
        start: ({ accounts }) =>
          killed && getRecordingOrchestrator().recover(killed, (id, work) => accounts.run(id, work)),
      },
    ],
    cleanUps: {
      async transcription() {
        // Both have to end before the pipeline is closed, since they may still need it for their
        // last text. They run side by side to keep quitting short.
        await Promise.all([getRecordingOrchestrator().finishForQuit(), endTranscriptions()]);
        await getPipelineService().closePipeline();
      },
    },
  };
}
