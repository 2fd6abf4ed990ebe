import { safeBroadcast } from '#bridge/server/events.ts';
import { findCanonicalRecordingFile, readRecordingDurationMs } from '#main/audio/files/recording-file.ts';
import { MIN_GAP_MS } from '#main/notes/constants.ts';
import { resolveTranscriptOffset } from '#main/notes/transcripts/transcript-entries.ts';
import { listTranscriptGaps, recordTranscriptGap } from '#main/notes/transcripts/transcript-gaps.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { SttSessionSentinel } from '../pipeline/pipeline-safety.ts';

/**
 * A recording that was running when Orvo was killed: its sound and its lines are in the note, but what was said last
 * never got written down. Records that part as a gap of the transcript and answers its id.
 */
export async function recordGapOfKilledRecording(killed: SttSessionSentinel): Promise<string | null> {
  const { noteId, sessionId, recordingOffsetMs, transcribedUntilMs, language } = killed;
  if (!noteId || recordingOffsetMs === undefined) return null;
  const filePath = await findCanonicalRecordingFile(noteId);
  const endMs = filePath && (await readRecordingDurationMs(filePath));
  if (!endMs) return null;
  const { offsetMs: lastLineEndMs } = resolveTranscriptOffset(await getExistingEntries(noteId));
  const startMs = Math.max(recordingOffsetMs, transcribedUntilMs ?? 0, lastLineEndMs);
  // A full disk may have taken this though not the words, and filled twice they would stand there twice.
  const known = (await listTranscriptGaps(noteId)).find(
    (gap) => gap.startMs - startMs < MIN_GAP_MS && endMs - gap.endMs < MIN_GAP_MS,
  );
  if (known) return known.id;
  const startedAt = Number(sessionId.split('-').at(-1));
  const id = await recordTranscriptGap({
    noteId,
    startMs,
    endMs,
    sessionId,
    wallClockBaseMs: startedAt - recordingOffsetMs,
    wait: null,
    ...(language && { language }),
  });
  if (id) safeBroadcast('transcriptGaps:changed', { noteId });
  return id;
}
