/** One spoken sentence on the note's audio timeline; 0 is the start of the note's first recording. */
export interface TranscriptSegment {
  /** Milliseconds. */
  start: number;
  end: number;
  text: string;
  speaker?: string;
  /** In the language that the entry's `targetLanguage` names. */
  translatedText?: string;
}

/** An element of a transcript component's stored list. Readers keep fields that they don't know. */
export interface TranscriptEntry {
  /** Epoch milliseconds. */
  createdAt: number;
  /** Start on the audio timeline; absent in old entries that hold only text. */
  relativeStart?: number;
  segments?: TranscriptSegment[];
  /** `SPEAKER_NN` of a turn; "" where the entry is known to have no speaker. */
  speaker?: string;
  hasSpeakerLabels?: boolean;
  targetLanguage?: string;
  /** The whole text of an entry without timings. */
  originalText?: string;
  translatedText?: string;
  /** The recording session that the entry came from. */
  sessionId?: string;
}

export type SpeakerNames = Record<string, string>;

export interface TranscriptComponentMetadata {
  speakerSettingsVersion?: 1;
  speakerNames?: SpeakerNames;
  /** Hues, 0 to 359. */
  speakerColors?: Record<string, number>;
  /** Recording session id to engine label. */
  transcriptionEngines?: Record<string, string>;
  recordingSessionId?: string;
  transcriptCompletedAt?: string;
}
