import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import { scheduleAutoSummary } from '#main/note-ai/summaries/auto-summary.ts';
import { autoGenerateNoteTitle } from '#main/note-ai/titles/auto-title.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import { Emitter } from '#shared/emitter.ts';

/** Hears of each note of which all that was recorded is written down, inside its account. */
export const recordings = new Emitter<{ ended: string }>();

/** Once all that was said in a note is written down. Nobody has to wait for it. */
export function describeRecordedNote(noteId: string, transcriptAdded: boolean): void {
  runAccountBackgroundOperation(async () => {
    scheduleAutoSummary(noteId, { transcriptAdded });
    await autoGenerateNoteTitle(noteId, await getExistingEntries(noteId));
  }).catch((error) => console.error('[Orchestrator] Auto title failed:', error));
}
