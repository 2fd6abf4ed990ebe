import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import { scheduleAutoSummary } from '#main/note-ai/summaries/auto-summary.ts';
import { autoGenerateNoteTitle } from '#main/note-ai/titles/auto-title.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';

/** Once all that was said in a note is written down. Nobody has to wait for it. */
export function describeRecordedNote(noteId: string, transcriptAdded: boolean): void {
  runAccountBackgroundOperation(async () => {
    scheduleAutoSummary(noteId, { transcriptAdded });
    await autoGenerateNoteTitle(noteId, await getExistingEntries(noteId));
  }).catch((error) => console.error('[Orchestrator] Auto title failed:', error));
}
