/** Orvo's own URL scheme, for links that open notes and finish sign-ins. */
export const URL_SCHEME = 'orvo';

export const LOG_FILE_BYTES = 5 * 1024 * 1024;

/** For requests without a limit of their own; slow mobile networks still answer within it. */
export const NETWORK_REQUEST_TIMEOUT_MS = 30_000;

/** One service that hangs must leave time to those that still have notes to save. */
export const CLEANUP_STEP_TIMEOUT_MS = 8_000;

/** After the first window stands; what can wait leaves this time to the user, who opens a note now. */
export const FIRST_CLICKS_MS = 3000;
