/*
 * Checks which web addresses of Slack messages turn into links for the Slack program.
 */
import { expect, test } from 'vitest';
import { slackAppLink } from './slack-link.ts';

// The 16 digits split into 10 and 6: `1700000000123456` gives `1700000000.123456`. With 9 or 17
// digits there is no link.
test.each([
  ['C0A1/p1700000000123456', 'slack://channel?team=T%2F1&id=C0A1&message=1700000000.123456'],
  ['C0A1/p1700000000123456/', 'slack://channel?team=T%2F1&id=C0A1&message=1700000000.123456'],
  ['C0A1/p1700000000123456?thread_ts=1', 'slack://channel?team=T%2F1&id=C0A1&message=1700000000.123456'],
  ['C0A1/p170000000', null],
  ['C0A1/p17000000001234567', null],
  ['c0a1/p1700000000123456', null],
])('a link to the message %s opens in Slack as %s', (message, expected) => {
  const url = `https://physics.slack.com/archives/${message}`;
  expect(slackAppLink(url, 'T/1')).toBe(expected);
  expect(slackAppLink(url, null)).toBeNull();
});
