/** Automations ask for the connection before each step; what was taken back on the web counts after this long. */
export const USER_CONNECTION_TTL_MS = 5 * 60_000;

/** Before each question a chat asks whether Slack is connected; the answer can't wait for a cloud that hangs. */
export const CHAT_STATUS_WAIT_MS = 1000;

/** Notion takes a page in pieces of a hundred blocks: a lecture of three hours is minutes of them. */
export const EXPORT_TIMEOUT_MS = 10 * 60_000;

/** About an hour of speech: a message has no room for more. */
export const LONGEST_SUMMARY_SOURCE = 60_000;

/** Whoever clicks a link to a message waits for its team, without which it opens in the browser. */
export const SLACK_TEAM_WAIT_MS = 2000;
