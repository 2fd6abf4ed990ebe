/** Choices of the quizzes' core. Those that windows share are in `shared/study`. */

/** Rows of the history that come at once. */
export const HISTORY_PAGE_SIZE = 30;

/** Grading an essay takes a model this long at most. */
export const REQUEST_TIMEOUT_MS = 120_000;
/** For a look at a quiz that is being written: the next one comes soon. */
export const LOOK_TIMEOUT_MS = 15_000;

export const MAX_TRIES = 3;
/** Before the second try, and twice as long before the third. */
export const RETRY_WAIT_MS = 500;

/** The service tells of its progress long before; silence means that the connection is gone. */
export const GENERATION_IDLE_MS = 90_000;
export const GENERATION_TOTAL_MS = 15 * 60_000;

/** Of all sources together: what a large model reads at once, some 20 hours of speech. */
export const MAX_SOURCE_CHARACTERS = 1_000_000;
export const MAX_TITLE_LENGTH = 300;

/** Sound around a moment that an answer comes from: the sentence before, and what follows from it. */
export const CLIP_LEAD_MS = 10_000;
export const CLIP_TAIL_MS = 30_000;
export const MAX_CLIP_MS = 5 * 60_000;
/** A clip of five minutes has 3.6 MB; a scanned page may have more. */
export const MAX_MEDIA_BYTES = 10_000_000;

/** Notes whose texts are read at once: a few milliseconds, then others get their turn. */
export const AVAILABILITY_BATCH = 100;
