/*
 * Decides what one press of the recording shortcut does from the state at that moment. An active
 * recording is stopped, an open start card is taken back, and otherwise a card is offered; where
 * no card can be shown, recording starts at once.
 */
import type { App, MainWindow } from '#main/foundation/app.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { startNewRecording, stopRecording } from '#main/speech/recording/recording-requests.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { RecordingChipService } from '../recording-chip/recording-chip-service.ts';
import { notifyWhenShortcutStopsRecording } from './stop-notification.ts';

export interface Needs extends Pick<App, 'program' | 'desktop' | 'mainWindow'> {
  readonly recordingChip: RecordingChipService;
}

/** What a press of the recording shortcut does. */
export async function toggleRecordingFromShortcut(app: Needs): Promise<void> {
  const { mainWindow, recordingChip } = app;
  if (getRecordingOrchestrator().isLifecycleActive) {
    // Has to come before the stop: it does nothing unless the recorder is still in the phase
    // 'recording', and then waits for that phase to end.
    notifyWhenShortcutStopsRecording(app);
    return stopRecording('shortcut');
  }
  // The second press takes back what the first one offered.
  if (recordingChip.cancelStartCard()) return;
  // Without a main window no card is tried at all.
  if (mainWindow.get() && recordingChip.showStartCard({ start: () => void startFromCard(mainWindow) }))
    return;
  await startNewRecording('shortcut');
}

async function startFromCard(mainWindow: MainWindow): Promise<void> {
  // Looks again, because the window may have been closed while the card was waiting for an answer.
  if (!mainWindow.get()) return startNewRecording('shortcut');
  trackEvent('new_recording_requested', { source: 'shortcut' });
  mainWindow.tell('app:startRecording', [null, null, { followSystemAudioSetting: true }]);
}
