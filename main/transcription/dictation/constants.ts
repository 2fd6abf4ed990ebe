import { SAMPLE_RATE } from '#shared/audio-chunk.ts';

/** No recording and no job has this id. */
export const DICTATION_OWNER_ID = 'quick-transcribe';
/** People dictate in whatever language they are writing in. */
export const DICTATION_LANGUAGE = 'auto';

/** A key that stays pressed, under a book say, doesn't fill the memory. */
export const MAX_HOLD_MS = 5 * 60_000;
/** Nobody says a word in less; it was a slip of the finger. */
export const MIN_UTTERANCE_SAMPLES = 0.3 * SAMPLE_RATE;

/** A connection that drops for a moment costs nothing of what was said; later nobody expects the text any more. */
export const NETWORK_PATIENCE_MS = 5000;

/** The program with the keyboard may look at the clipboard only when the keys arrive. */
export const BEFORE_PASTE_MS = 50;
/** A busy program fetches the text late, and would get what was in the clipboard before. */
export const CLIPBOARD_RESTORE_DELAY_MS = 600;

/** The pill fades within it; then its window goes. */
export const OVERLAY_FADE_MS = 300;
/** How long the overlay stays to be read, by what it last told. */
export const OVERLAY_REFUSED_MS = 900;
export const OVERLAY_FAILED_MS = 1200;
export const OVERLAY_DONE_MS = 700;

export const OVERLAY_WIDTH = 200;
export const OVERLAY_HEIGHT = 56;
/** Above the edge of the work area. */
export const OVERLAY_BOTTOM_OFFSET = 24;

/** Speech without a pause is written down after 24 s; before that nobody can tell it from silence. */
export const SPEECH_INPUT_QUIET_MS = 30_000;
export const SPEECH_INPUT_MAX_MS = 5 * 60_000;
