const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

/** Deleted notes can be had back for as long as people are used to from other programs. */
export const NOTE_TRASH_RETENTION_MS = 30 * DAY_MS;

/** Deleting a note stamps its rows one after another; with many files that takes a while. */
export const DELETED_TOGETHER_SECONDS = 60;

/** Editors save every few seconds; a kept text for each of them would be the same text many times. */
export const HISTORY_INTERVAL_MS = 10 * MINUTE_MS;
/** Losing this many characters at once may be an accident, so the text is kept whatever the interval. */
export const HISTORY_SHRINK_THRESHOLD = 200;
/** A plugin may write every minute, all night: what the user wrote in the evening is still to be found at noon. */
export const HISTORY_MAX_SNAPSHOTS = 150;
export const HISTORY_RETENTION_MS = 30 * DAY_MS;

/** A burst of downloads brings many memos; one pass at its end handles them all. */
export const MEMO_NORMALIZATION_DELAY_MS = 2000;

/** Expired notes may stay in the trash this much longer. */
export const TRASH_PURGE_INTERVAL_MS = 60 * MINUTE_MS;

/** Longer than the pause between two strokes, shorter than the time after which another device is opened. */
export const ANNOTATED_PDF_UPLOAD_QUIET_MS = 30_000;

/** Long enough for a few tries at the right word. */
export const SEARCHED_TEXTS_KEPT_MS = 2 * MINUTE_MS;

/** A sentence is longer; what lies between two of them was just silence. */
export const MIN_GAP_MS = 1000;
