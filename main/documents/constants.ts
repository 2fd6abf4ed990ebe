/** A pause in typing saves. */
export const SAVE_QUIET_MS = 300;
/** For those who type without a pause: a crash of everything costs them less than a second. */
export const SAVE_AT_LATEST_MS = 500;
/** A full disk, or one that was taken out, may come back without anybody typing again. */
export const SAVE_RETRY_MS = 5000;

/** A document that nobody has open or changes is closed; opening it again takes a moment. */
export const SESSION_EVICTION_MS = 30 * 60_000;
/** One that no window shows: whoever writes into a thousand notes would fill the memory with them. */
export const UNSHOWN_EVICTION_MS = 5000;
/** One of the other texts of a note, after its last save. */
export const OPEN_TEXT_MS = 60_000;
export const SESSION_SWEEP_INTERVAL_MS = 5 * 60_000;

/** A sync brings many rows at once. */
export const STORE_RECONCILE_QUIET_MS = 300;

/** Whoever wrote in a block so lately is taken to be writing on: a language model may not replace it meanwhile. */
export const STILL_WRITING_MS = 3000;
/** Other writers put no new block in place of one that is being written in: they wait for such a pause, but not for ever. */
export const PAUSE_IN_WRITING_MS = 1000;
export const WAIT_FOR_PAUSE_MS = 10_000;
