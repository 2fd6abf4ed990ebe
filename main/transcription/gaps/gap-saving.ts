import { safeBroadcast } from '#bridge/server/events.ts';
import { assertNoteWorkNotReserved } from '#main/accounts/stores/transfer-reservations.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import {
  getAccountOperationContext,
  runAccountBackgroundOperation,
} from '#main/database/operation-context.ts';
import { scheduleAutoSummary } from '#main/note-ai/summaries/auto-summary.ts';
import { autoGenerateNoteTitle } from '#main/note-ai/titles/auto-title.ts';
import {
  deleteTranscriptGap,
  listTranscriptGaps,
  type TranscriptGap,
  updateTranscriptGap,
} from '#main/notes/transcripts/transcript-gaps.ts';
import { type TranscriptWriteResult, updateEntries } from '#main/notes/transcripts/transcript-store.ts';
import { CodedError } from '#shared/coded-error.ts';
import type { TranscriptEntry, TranscriptSegment } from '#shared/transcript/entry.ts';
import { whileUntouched } from '../imports/first-parts.ts';
import { recordings } from '../recorded-note.ts';
import { labelSpeakerlessEntries, type SpeakerPass } from '../saved/speakerless-lines.ts';
import { mergeGapEntries } from './gap-text.ts';

/**
 * Writes what was heard in a gap into the note. The note is locked for the write alone: while somebody else works with
 * it, the write fails, and the gap is there for another time.
 */

async function writeLocked(noteId: string, write: () => Promise<TranscriptWriteResult>): Promise<void> {
  const release = acquireNoteWork(getAccountOperationContext()?.accountId, [noteId], 'transcription');
  try {
    await assertNoteWorkNotReserved(noteId);
    const { status } = await whileUntouched(noteId, write);
    // The user has deleted the note. Its gaps come back with it.
    if (status === 'skipped') throw new CodedError('note_work_active');
  } finally {
    release();
  }
}

function tellOfLines(noteId: string, section: string): void {
  safeBroadcast('transcription:segmentSaved', { noteId, sectionId: `${section}-${Date.now()}` });
}

/** The lines and the gap's new start, or its end, are written in one step: a crash loses and doubles nothing. */
export async function saveGapPiece(
  gap: TranscriptGap,
  segments: TranscriptSegment[],
  isDone: boolean,
  nextStartMs: number,
): Promise<void> {
  const { id, noteId, sessionId, wallClockBaseMs } = gap;
  let entries: readonly TranscriptEntry[] = [];
  let isComplete = false;
  await writeLocked(noteId, () =>
    updateEntries(
      noteId,
      (stored) => {
        entries = segments.length > 0 ? mergeGapEntries(stored, segments, wallClockBaseMs) : stored;
        return entries;
      },
      async (transaction) => {
        const gaps = await listTranscriptGaps(noteId, transaction);
        const stored = gaps.find((one) => one.id === id);
        // Sound was cut out of the recording meanwhile, so what was heard belongs elsewhere.
        if (stored?.startMs !== gap.startMs || stored.endMs !== gap.endMs)
          throw new CodedError('note_work_active');
        if (!isDone) {
          await updateTranscriptGap(id, { startMs: nextStartMs, wait: null }, transaction);
          return undefined;
        }
        await deleteTranscriptGap(id, transaction);
        isComplete = gaps.length === 1;
        if (!isComplete) return undefined;
        return {
          recordingSessionId: sessionId ?? `gap-${id}`,
          transcriptCompletedAt: new Date().toISOString(),
        };
      },
    ),
  );
  tellOfLines(noteId, 'gap-fill');
  if (isComplete) finishRecordedNote(noteId, entries);
  else if (isDone) nameNote(noteId, entries);
}

function nameNote(noteId: string, entries: readonly TranscriptEntry[]): void {
  inBackground('Auto title', () => autoGenerateNoteTitle(noteId, () => entries));
}

/** Its last gap is filled, so all that was recorded is written down. */
export function finishRecordedNote(noteId: string, entries: readonly TranscriptEntry[]): void {
  nameNote(noteId, entries);
  if (entries.length > 0) recordings.emit('ended', noteId);
  inBackground('Auto summary', () => scheduleAutoSummary(noteId));
}

/** Nobody waits for it. */
function inBackground(what: string, work: () => unknown): void {
  runAccountBackgroundOperation(work).catch((error) =>
    console.error(`[TranscriptGapFill] ${what} failed:`, error),
  );
}

export interface SavedSpeakers {
  matched: number;
  added: number;
}

/** Null when nobody was heard in lines without a speaker. */
export async function saveGapSpeakers(
  noteId: string,
  passes: readonly SpeakerPass[],
): Promise<SavedSpeakers | null> {
  let saved: SavedSpeakers | null = null;
  await writeLocked(noteId, () =>
    updateEntries(noteId, (stored) => {
      const { entries, labeledSegments, matched, added } = labelSpeakerlessEntries(stored, passes);
      saved = labeledSegments > 0 ? { matched, added } : null;
      return saved ? entries : stored;
    }),
  );
  if (saved) tellOfLines(noteId, 'gap-fill-speakers');
  return saved;
}
