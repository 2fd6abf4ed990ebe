/** Of a step's reply or text, in a run that is stored: all runs are written again with each report. Later steps see all. */
export const MAX_OUTPUT_CHARS = 2000;
/** A list that went wrong must not send hundreds of messages. */
export const MAX_REPEAT_ITEMS = 50;

/** Long texts take a while; one that takes longer hangs. */
export const AI_STEP_TIMEOUT_MS = 2 * 60_000;
/** For the title of a note that was just recorded. All runs wait behind the one that waits for it. */
export const TITLE_WAIT_MS = 30_000;
/** Before the second and the third attempt of a call. */
export const RETRY_DELAYS_MS = [2000, 5000];

/** All accounts together, the latest first. */
export const MAX_RUNS = 100;
export const MAX_HANDLED = 1000;
export const MAX_FIRED_KEYS = 1000;
/** A full disk has room again once the user has made some. */
export const HISTORY_RETRY_MS = 30_000;
/** Of automations that aren't saved yet. */
export const MAX_BUILDER_DRAFTS = 20;

/** Failed runs in a row, after which the user is asked about the automation, and after which it is turned off. */
export const FAILING_ASK_AFTER = 3;
export const FAILING_OFF_AFTER = 5;

/** Notes offered to try an automation on, and the latest ones among which they are looked for. */
export const TEST_NOTES = 6;
export const TEST_NOTE_SCAN = 40;

export const FOUND_NOTES = 10;
export const MAX_FOUND_NOTES = 50;

export const SLACK_CALL_TIMEOUT_MS = 60_000;
/** Slack refuses longer messages, and more than about one in a second. */
export const MAX_SLACK_MESSAGE_CHARS = 12_000;
export const SLACK_MESSAGE_PAUSE_MS = 1000;
/** When Slack is searched by name: 1,000 channels or people. */
export const SLACK_PAGE_SIZE = 200;
export const MAX_SLACK_PAGES = 5;
/** Larger files answer no text. */
export const MAX_SLACK_FILE_BYTES = 1_000_000;
export const MAX_SLACK_FILE_CHARS = 50_000;

/** While a note is recorded: how long lines gather for the next batch, and the wait before one is tried again. */
export const LIVE_SEND_MS = 30_000;
/** Of an outage the oldest lines are lost. */
export const MAX_LIVE_LINES = 2000;
/** Once the recording has ended, nobody waits forever. */
export const LIVE_END_RETRIES = 4;
/** Texts that one automation may have written during one recording. */
export const MAX_LIVE_AI_CALLS = 360;
/** Of a note's end, to try an automation on. */
export const LIVE_TEST_LINES = 6;

/** Of one answer in the conversation in which an automation is made: rounds of the model, and time. */
export const MAX_BUILDER_STEPS = 30;
export const BUILDER_TIMEOUT_MS = 5 * 60_000;
/** How long it waits for a service to say what it can do. */
export const SERVICE_TOOLS_TIMEOUT_MS = 10_000;
/** Of what a tool has answered: for the model, and for the window. */
export const MAX_LOOKUP_CHARS = 20_000;
export const MAX_SHOWN_REPLY_CHARS = 2000;
export const MAX_OPTIONS = 50;
