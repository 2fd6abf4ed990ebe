/** Registering it runs a handful of the desktop's scripts; the first notes come before them. */
export const SCHEME_DELAY_MS = 3_000;

/** With it the desktop starts Orvo at log-in; a second launch that has it asks for nothing. */
export const BACKGROUND_LAUNCH_ARGUMENT = '--background';

/** Lets tests look into the windows; a packaged program takes no notice of it. */
export const DEBUGGING_ARGUMENT = '--debug-windows';

/** Long enough to finish a recording's file, short enough for a session that is logging out. */
export const QUIT_CLEANUP_TIMEOUT_MS = 30_000;
/** A browser that still ends would answer for the next one, should Orvo start again at once. */
export const DESKTOP_CLOSE_TIMEOUT_MS = 5_000;
/** Nobody waits for statistics. */
export const ANALYTICS_FLUSH_TIMEOUT_MS = 1_000;

export const PENDING_SAVES_TIMEOUT_MS = 3_000;

/** A page that never says that it has drawn is shown all the same. */
export const FIRST_PAINT_TIMEOUT_MS = 3_000;
/** A window that fails is opened again by itself, until it has done so this often within the time. */
export const MOST_WINDOW_FAILURES = 2;
export const WINDOW_FAILURES_MEMORY_MS = 60_000;
/** Between two questions whether the page still answers; each costs next to nothing. */
export const PAGE_QUESTION_INTERVAL_MS = 5_000;
/** Longer than a page needs for anything that it should do. */
export const PAGE_ANSWER_TIMEOUT_MS = 5_000;
/** Below it the sidebar and a note no longer fit side by side. */
export const MAIN_WINDOW_MINIMUM_SIZE = { width: 480, height: 400 };
export const WINDOW_STATE_DELAY_MS = 500;

/** A start that failed ends after this time even when nobody can be told. */
export const FAILED_START_TIMEOUT_MS = 10_000;

/** What support can read of each log file; compressed it is a tenth. */
export const MAX_LOG_BYTES = 2 * 1024 * 1024;
/** An installer that was started ends Orvo well within it. */
export const INSTALLER_PATIENCE_MS = 2 * 60 * 1000;

/** A server that restarts is back soon; one that is gone shall not be asked all the time by everybody. */
export const RECONNECT_DELAY_MS = 2_000;
export const RECONNECT_MAXIMUM_MS = 5 * 60 * 1000;

export const UPDATE_CHECK_INTERVAL_MS = 4 * 60 * 60 * 1000;
/** The dialog of what is new may be opened several times in a row. */
export const RELEASE_NOTES_CACHE_MS = 10 * 60 * 1000;
