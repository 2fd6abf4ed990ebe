/** An older Orvo neither sends nor gets anything: the cloud may hold what it would misread. */
export const DESKTOP_SYNC_MIN_APP_VERSION = '0.1.0';

/** Entries of one upload. */
export const SYNC_UPLOAD_BATCH_LIMIT = 500;
/** A batch closes before it grows beyond this. The cloud takes twice as much; stamps that are added later need some. */
export const SYNC_UPLOAD_TARGET_BATCH_BYTES = 1024 * 1024;
/** For the whole exchange: a large text over a slow line takes its time. */
export const SYNC_UPLOAD_TIMEOUT_MS = 120_000;
export const SYNC_AUTH_TIMEOUT_MS = 30_000;
/** By which another device's clock may be ahead of ours. */
export const CLOCK_DIFFERENCE_MS = 60_000;

/** A network that swallows everything answers nobody; the engine goes on trying by itself. */
export const CONNECT_PATIENCE_MS = 3_000;
/** The cloud says something at least every 20 seconds. */
export const SYNC_SILENCE_MS = 90_000;

/** Of a subscription that nobody holds: Orvo may stay closed for a whole vacation. */
export const STREAM_TTL_SECONDS = 60 * 24 * 60 * 60;
/** So often the engine hears that the cloud is still there: it prolongs the subscriptions by it. */
export const SIGN_OF_LIFE_TAKEN_MS = 60 * 60_000;
/** An engine that keeps dropping a stream must not make Orvo reconnect in a loop. */
export const STREAM_RESUBSCRIBE_MIN_INTERVAL_MS = 60_000;

/** What passes by itself within this time isn't worth a word. */
export const DATA_FLOW_ERROR_GRACE_MS = 30_000;

/** The engine connects anew this soon after a download has failed. Without a connection for longer there is no network. */
export const RECONNECTION_PAUSE_MS = 15_000;

/** What was sent comes back within a second. Each further try waits twice as long: the service may only be slow. */
export const CHECKPOINT_PATIENCE_MS = 60_000;
export const CHECKPOINT_PATIENCE_MAX_MS = 60 * 60_000;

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

/** Files that come down at once; they go up one by one, since lines are slower that way. */
export const FILE_DOWNLOADS = 3;
/** After a failure, or when the cloud can't be reached. */
export const FILE_RETRY_MS = 60_000;
/** Each further failure of a file makes its wait so many times longer, up to the longest. */
export const FILE_RETRY_GROWTH = 4;
export const FILE_RETRY_MAX_MS = 4 * 60 * 60_000;
/** The same where the line broke: it did so on the train, and is good at home. */
export const FILE_CUT_RETRY_MAX_MS = 15 * 60_000;
/** The cloud doesn't know the file, though its row should have arrived. */
export const UNKNOWN_FILE_RETRY_MS = 15 * 60_000;
export const NO_ROOM_RETRY_MS = 5 * 60_000;
/** No file from elsewhere takes the last of the disk from what is written and recorded here. */
export const ROOM_FOR_NOTES_BYTES = 1024 ** 3;
/** All files are looked for on the disk so often, and never more than a few at once. */
export const FILES_CHECK_INTERVAL_MS = 6 * 60 * 60_000;
export const FILES_CHECKED_AT_ONCE = 50;
export const FILES_CHECK_PAUSE_MS = 20;
