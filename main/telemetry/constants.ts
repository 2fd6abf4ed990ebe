/** An error that repeats says nothing new for the rest of the hour. */
export const ERROR_WINDOW_MS = 60 * 60 * 1000;
/** Errors that are remembered so that they are told once. */
export const MAXIMUM_ERROR_KEYS = 200;

/** After half an hour without an event the user has been away: the next one begins a new session. */
export const SESSION_TIMEOUT_MS = 30 * 60 * 1000;
/** The least that counts a user as active. */
export const ENGAGEMENT_TIME_MS = 100;

export const LOCATION_TIMEOUT_MS = 5_000;
/** People rarely travel to another region within a day. */
export const LOCATION_CACHE_MS = 24 * 60 * 60 * 1000;
export const LOCATION_RETRY_MS = 10 * 60 * 1000;

/** The clients of telemetry keep the core busy for a moment while they load. */
export const CLIENTS_DELAY_MS = 4_000;
