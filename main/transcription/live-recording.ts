import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import { cancelAutoSummary, scheduleAutoSummary } from '#main/note-ai/summaries/auto-summary.ts';
import { autoGenerateNoteTitle } from '#main/note-ai/titles/auto-title.ts';
import { getExistingEntries } from '#main/notes/transcripts/transcript-store.ts';
import type { RecordingNeeds } from '#main/speech/recording/recording-needs.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { createSessionTranslator } from './segment-translation.ts';

const nothing = async () => {};

/**
 * What a live recording asks of all that works with its text. Translation, summaries and titles are there; what else is
 * named here does not exist yet, so nobody listens, and nobody is busy.
 */
export function createRecordingNeeds(desktop: Desktop): RecordingNeeds {
  return {
    isOnline: () => desktop.system.isOnline(),
    createSessionTranslator: () => createSessionTranslator(),
    isBackgroundJobActive: () => false,
    fillTranscriptGapAtStop: () => {},
    onRecordingEnded(noteId, { isComplete, addedText }) {
      // Whoever fills the last gap of a note does the same.
      if (isComplete) describeRecordedNote(noteId, addedText);
    },
    cancelAutoSummary,
    isMeetingNotesAutoFillEnabled: () => false,
    onTranscriptSegmentSaved: nothing,
    stopMeetingNotesAutoFill: nothing,
    appendLiveTranscript: () => {},
    endLiveTranscript: nothing,
    dropLiveTranscript: () => {},
    settleLiveTranscripts: nothing,
  };
}

function describeRecordedNote(noteId: string, transcriptAdded: boolean): void {
  runAccountBackgroundOperation(async () => {
    scheduleAutoSummary(noteId, { transcriptAdded });
    await autoGenerateNoteTitle(noteId, await getExistingEntries(noteId));
  }).catch((error) => console.error('[Orchestrator] Auto title failed:', error));
}
