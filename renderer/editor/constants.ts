/** An editor whose views fail this often within the time below is left to the screen around it. */
export const MAX_CRASHES_PER_WINDOW = 3;
export const CRASH_WINDOW_MS = 10_000;

/**
 * Top-level blocks are drawn in groups of this size. A key press then costs the same in a long note as in a short
 * one, and groups outside the window are not laid out at all.
 */
export const BLOCKS_PER_CHUNK = 100;

/** The height of a group that was never seen: about a line of text for each of its blocks. */
export const UNSEEN_CHUNK_HEIGHT = BLOCKS_PER_CHUNK * 32;

/** More than a window shows. */
export const FIRST_BLOCKS = 60;
