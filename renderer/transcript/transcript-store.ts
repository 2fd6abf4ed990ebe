/*
 * Sends a window's edits, replacements, deletions and clearing of one note's transcript to the
 * account's data API, then tells the window's readers what changed. Each change waits for its API
 * call before it sends a notice, so a rejected call reaches the caller as an error and announces
 * nothing. Lines are addressed by their times rather than by their place in the list, since a
 * running recording can add lines meanwhile.
 */
import { trackProductEvent } from '#renderer/foundation/analytics.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import {
  notifyRecordingChanged,
  notifyRecordingDeleted,
  notifyTranscriptChanged,
} from '#renderer/foundation/reads/change-notices.ts';
import { reads } from '#renderer/foundation/reads/reads.ts';
import type { ReplacedText, SegmentText, TranscriptLine } from '#shared/transcript/edits.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { segmentsText, transcriptOperationMetrics } from '#shared/transcript/operation-metrics.ts';
import { engineForLine } from '#shared/transcript/text.ts';
import { type LoadedTranscript, transcriptRead } from './transcript-read.ts';

/**
 * The changes that a window makes to a transcript. The core makes each on what the transcript says by then, so that a
 * running recording loses nothing; every view of the note then reads it again.
 */

export function loadTranscript(accountId: AccountId, noteId: string): Promise<LoadedTranscript> {
  // `staleTime: 0` has to come after the spread, so that it wins over whatever the shared read
  // sets. A cached transcript then counts as stale and is fetched again instead of being returned
  // as it is.
  return reads.fetchQuery({ ...transcriptRead(accountId, noteId), staleTime: 0 });
}

/**
 * Leaves `relativeStart` out altogether when the entry has none, instead of sending the key as
 * undefined. The test is against undefined, so a start of 0 is kept.
 */
const lineOf = ({ createdAt, relativeStart }: TranscriptEntry): TranscriptLine =>
  relativeStart === undefined ? { createdAt } : { createdAt, relativeStart };

/** Gives a line the texts of `segments`, which were made from its own. */
export async function updateTranscriptEntry(
  accountId: AccountId,
  noteId: string,
  entry: TranscriptEntry,
  segments: readonly TranscriptSegment[],
): Promise<void> {
  const startedAt = Date.now();
  const before = entry.segments ?? [];
  // Old texts are looked up by time range, not by index: a segment from 0 to 1200 has the key
  // `0|1200`. If two segments share a range, the later text is the one compared with.
  const textOf = new Map(before.map((segment) => [`${segment.start}|${segment.end}`, segment.text]));
  // A range that the entry doesn't have yields undefined here, so such a segment counts as edited
  // and is sent too.
  const edited = segments.filter(({ start, end, text }) => textOf.get(`${start}|${end}`) !== text);
  if (edited.length === 0) return;
  const texts = edited.map(({ start, end, text }): SegmentText => ({ start, end, text }));
  await getAccountDataApi(accountId).transcripts.editLine(noteId, lineOf(entry), texts);
  notifyTranscriptChanged(noteId, accountId);

  // Reads what the cache holds without starting a fetch; `engines` is undefined if this transcript
  // isn't cached.
  const engines = reads.getQueryData(transcriptRead(accountId, noteId).queryKey)?.transcriptionEngines;
  const [oldText, newText] = [segmentsText(before), segmentsText([...segments])];
  // By now the edit is saved and announced; equal joined texts skip just the analytics event.
  if (oldText === newText) return;
  void trackProductEvent('transcript_operation_completed', {
    operation: 'edit',
    latency_ms: Date.now() - startedAt,
    entry_count: 1,
    ...transcriptOperationMetrics(engineForLine(engines, entry.createdAt), oldText, newText),
  });
}

export async function replaceAllInTranscript(
  accountId: AccountId,
  noteId: string,
  query: string,
  replacement: string,
): Promise<{ replacedCount: number; replaced: ReplacedText[] }> {
  const answer = await getAccountDataApi(accountId).transcripts.replaceAll(noteId, query, replacement);
  // With no match nothing was changed, so the views needn't read again.
  if (answer.replacedCount > 0) notifyTranscriptChanged(noteId, accountId);
  return answer;
}

/** Takes a replacement back; what was written or edited since stays. */
export async function restoreReplacedTranscript(
  accountId: AccountId,
  noteId: string,
  replaced: ReplacedText[],
): Promise<void> {
  await getAccountDataApi(accountId).transcripts.restoreReplaced(noteId, replaced);
  notifyTranscriptChanged(noteId, accountId);
}

/** With a range its sound goes too, and all that follows moves up. */
export async function deleteTranscriptEntry(
  accountId: AccountId,
  noteId: string,
  entry: TranscriptEntry,
  { deleteAudioRange }: { deleteAudioRange?: { startMs: number; endMs: number } | undefined } = {},
): Promise<void> {
  const { recording, transcripts } = getAccountDataApi(accountId);
  if (deleteAudioRange) {
    const { startMs, endMs } = deleteAudioRange;
    const result = await recording.deleteAudioRange(noteId, startMs, endMs, lineOf(entry));
    // This call reports failure in its result rather than by rejecting. Throwing here keeps the
    // notices below from going out for a range that is still there.
    if (!result.success) throw new Error(result.error || 'Failed to delete audio range');
    if (result.recordingDeleted) notifyRecordingDeleted(noteId, accountId);
    else notifyRecordingChanged(noteId, accountId);
  } else {
    await transcripts.deleteLine(noteId, lineOf(entry));
  }
  // Needed after both branches, because the line goes from the transcript whether or not its sound
  // was cut.
  notifyTranscriptChanged(noteId, accountId);
}

/** Empties the transcript, and deletes the note's recording with it. */
export async function clearTranscript(accountId: AccountId, noteId: string): Promise<void> {
  const { noteComponents, transcripts } = getAccountDataApi(accountId);
  await transcripts.clear(noteId);
  const recordings = await noteComponents.getByType(noteId, 'recording');
  // Deletes one component after another and stops at the first that isn't deleted. A note without
  // recordings skips the loop, and then only the transcript notice is sent.
  for (const { id } of recordings) {
    if (!(await noteComponents.delete(id))) throw new Error(`Failed to delete recording component: ${id}`);
  }
  if (recordings.length > 0) notifyRecordingDeleted(noteId, accountId);
  notifyTranscriptChanged(noteId, accountId);
}
