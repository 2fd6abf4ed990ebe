import type { NewLectureNote } from '#bridge/contract/lecture-notes.ts';
import { windowlessEvent } from '#bridge/server/caller.ts';
import { runOperation } from '#bridge/server/registry.ts';
import { trackEvent } from '#main/telemetry/analytics.ts';
import type { LectureNote } from '#shared/notes/lecture-note.ts';
import type { RecordingSessionResult } from '#shared/recording/recording-status.ts';
import { getLocalDateString } from '#shared/texts/dates.ts';
import { getRecordingOrchestrator } from './recording-orchestrator.ts';

/** Who asked for a recording to start or stop. */
export type RecordingRequestSource = 'tray' | 'shortcut';

/** In the selected account, as if a window had asked. */
const ask = <Answer>(source: RecordingRequestSource, operation: string, ...args: unknown[]) =>
  runOperation(windowlessEvent(source), operation, args) as Promise<Answer>;

/** Records into a new note, as the settings say. */
export async function startNewRecording(source: RecordingRequestSource): Promise<void> {
  trackEvent('new_recording_requested', { source });
  const empty: NewLectureNote = {
    title: null,
    lecture_date: getLocalDateString(),
    status: 'draft',
    type: 'note',
    folder_id: null,
    channel_id: null,
  };
  const note = await ask<LectureNote>(source, 'lectureNotes:create', empty);
  const { success, error, errorCode } = await ask<RecordingSessionResult>(
    source,
    'diarization:start',
    note.id,
  );
  // Whoever stopped it while it started knows that.
  if (!success && errorCode !== 'recording_start_cancelled') throw new Error(error);
}

export async function stopRecording(source: RecordingRequestSource): Promise<void> {
  console.log(`[Recording] Stop asked for by the ${source}`);
  const recorder = getRecordingOrchestrator();
  const stopped = await recorder.stopSession();
  if (stopped.success) return;
  const { success, error } = await recorder.forceStop({ preserveAudio: true });
  if (!success) throw new Error(error);
}
