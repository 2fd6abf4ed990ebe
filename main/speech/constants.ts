/** A tenth of a second: small enough that a sentence doesn't wait for it, large enough to spare the helper messages. */
export const PUSH_BATCH_SAMPLES = 1_600;
/** What goes at once where sound has to wait: a second, as a sentence must not wait for the one after it. */
export const LARGEST_PUSH_SAMPLES = 16_000;
/** With the pauses below, a recogniser that fails for longer than about four seconds is given up. */
export const MAX_CONSECUTIVE_PUSH_FAILURES = 5;
export const PUSH_RETRY_PAUSE_MS = 250;
/** Sound that still waits so long after a recording has ended is worth telling. */
export const FINALIZE_DRAIN_STALL_MS = 10_000;
export const FINALIZE_DRAIN_CHECK_MS = 10;

/** The helper process ends within two seconds or is killed; what takes longer than this never comes back. */
export const NATIVE_TEARDOWN_TIMEOUT_MS = 5_000;

/** Holds the pipeline while it is loaded ahead of use; no recording or job has this id. */
export const WARM_PIPELINE_OWNER_ID = 'pipeline-warm-up';

/** For each of the two steps in which the graphics cards are listed. */
export const PROBE_TIMEOUT_MS = 60_000;

/** The latest faults are enough to find the one that ended Orvo. */
export const WINDOWS_FAULT_EVENTS = 20;
export const WINDOWS_FAULT_TIMEOUT_MS = 10_000;

/** A stretch of speech is on its way for a minute at most, and clocks differ. */
export const API_TOKEN_REFRESH_MARGIN_S = 5 * 60;
/** Often enough that a token never runs out between two looks; most of them cost nothing. */
export const API_TOKEN_CHECK_MS = 30_000;
/** A recording waits for the answer before its engine is loaded. */
export const HIGH_ACCURACY_TIMEOUT_MS = 5_000;
