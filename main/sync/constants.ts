/** An older Orvo neither sends nor gets anything: the cloud may hold what it would misread. */
export const DESKTOP_SYNC_MIN_APP_VERSION = '0.1.0';

/** Entries of one upload. */
export const SYNC_UPLOAD_BATCH_LIMIT = 500;
/** A batch closes before it grows beyond this. The cloud takes twice as much; stamps that are added later need some. */
export const SYNC_UPLOAD_TARGET_BATCH_BYTES = 1024 * 1024;
/** For the whole exchange: a large text over a slow line takes its time. */
export const SYNC_UPLOAD_TIMEOUT_MS = 120_000;
export const SYNC_AUTH_TIMEOUT_MS = 30_000;

/** The cloud says something at least every 20 seconds. */
export const SYNC_SILENCE_MS = 90_000;

/** Of a subscription that nobody holds: Orvo may stay closed for a whole vacation. */
export const STREAM_TTL_SECONDS = 60 * 24 * 60 * 60;
/** An engine that keeps dropping a stream must not make Orvo reconnect in a loop. */
export const STREAM_RESUBSCRIBE_MIN_INTERVAL_MS = 60_000;

/** What passes by itself within this time isn't worth a word. */
export const DATA_FLOW_ERROR_GRACE_MS = 30_000;

/** Removals come in bursts. */
export const REMOVAL_SETTLE_MS = 2_000;
/** Until the cloud is asked once more about rows that it still had. */
export const REMOVAL_RECHECK_MS = 15 * 60_000;
/** From so many removed rows on the whole store is copied first. */
export const REMOVAL_SNAPSHOT_MINIMUM_COUNT = 4;
export const REMOVAL_SNAPSHOTS_KEPT = 5;
export const VERIFY_BATCH_SIZE = 500;
export const VERIFY_TIMEOUT_MS = 30_000;

/** Of the deletion of all cloud data; each call removes as many files as it can. */
export const SYNC_DELETE_ALL_MAX_CALLS = 100;
/** For an answer about files, and for a transfer in which nothing moves. */
export const SYNC_BLOB_TIMEOUT_MS = 60_000;

/** The cloud copies within its own network. */
export const copyToShareTimeoutMs = (sizeBytes: number) => SYNC_BLOB_TIMEOUT_MS + sizeBytes / 1000;
