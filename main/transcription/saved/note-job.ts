/*
 * Starts the retranscription or diarization of a note's recording as a background job and answers
 * without waiting for its end. Both entry points first ask whether such a job may begin;
 * `startNoteRecordingJob` then finds the recording, claims the note, creates the job and sets the
 * work going. The claim has to outlive the answer, so it is handed to the job. Most refusals come
 * back as an answer with `success: false`, but a claim that fails rejects.
 */
import type { TranscriptionJobAnswer } from '#bridge/contract/transcription.ts';
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { findCanonicalRecordingFile } from '#main/audio/files/recording-file.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { queryNoteDiarizationMode } from '#main/notes/transcripts/transcript-store.ts';
import { failureAnswer } from '#shared/coded-error.ts';
import { noteTitleOrFallback } from '#shared/notes/note-title.ts';
import type { BackgroundJobType } from '#shared/recording/background-job.ts';
import { getRecordingLifecycleBlockedError } from '../files/file-entries.ts';
import { describeBackgroundJobBusy, runDetached } from '../imports/audio-import.ts';
import { createBackgroundJob, retainBackgroundNoteWork } from '../jobs/background-job.ts';
import { executeNoteDiarization } from './diarization.ts';
import { executeNoteRetranscription } from './retranscription.ts';

/** Work on a note's saved recording, as the background job. */

type NoteRecordingJob = (jobId: string, noteId: string, recordingFilePath: string) => Promise<void>;

/** Null where such a job may begin. */
function refusal(): TranscriptionJobAnswer | null {
  const error = getRecordingLifecycleBlockedError();
  // A job that is already running is named first, before whatever blocks recordings.
  return describeBackgroundJobBusy() ?? (error === null ? null : { success: false, error });
}

export async function retranscribeNote(noteId: string, language: string): Promise<TranscriptionJobAnswer> {
  return (
    refusal() ??
    startNoteRecordingJob(noteId, 'existing-note', (jobId, id, filePath) =>
      executeNoteRetranscription(jobId, id, filePath, language),
    )
  );
}

export async function diarizeNoteTranscript(noteId: string): Promise<TranscriptionJobAnswer> {
  const refused = refusal();
  if (refused) return refused;
  const mode = await queryNoteDiarizationMode(noteId);
  // Other modes are turned away before a recording is looked for or the note is claimed.
  if (mode !== 'standard' && mode !== 'mixed') {
    return { success: false, errorCode: 'standard_transcript_required' };
  }
  return startNoteRecordingJob(noteId, 'diarize-note', executeNoteDiarization);
}

/** Answers once the job has begun. Fails with "note_work_active" while others work with the note. */
export async function startNoteRecordingJob(
  noteId: string,
  jobType: BackgroundJobType,
  run: NoteRecordingJob,
): Promise<TranscriptionJobAnswer> {
  const filePath = await findCanonicalRecordingFile(noteId);
  if (!filePath) return { success: false, errorCode: 'recording_missing' };
  // Stands outside the `try`: if the claim fails there is nothing to release, and the error goes
  // to the caller as it is.
  const release = acquireNoteWork(getAccountOperationContext()?.accountId, [noteId], 'transcription');
  try {
    await assertNoteWorkNotReserved(noteId);
    const note = await DatabaseService.getInstance().lectureNotes.getLectureNoteById(noteId);
    const jobId = createBackgroundJob(noteTitleOrFallback(note?.title), noteId, true, jobType);
    // From here the job holds the claim, and `finish` is called once the detached work has
    // resolved.
    const finish = retainBackgroundNoteWork(jobId, release);
    // Not awaited, so the caller gets the job's id while the work runs. Its later failures show in
    // the job, not in this answer.
    void runDetached(jobId, () => run(jobId, noteId, filePath)).then(finish);
    return { success: true, noteId, jobId };
  } catch (error) {
    // Reached when the reservation check, the note lookup or the job's creation fails. Without it
    // the note would stay claimed with no job to let it go.
    release();
    return failureAnswer(error);
  }
}
