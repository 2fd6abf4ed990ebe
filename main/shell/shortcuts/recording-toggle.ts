import {
  getRecordingOrchestrator,
  startNewRecording,
  stopRecording,
} from '#main/speech/recording-orchestrator.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import { recordingChipService } from '../recording-chip/recording-chip-service.ts';
import { tellMainPage } from '../windows/main-page.ts';
import { getMainWindow } from '../windows/main-window.ts';
import { notifyWhenShortcutStopsRecording } from './stop-notification.ts';

/** What a press of the recording shortcut does. */
export async function toggleRecordingFromShortcut(): Promise<void> {
  if (getRecordingOrchestrator().isLifecycleActive) {
    notifyWhenShortcutStopsRecording();
    return stopRecording('shortcut');
  }
  // The second press takes back what the first one offered.
  if (recordingChipService.cancelStartCard()) return;
  if (getMainWindow() && recordingChipService.showStartCard(() => void startFromCard())) return;
  await startNewRecording('shortcut');
}

async function startFromCard(): Promise<void> {
  if (!getMainWindow()) return startNewRecording('shortcut');
  trackEvent('new_recording_requested', { source: 'shortcut' });
  tellMainPage('app:startRecording', [null, null, { followSystemAudioSetting: true }]);
}
