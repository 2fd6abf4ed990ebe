/*
 * Checks redaction on plain strings, and collecting on real files in a temporary folder that each
 * test gets anew. The limits are a few bytes, so that the cuts fall at known places inside lines
 * and characters.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { collectSupportLogs, redactSupportLog } from './collect.ts';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-logs-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

// The home directory matches in either case and with either slash, also doubled as in JSON. The
// row with demo2 stays as it is, because a longer name that starts alike is another folder.
test.each([
  ['C:\\Users\\demo', 'C:\\Users\\demo\\AppData', '~\\AppData'],
  ['C:\\Users\\demo', 'c:/users/DEMO/x', '~/x'],
  ['C:\\Users\\demo', '{"at":"C:\\\\Users\\\\demo\\\\x"}', '{"at":"~\\\\x"}'],
  ['C:\\Users\\demo', 'C:\\Users\\demo2', 'C:\\Users\\demo2'],
  ['/home/demo', "open '/home/demo' token=abc", "open '~' token=[REDACTED]"],
])('in the logs of %s %s becomes %s', (home, text, redacted) => {
  expect(redactSupportLog(text, home)).toBe(redacted);
});

// The limit is 8 bytes. The second file has 10, so reading starts inside "first" and goes on after
// its line end. The third has 13 and no line end: reading starts at byte 5, inside the second
// Korean character, whose two left-over bytes are dropped.
test.each([
  ['a whole file at the limit', 'one\ntwo\n', { text: 'one\ntwo\n', truncated: false }],
  ['the last whole lines of a larger one', 'first\ntwo\n', { text: 'two\n', truncated: true }],
  ['one long line from its first whole character', 'x가나다라', { text: '나다라'.slice(1), truncated: true }],
  ['nothing of an empty file', '', { text: undefined, truncated: false }],
])('collects %s', async (_name, content, { text, truncated }) => {
  const file = path.join(folder, 'main.log');
  writeFileSync(file, content);
  const snapshot = await collectSupportLogs(file, '/home/demo', 8);
  expect(snapshot.contents.get('main.log')).toBe(text);
  expect(snapshot.files[0]).toEqual({
    name: 'main.log',
    status: text ? 'attached' : 'empty',
    originalBytes: Buffer.byteLength(content),
    collectedBytes: Buffer.byteLength(text ?? ''),
    truncated,
  });
  expect(snapshot.files[1]).toEqual({ name: 'main.old.log', status: 'missing', truncated: false });
});

// The 15 bytes fit into 16, but redaction makes them 24. The cut then leaves one byte of the first
// Korean character, which goes too.
test('a text that redaction made longer ends with a whole character, and a folder is no log', async () => {
  writeFileSync(path.join(folder, 'main.log'), 'otp=1 가나다');
  mkdirSync(path.join(folder, 'main.old.log'));
  const snapshot = await collectSupportLogs(path.join(folder, 'main.log'), '/home/demo', 16);
  expect(snapshot.contents.get('main.log')).toBe('otp=[REDACTED] ');
  expect(snapshot.files[0]?.truncated).toBe(true);
  expect(snapshot.files[1]).toMatchObject({ status: 'read_error', readErrorCode: 'EINVAL' });
});
