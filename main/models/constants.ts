/** How long a notice that a window has heard of is not repeated: a burst of requests fails for one reason. */
export const QUOTA_NOTICE_REPEAT_MS = 10_000;
export const SIGN_IN_NOTICE_REPEAT_MS = 10_000;

export const USAGE_TIMEOUT_MS = 15_000;

/** For the list of models of the user's own endpoint. */
export const MODEL_DISCOVERY_TIMEOUT_MS = 15_000;

/** The routes of the turns of a day, for as many turns as one person has in it. */
export const MAX_TURN_ROUTES = 1000;
export const TURN_ROUTE_LIFETIME_MS = 24 * 60 * 60 * 1000;
