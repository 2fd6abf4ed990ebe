import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import { scheduleAutoSummary } from '#main/note-ai/summaries/auto-summary.ts';
import { autoGenerateNoteTitle } from '#main/note-ai/titles/auto-title.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { Emitter } from '#shared/emitter.ts';

export const recordings = new Emitter<{
  /** All that was said in this note is written down. Told inside its account. */
  ended: string;
  /** The note of a recording had gone before its end, and there is a new one with it. */
  noteLost: undefined;
  /** Another computer was recording the meeting already. */
  gaveWay: undefined;
}>();

/** Once all that was said in a note is written down. Nobody has to wait for it. */
export function describeRecordedNote(noteId: string, transcriptAdded: boolean): void {
  runAccountBackgroundOperation(async () => {
    scheduleAutoSummary(noteId, { transcriptAdded });
    await autoGenerateNoteTitle(noteId, () => getExistingEntries(noteId));
  }).catch((error) => console.error('[Orchestrator] Auto title failed:', error));
}
