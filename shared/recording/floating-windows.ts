import type { SpeakerNames } from '../transcript/entry.ts';
import type { TranscriptLine } from '../transcript/recent-lines.ts';

/**
 * What the small windows above all others show while something is recorded, or is about to be, and how large they are: the
 * core opens each window as large as its page draws it.
 */

/** The chip's window is a little larger than its keycap. */
export const RECORDING_CHIP_SIZE = { width: 32, height: 34 };

export const PREVIEW_SIZE = { width: 320, height: 216 };

export const START_CARD_SIZE = { width: 360, height: 72 };
/** Room on every side of the card for its shadow. */
export const START_CARD_SHADOW_MARGIN = 28;
/** The list of languages hangs out of the card, whose window grows with it. */
export const START_CARD_LANGUAGE_LIST = { width: 208, height: 232, top: 68 };

export interface StartCardView {
  /** It offers its settings until the recording begins, says so, and folds into the chip. */
  state: 'configuring' | 'starting' | 'started' | 'folding';
  /** Epoch milliseconds; null while nothing counts down. */
  startsAt: number | null;
  languageListOpen: boolean;
  settings: StartCardSettings;
  /** Null on the card of the recording shortcut. */
  meetingTitle: string | null;
}

export interface StartCardSettings {
  /** A code, "auto" included. */
  lectureLanguage: string;
  /** Whether speakers are told apart. */
  diarization: boolean;
  includeSystemAudio: boolean;
  /** A video of a meeting always has the computer's sound. */
  systemAudioLocked: boolean;
}

export interface RecentTranscript {
  /** The latest one last. */
  lines: TranscriptLine[];
  speakerNames: SpeakerNames;
  /** Hues, of speakers who were given one. */
  speakerColors: Readonly<Record<string, number>>;
}

/** A hand that only clicks on the chip isn't quite still. */
export const CHIP_DRAG_DISTANCE = 3;
