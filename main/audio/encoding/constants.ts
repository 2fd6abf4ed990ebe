/**
 * How long an encoder may take to write out its last sound, and how long one may take no new sound before it counts
 * as hung. Usually both are a few milliseconds; a swapping machine needs a second or two.
 */
export const ENCODER_STOP_TIMEOUT_MS = 3000;

/** In this time somebody has made room on a full disk. It takes 30 MB of memory. */
export const RECENT_SOUND_SECONDS = 15 * 60;

/** Even a busy machine encodes so many times faster than anybody speaks. */
export const LEAST_ENCODING_SPEED = 20;

/** By itself the system writes to the disk after half a minute or later. */
export const SYNC_EACH_MS = 5000;

/** A full disk is looked at again this often. */
export const ENCODER_RETRY_MS = 2000;

/** An encoder that lived this long had got over what ended the one before. */
export const ENCODER_SETTLED_MS = 30_000;

/** A window finishes its film seconds after the recording; one that is gone never does. */
export const FILMING_OUTLASTS_RECORDING_MS = 60_000;
