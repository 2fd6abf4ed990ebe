import type { TranscriptSegment } from '#shared/transcript/entry.ts';

/** The latest lines of a transcript, with those just before them. */
export interface TranscriptWindow {
  context: string;
  latest: string;
}

export type SegmentTranslator = (
  segments: TranscriptSegment[],
  targetLanguage: string,
  noteId: string,
) => Promise<TranscriptSegment[]>;

/** What a recording needs from the rooms above it; `main/app.ts` hands it over. */
export interface RecordingNeeds {
  isOnline(): boolean;
  /** The recogniser and the disk belong to one of them at a time. */
  isBackgroundJobActive(): boolean;
  /** For one recording: it remembers that a quota is spent. */
  createSessionTranslator(): SegmentTranslator;
  cancelAutoSummary(noteId: string): void;
  /**
   * Once a recording has ended; `isComplete` when nothing of it is left to be written down. Where a full disk took its last
   * lines later, once more then.
   */
  onRecordingEnded(noteId: string, recording: { isComplete: boolean; addedText: boolean }): void;
  /** The note had gone before, and the user has a new one with all that was recorded. */
  onNoteLost(): void;
  /** It began by itself, and has ended because another computer was recording the meeting already. */
  onGaveWay(): void;
  /** Writes down later what this recording could not. */
  fillTranscriptGapAtStop(gapId: string): void;
  /** The AI notetaker. */
  isMeetingNotesAutoFillEnabled(noteId: string): boolean;
  onTranscriptSegmentSaved(noteId: string, window: TranscriptWindow): Promise<void>;
  stopMeetingNotesAutoFill(noteId: string): Promise<void>;
  /** Automations that run while a note is recorded. */
  appendLiveTranscript(
    noteId: string,
    recordingId: string,
    lines: { text: string; speaker: string | undefined }[],
  ): void;
  endLiveTranscript(recordingId: string): Promise<void>;
  settleLiveTranscripts(timeoutMs: number): Promise<void>;
}
