/** What is put into the calendar, moved or cancelled at the last minute is known before it is announced. */
export const CALENDAR_POLL_MS = 60_000;
/** Whoever comes back to Orvo sees what the calendar says now, but not each change of a window asks for it. */
export const CALENDAR_STALE_MS = 60_000;

/** The cloud wakes up its connection to the calendar with the first request, which then fails. */
export const CONNECT_RETRY_DELAYS_MS: readonly number[] = [500, 2000];

/** Where the browser leads back to once the user has agreed to the connection, or refused it. */
export const CALENDAR_RETURN_ADDRESS = 'orvo://calendar/';

/** Menu bars are short. */
export const MENU_BAR_TITLE_LENGTH = 30;

/** A program that lets go of the microphone for less than this is still in the same meeting. */
export const MEETING_ABSENCE_RESET_MS = 10_000;
/** So long before its start a meeting is announced. */
export const CALENDAR_ALERT_LEAD_MS = 60_000;
/** Whoever comes to a call so late is still taken for somebody in the meeting. */
export const CALENDAR_CALL_MATCH_MS = 15 * 60_000;
export const CALENDAR_CHECK_MS = 15_000;
/** An alert left alone for so long gives way to the next meeting: with the second check, which may come a moment early. */
export const ALERT_GIVES_WAY_MS = 2 * CALENDAR_CHECK_MS - 1000;

export const ALERT_WIDTH = 372;
export const ALERT_HEIGHT = 132;
/** The window grows by it for the list of languages. */
export const ALERT_LANGUAGE_LIST_HEIGHT = 300;
/** Between the alert and the edges of the screen, panels left out. */
export const ALERT_PLACE = { right: 20, top: 50 };
/** An alert that is left alone goes by itself before; this ends one whose page can't. */
export const ALERT_WATCHDOG_MS = 35_000;
