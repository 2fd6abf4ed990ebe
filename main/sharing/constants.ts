/** Texts go along: those of a long lecture take a while on a slow line. */
export const SHARE_REQUEST_TIMEOUT_MS = 60_000;

/** An upload takes as long as it takes, unless nothing moves for this long. */
export const UPLOAD_SILENCE_MS = 60_000;

/** Links of deleted notes that are still there are tried again this often. */
export const ENDED_SHARES_RETRY_MS = 30_000;

/** Whoever opens the list of links waits no longer than this for those of deleted notes to go: there may be hundreds. */
export const ENDED_SHARES_WAIT_MS = 2000;

/** Without its last write a folder's page has no links to its notes. */
export const FOLDER_PAGE_RETRY_DELAYS_MS: readonly number[] = [500, 2000, 5000];

/** Links of a folder's notes that are looked up at once. */
export const LOOKUPS_AT_ONCE = 6;
