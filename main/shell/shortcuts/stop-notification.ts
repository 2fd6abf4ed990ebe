import { getDesktop, getDesktopProcess } from '#main/foundation/process/running.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { getRecordingOrchestrator } from '#main/speech/recording-orchestrator.ts';
import { type RecordingStopCause, recordingStoppedTitle } from '#resources/texts/notifications.ts';
import { recordingChipService } from '../recording-chip/recording-chip-service.ts';

/** The end of a long recording is written for a while; after this time nobody wonders any more. */
const STOP_PATIENCE_MS = 60_000;

/** Tells the user, who looks at another program, that the shortcut did stop the recording. */
export function notifyWhenShortcutStopsRecording(): void {
  const recorder = getRecordingOrchestrator();
  const { phase, noteId } = recorder.getStatus();
  if (phase !== 'recording' || noteId === null) return;
  const stopWaiting = recorder.onStatusChanged((status) => {
    if (status.phase === 'recording') return;
    end();
    notifyRecordingStopped(noteId, 'shortcut').catch((error) =>
      console.warn('[RecordingShortcut] The notification was not shown:', error),
    );
  });
  const timer = setTimeout(stopWaiting, STOP_PATIENCE_MS);
  const end = () => {
    clearTimeout(timer);
    stopWaiting();
  };
}

export async function notifyRecordingStopped(noteId: string, cause: RecordingStopCause): Promise<void> {
  const { notifications } = getDesktop();
  if (recordingChipService.isMainWindowInFront() || !(await notifications.isSupported())) return;
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  await notifications.show({
    title: recordingStoppedTitle(cause, getSupportedUserLanguage(getDesktopProcess())),
    body: note?.title ?? '',
    onClick: () => void recordingChipService.openNote(noteId),
  });
}
