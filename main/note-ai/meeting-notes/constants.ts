/** Long enough that somebody who types is saved once, short enough that a crash costs a few words at most. */
export const SAVE_QUIET_MS = 750;
/** For those who type without a pause. */
export const SAVE_AT_LATEST_MS = 5000;
/** A full disk, or one that was taken out, may come back without anybody typing again. */
export const SAVE_RETRY_MS = 15_000;

/** A document that nobody has open or changes is closed; opening it again takes a moment. */
export const SESSION_EVICTION_MS = 30 * 60_000;
export const SESSION_SWEEP_INTERVAL_MS = 5 * 60_000;

/** A sync brings many rows at once. */
export const STORE_RECONCILE_QUIET_MS = 300;
