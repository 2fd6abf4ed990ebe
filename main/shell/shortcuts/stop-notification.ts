/*
 * Tells the user by notification that a recording has ended, with a click leading to its note. The
 * first function is called before the stop is requested and listens to the recorder; once the
 * phase is no longer 'recording' it hands note and account to the second, which shows the
 * notification.
 */
import type { App } from '#main/foundation/app.ts';
import { getSupportedUserLanguage } from '#main/foundation/settings/language.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import { type RecordingStopCause, recordingStoppedTitle } from '#resources/texts/notifications.ts';
import type { RecordingChipService } from '../recording-chip/recording-chip-service.ts';

/** The end of a long recording is written for a while; after this time nobody wonders any more. */
const STOP_PATIENCE_MS = 60_000;

interface Needs extends Pick<App, 'program' | 'desktop'> {
  readonly recordingChip: RecordingChipService;
}

/** Tells the user, who looks at another program, that the shortcut did stop the recording. */
export function notifyWhenShortcutStopsRecording(needs: Needs): void {
  const recorder = getRecordingOrchestrator();
  const { phase, noteId } = recorder.getStatus();
  // An active recorder can be in another phase, for instance already stopping; then there is no
  // end left to wait for.
  if (phase !== 'recording' || noteId === null) return;
  // Read while the session is still running, since the click that needs it comes later.
  const accountId = recorder.getSessionAccountId();
  // Uses `end`, a constant set further down, so it must not be called with another phase while
  // still subscribing.
  const stopWaiting = recorder.onStatusChanged((status) => {
    if (status.phase === 'recording') return;
    // Stops listening first, so later phases of the same recording don't notify again.
    end();
    notifyRecordingStopped(needs, { noteId, accountId }, 'shortcut').catch((error) =>
      console.warn('[RecordingShortcut] The notification was not shown:', error),
    );
  });
  // Gives up silently: a recording that ends after 61 seconds brings no notification.
  const timer = setTimeout(stopWaiting, STOP_PATIENCE_MS);
  const end = () => {
    clearTimeout(timer);
    stopWaiting();
  };
}

export async function notifyRecordingStopped(
  { program, desktop, recordingChip }: Needs,
  { noteId, accountId }: { noteId: string; accountId: string | null | undefined },
  cause: RecordingStopCause,
): Promise<void> {
  const { notifications } = desktop;
  // Whoever has the main window in front sees the end there.
  if (recordingChip.isMainWindowInFront() || !(await notifications.isSupported())) return;
  // If no note is found, the notification still appears, with an empty body.
  const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
  await notifications.show({
    title: recordingStoppedTitle(cause, getSupportedUserLanguage(program)),
    body: note?.title ?? '',
    onClick: () => void recordingChip.openNote(noteId, accountId),
  });
}
