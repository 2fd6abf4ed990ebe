/** Anything smaller is a logo or an ornament; 400 × 250 pixels hold a few words. */
export const MIN_IMAGE_PIXELS = 100_000;

/** A page with more letters than a heading has says in text what it says. */
export const IMAGE_PAGE_MAX_CHARS = 80;

/** Fewer letters of a script may be a name in another language's text. */
export const MIN_SCRIPT_CHARS = 20;

/** Pictures of so many pages are in memory at once, some 2 MB each. */
export const RENDER_BATCH_PAGES = 4;

/** Letters of 10 points on a page of A4 are then 25 pixels high, which recognition reads best. */
export const RENDER_WIDTH_PX = 1600;

/** A page may be a whole web site on one strip. */
export const MAX_IMAGE_SIDE_PX = 8000;

/** The first page also loads the data of all languages, perhaps on a machine that is busy. */
export const FIRST_PAGE_TIMEOUT_MS = 60_000;
export const PAGE_REPLY_TIMEOUT_MS = 30_000;

/** Keeps the core answering while it looks through a large file. */
export const PARSE_OBJECTS_PER_TICK = 200;
