/** How long a notice that a window has heard of is not repeated: a burst of requests fails for one reason. */
export const QUOTA_NOTICE_REPEAT_MS = 10_000;
export const SIGN_IN_NOTICE_REPEAT_MS = 10_000;

export const USAGE_TIMEOUT_MS = 15_000;

/** For the list of models of the user's own endpoint. */
export const MODEL_DISCOVERY_TIMEOUT_MS = 15_000;

/** The routes of the turns of a day, for as many turns as one person has in it. */
export const MAX_TURN_ROUTES = 1000;
export const TURN_ROUTE_LIFETIME_MS = 24 * 60 * 60 * 1000;

/** An app-server that works answers at once. One that doesn't is stopped, and every other turn with it. */
export const INTERRUPT_TIMEOUT_MS = 5000;

/** Whoever has a conversation forgotten may wait for it. */
export const THREAD_REMOVAL_TIMEOUT_MS = 10_000;

/** An update downloads the whole program. */
export const CODEX_UPDATE_TIMEOUT_MS = 5 * 60 * 1000;

/** Screens ask for the status several times in a row, and each answer takes a start of Codex. */
export const CODEX_CONNECTION_CACHE_TTL_MS = 5000;

/** For signing in on Claude's page. */
export const CLAUDE_LOGIN_TIMEOUT_MS = 5 * 60 * 1000;
