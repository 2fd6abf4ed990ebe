import { safeBroadcast } from '#bridge/server/events.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from '#main/audio/recording-file.ts';
import { refreshFileArtifactsAfterWrite } from '#main/notes/files/file-artifacts.ts';
import { resolveTranscriptOffset } from '#main/notes/transcripts/transcript-entries.ts';
import { recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { resolveSttSessionSentinel } from '../pipeline-safety.ts';

export type RunInAccount = <T>(accountId: string | null, work: () => Promise<T>) => Promise<T>;

/**
 * A recording that was running when Orvo was killed: its file and its lines are there, but the end was never written
 * down. Records that part as a gap of the transcript and answers its id.
 */
export async function recoverKilledRecording(runInAccount: RunInAccount): Promise<string | null> {
  const left = resolveSttSessionSentinel();
  if (!left?.noteId || left.recordingOffsetMs === undefined) return null;
  const { noteId, accountId = null, sessionId, recordingOffsetMs, transcribedUntilMs } = left;
  return runInAccount(accountId, async () => {
    const filePath = await findCanonicalRecordingFile(noteId);
    const endMs = filePath && (await readRecordingDurationMs(filePath));
    if (!filePath || !endMs) return null;
    // What is stored of the file is from its first moment.
    await refreshFileArtifactsAfterWrite(filePath);
    const lastLineEnd = resolveTranscriptOffset(await getExistingEntries(noteId)).offsetMs;
    const startedAt = Number(sessionId.split('-').at(-1));
    const id = await recordTranscriptGap({
      noteId,
      startMs: Math.max(recordingOffsetMs, transcribedUntilMs ?? 0, lastLineEnd),
      endMs,
      sessionId,
      wallClockBaseMs: startedAt - recordingOffsetMs,
      wait: null,
    });
    if (id) safeBroadcast('transcriptGaps:changed', { noteId });
    return id;
  });
}
