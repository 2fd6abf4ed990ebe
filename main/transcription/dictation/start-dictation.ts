/*
 * Builds the dictation service from the process-wide audio, pipeline and recorder, registers it
 * and starts it. Recordings and background jobs are joined into one question, whether speech is
 * taken, and one signal that it may be free again.
 */
import { getAudioSystem } from '#main/audio/capture/audio-system.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { isBackgroundJobActive, onBackgroundJobEnded } from '../jobs/background-job.ts';
import { QuickTranscribeOverlay } from './quick-transcribe-overlay.ts';
import {
  type DictationNeeds,
  QuickTranscribeService,
  setQuickTranscribeService,
} from './quick-transcribe-service.ts';

interface Needs extends Pick<DictationNeeds, 'pause'> {
  readonly desktop: Desktop;
}

/** Listens for the shortcut of dictation as soon as, and as long as, the user has it on. */
export function startDictation({ desktop, pause }: Needs): QuickTranscribeService {
  const recorder = getRecordingOrchestrator();
  const service = new QuickTranscribeService({
    desktop,
    pause,
    overlay: new QuickTranscribeOverlay(desktop),
    audio: getAudioSystem(),
    speech: getPipelineService(),
    isSpeechTaken: () => recorder.isLifecycleActive || isBackgroundJobActive(),
    onSpeechGivenBack(listener) {
      // The listener hears either source ending, even while the other still runs, so it has to
      // check again. The returned function ends both subscriptions.
      const stops = [recorder.onStatusChanged(listener), onBackgroundJobEnded(listener)];
      return () => {
        for (const stop of stops) stop();
      };
    },
  });
  setQuickTranscribeService(service);
  service.start();
  return service;
}
