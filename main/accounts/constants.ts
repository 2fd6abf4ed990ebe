/** An access token that runs out this soon is renewed first: a request and its clock need some room. */
export const EXPIRING_SOON_SECONDS = 5 * 60;

/** The profile is read again at most this often, however often windows get the focus. */
export const USER_REFRESH_STALE_MS = 60_000;

/** Sign-outs that the cloud has not confirmed are tried again this often. */
export const REVOCATION_RETRY_MS = 60_000;
/** The user waits for the first attempt. */
export const REVOCATION_TIMEOUT_MS = 5_000;

export const MILESTONE_TIMEOUT_MS = 10_000;
