import type { RecordingNeeds } from '#main/speech/recording/recording-needs.ts';
import type { Desktop } from '#platform/desktop/desktop.ts';
import { createSessionTranslator } from './segment-translation.ts';

const nothing = async () => {};

/**
 * What a live recording asks of all that works with its text. Translation is there; what else is named here does not
 * exist yet, so nobody listens, and nobody is busy.
 */
export function createRecordingNeeds(desktop: Desktop): RecordingNeeds {
  return {
    isOnline: () => desktop.system.isOnline(),
    createSessionTranslator: () => createSessionTranslator(),
    isBackgroundJobActive: () => false,
    fillTranscriptGapAtStop: () => {},
    onRecordingEnded: () => {},
    cancelAutoSummary: () => {},
    isMeetingNotesAutoFillEnabled: () => false,
    onTranscriptSegmentSaved: nothing,
    stopMeetingNotesAutoFill: nothing,
    appendLiveTranscript: () => {},
    endLiveTranscript: nothing,
    dropLiveTranscript: () => {},
    settleLiveTranscripts: nothing,
  };
}
