import { getAutoFill } from '#main/note-ai/meeting-notes/auto-fill.ts';
import { cancelAutoSummary } from '#main/note-ai/summaries/auto-summary.ts';
import type { RecordingNeeds } from '#main/speech/recording/recording-needs.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { fillTranscriptGapAtStop } from './gaps/gap-requests.ts';
import { isBackgroundJobActive } from './jobs/background-job.ts';
import { describeRecordedNote, recordings } from './recorded-note.ts';
import { createSessionTranslator } from './segment-translation.ts';

export type LiveAutomations = Pick<
  RecordingNeeds,
  'appendLiveTranscript' | 'endLiveTranscript' | 'settleLiveTranscripts'
>;

/** What a live recording asks of all that works with its text. */
export function createRecordingNeeds(desktop: Desktop, liveAutomations: LiveAutomations): RecordingNeeds {
  return {
    ...liveAutomations,
    isOnline: () => desktop.system.isOnline(),
    createSessionTranslator: () => createSessionTranslator(),
    isBackgroundJobActive,
    fillTranscriptGapAtStop,
    onRecordingEnded(noteId, { isComplete, addedText }) {
      // Whoever fills the last gap of a note does the same.
      if (!isComplete) return;
      describeRecordedNote(noteId, addedText);
      // Without a word there is nothing to tell anybody: the microphone was tried, or switched off.
      if (addedText) recordings.emit('ended', noteId);
    },
    onNoteLost: () => recordings.emit('noteLost', undefined),
    onGaveWay: () => recordings.emit('gaveWay', undefined),
    cancelAutoSummary,
    isMeetingNotesAutoFillEnabled: (noteId) => getAutoFill().isAutoFillEnabled(noteId),
    onTranscriptSegmentSaved: (noteId, window) => getAutoFill().onTranscriptAdded(noteId, window),
    stopMeetingNotesAutoFill: async (noteId) => getAutoFill().stopAutoFill(noteId),
  };
}
