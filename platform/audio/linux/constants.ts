/** The name under which Orvo's recordings stand in the desktop's sound settings. */
export const CLIENT_NAME = 'Orvo';
/** What sound of Orvo's own windows is known by at the sound server: their browser may be the one that the user has, too. */
export const OWN_WINDOW = { name: 'orvo.window', value: 'yes' } as const;

/** A sound server that hangs shall not hang the one who asked it. */
export const QUESTION_TIMEOUT_MS = 3000;

/** Changes come in bursts: a device that is plugged in changes the server, its outputs and what listens to it. */
export const CHANGE_DELAY_MS = 100;
/** A server that restarts is back within a second. */
export const RESUBSCRIBE_DELAY_MS = 500;
export const RESUBSCRIBE_MAXIMUM_MS = 10_000;

/** By then a stream that the server refuses has ended. */
export const REFUSAL_TIMEOUT_MS = 500;
export const STREAM_STOP_TIMEOUT_MS = 1000;

/** How long the computer's sound may be without any output, as when headphones are pulled out or the server fails. */
export const LOST_OUTPUT_TIMEOUT_MS = 30_000;
export const OUTPUT_SEARCH_INTERVAL_MS = 1000;
export const SILENCE_INTERVAL_MS = 100;

/** Sound that is this late is either lost or stands in a pipe; more than the usual unevenness of a busy machine. */
export const LATE_AFTER_MS = 100;
/** In this time everything that stands in a pipe has come. */
export const BACKLOG_WAIT_MS = 100;
/** What sound cards run slower than the system's clock. It is no loss, and silence for it would be heard. */
export const CLOCK_TOLERANCE = 0.0001;

/** Long enough for the sound server to finish a change, too short to lose much of what is said. */
export const SECOND_LOOK_MS = 100;
