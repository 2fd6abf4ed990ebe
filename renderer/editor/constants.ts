/** An editor whose views fail this often within the time below is left to the screen around it. */
export const MAX_CRASHES_PER_WINDOW = 3;
export const CRASH_WINDOW_MS = 10_000;

/**
 * Top-level blocks are drawn in groups of this size, and so many groups in a larger one. Groups outside the window are not
 * laid out at all, and a key press costs nearly the same in a long note as in a short one: it grows with the blocks that
 * stand around the caret's, and with the groups that the browser has to look after.
 */
export const BLOCKS_PER_CHUNK = 32;

/** About the height of a block that was never seen. */
export const UNSEEN_BLOCK_HEIGHT = 32;

/** So many groups are laid out at a time when a long note has been opened; more would keep a key waiting. */
export const CHUNKS_MEASURED_AT_ONCE = 3;

/** More than a window shows. */
export const FIRST_BLOCKS = 60;

/** Blocks that are no lines: 1,800 pictures held a window up for more than a second, on a slow computer for twelve. */
export const VIEWS_DRAWN_AT_ONCE = 500;
