/** Notes go to the agent together up to so many letters: about a tenth of what it can keep in mind, in any script. */
export const WIKI_INGESTION_BATCH_MAX_CHARS = 60_000;

/** A longer note is sent in parts. Codex refuses a million letters, but a model has lost the beginning long before. */
export const NOTE_PART_MAX_CHARS = 120_000;

/** The skill names it, too. */
export const NOTE_SEPARATOR_MARKER = 'ORVO_WIKI_NOTE_SEPARATOR';
export const NOTE_BATCH_SEPARATOR = `\n\n---------- ${NOTE_SEPARATOR_MARKER} ----------\n\n`;

/** More in one answer than models write without cutting something short. */
export const MAX_FILES_PER_CALL = 20;
export const MAX_FILE_CONTENT_LENGTH = 200_000;

/** A large batch takes some minutes, with much thinking a quarter of an hour. */
export const CODEX_TURN_TIMEOUT_MS = 30 * 60_000;

/** In the root of a wiki; the agent's own notes on what it did. */
export const LOG_PAGE = 'log.md';

/** A question that needs many pages takes a minute or two, tidying up a large wiki longer. */
export const QUERY_TIMEOUT_MS = 15 * 60_000;

/** Files come in groups: the agent writes a page, the index and its log. */
export const WIKI_TREE_DEBOUNCE_MS = 300;

/** Whether the notes are due is quick to see, and nobody waits for it. */
export const CHECK_INTERVAL_MS = 5 * 60_000;

/** A lecture has pauses, and what is written after them belongs to it. Each build uses up some of the subscription. */
export const QUIET_PERIOD_MS = 30 * 60_000;
/** Where a plugin or an agent writes all the time, the notes never rest. */
export const LONGEST_WAIT_MS = 24 * 60 * 60_000;

/** For one command in Codex's sandbox, which takes half a second. */
export const READING_LIMITS_TIMEOUT_MS = 10_000;
