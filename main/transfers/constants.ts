/** The user goes on writing and recording while gigabytes are copied. */
export const ROOM_BESIDE_COPIES_BYTES = 512 * 1024 ** 2;

export const FILES_AT_ONCE = 4;

/** How often the cloud is asked whether it has everything. */
export const CONFIRMATION_POLL_MS = 5_000;
/** After a failure that may pass: no network, a full disk. Each further one doubles the wait. */
export const RETRY_MS = 15_000;
export const RETRY_MAX_MS = 10 * 60_000;

export const VERIFICATION_TIMEOUT_MS = 30_000;
/** What the cloud takes in one question, and what it says at most. */
export const VERIFIED_ROWS_AT_ONCE = 64;
export const VERIFICATION_REPLY_BYTES = 4096;

/** Rows that go from where they were in one transaction: the device's own notes are written in the program's main thread. */
export const ROWS_REMOVED_AT_ONCE = 20;

/** Stands for the cloud while none is set: notes move between accounts of a device all the same. */
export const NO_BACKEND = 'device';
