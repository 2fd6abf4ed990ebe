/** Of one request to the cloud. */
export const REQUEST_TIMEOUT_MS = 15_000;

/** The cloud's versions change only when it is rolled out anew, and invitations are read often. */
export const READ_CAPABILITIES_TTL_MS = 10 * 60_000;

/** What an account may see is asked for anew this often, whatever else told of it or didn't. */
export const ACCESS_SAFETY_POLL_MS = 5 * 60_000;

/** An account of which the cloud didn't say whether it is in a workspace is asked about again after this, and then ever later. */
export const FIRST_RETRY_MS = 5000;
export const LONGEST_RETRY_MS = 5 * 60_000;

/** Invitations and changed access show within a few of these also while the change feed is down. */
export const POLL_TICK_MS = 5000;
/** While the feed works, only its token and whether anybody still listens are looked at, after so many of them. */
export const QUIET_TICKS = 10;

/** How rarely a topic is looked at that the feed never told of. */
export const MAX_FALLBACK_MS = 2 * 60_000;

/** A session that ends sooner is renewed before the feed gets its token. */
export const FEED_TOKEN_SECONDS = 60;
