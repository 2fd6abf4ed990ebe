/*
 * Runs real sendings against a local cloud that can be told to refuse, cut or stall a request. The
 * cloud, the program and the module state of sending are shared by all tests, so a snapshot
 * retained by one failed sending is still there for the next test. The log file alone is written
 * anew before each test.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { cancelSupportLogUpload, currentLogPath, sendSupportLogs } from './send.ts';
import {
  beginSupportLogStartup,
  getSupportLogSettings,
  recentReceipt,
  rememberSupportLogResult,
  StartupLogState,
} from './startup-log-state.ts';

/** The machine may be busy with other tests. */
const soon = <T>(check: () => T) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

const ROUTE = '/api/support/logs';

let cloud: Cloud;
let orvo: TestProgram;

beforeAll(async () => {
  cloud = await startCloud();
  orvo = createTestProgram(cloud.settings);
  mkdirSync(path.dirname(currentLogPath(orvo.program)), { recursive: true });
});
// The home directory is in the text so that the first test can see it arrive as "~".
beforeEach(() => writeFileSync(currentLogPath(orvo.program), `Opened ${orvo.program.paths.home}/note\n`));
afterAll(async () => {
  orvo.remove();
  await cloud.stop();
});

/**
 * Sets what the cloud replies on the upload route in place of its own answer.
 */
const answer = (status: number, body: unknown = null, headers = {}) => {
  cloud.disturb(ROUTE, () => Response.json(body, { status, headers }));
};

test('support gets the logs, what they come from, and whom to answer', async () => {
  const backend = createHash('sha256').update(cloud.url).digest('hex');
  const account = (id: string, encryptedSession: string | null) => ({
    encryptedSession,
    user: { id, email: ` ${id}@example.com ` },
  });
  // Bob has no session and is left out. Cho is selected and so comes before Ann, and the spaces
  // around the addresses are trimmed.
  const accounts = { a: account('ann', 'x'), b: account('bob', null), c: account('cho', 'x') };
  writeFileSync(
    path.join(orvo.userData, `account-sessions-${backend}.json`),
    JSON.stringify({ accounts, selectedUserId: 'cho' }),
  );
  expect(await sendSupportLogs(orvo.program)).toMatchObject({ ok: true, receipt: { code: 'LOG-TEST2222' } });
  // Index 0 holds only while this is the first test that uploads something. Fields that are
  // undefined, such as incidentId, are missing here because JSON leaves them out.
  expect(cloud.supportLogs[0]).toEqual({
    email: 'cho@example.com',
    files: { 'main.log.gz': 'Opened ~/note\n' },
    manifest: {
      schemaVersion: 1,
      uploadId: expect.stringMatching(/^[0-9a-f-]{36}$/),
      trigger: 'manual',
      mode: 'manual',
      appVersion: '0.1.0',
      platform: process.platform,
      arch: process.arch,
      runningUnderARM64Translation: false,
      osVersion: expect.any(String),
      deviceId: expect.stringMatching(/^[0-9a-f]{32}$/),
      capturedAt: expect.any(String),
      files: [
        expect.objectContaining({ status: 'attached' }),
        expect.objectContaining({ status: 'missing' }),
      ],
      accounts: ['cho@example.com', 'ann@example.com'],
      resampled: false,
    },
  });
});

// A date in the past gives a delay of 0, not a negative one, and without the header there is no
// retryAfterMs at all. The last receipt comes with status 200 and is refused for its content.
test.each([
  ['a limit in seconds', 429, null, { 'retry-after': '30' }, { error: 'RATE_LIMITED', retryAfterMs: 30_000 }],
  [
    'a limit until a time that has passed',
    429,
    null,
    { 'retry-after': 'Thu, 01 Jan 2026 00:00:00 GMT' },
    { error: 'RATE_LIMITED', retryAfterMs: 0 },
  ],
  ['another upload', 409, null, {}, { error: 'BUSY' }],
  ['a closed service', 503, { error: { code: 'AUTOMATIC_DISABLED' } }, {}, { error: 'AUTOMATIC_DISABLED' }],
  ['a broken service', 500, 'x', {}, { error: 'UNAVAILABLE' }],
  [
    'a receipt that is none',
    200,
    { ok: true, data: { code: 'LOG-ABCDEFG1' } },
    {},
    { error: 'INVALID_RESPONSE' },
  ],
])('%s is told', async (_name, status, body, headers, result) => {
  answer(status, body, headers);
  expect(await sendSupportLogs(orvo.program)).toEqual({ ok: false, ...result });
});

// Follows one retained snapshot through a failure and a success, then a second one that is dropped
// because it is too large.
test('what could not be sent is sent again as it was, unless it can never be sent', async () => {
  const uploads = () => cloud.supportLogs.slice(-2).map(({ manifest, files }) => [manifest.uploadId, files]);
  cloud.disturb(ROUTE, 'cut');
  expect(await sendSupportLogs(orvo.program)).toEqual({ ok: false, error: 'NETWORK' });
  // The new text must not show in the second upload: it repeats the retained snapshot under the
  // same id.
  writeFileSync(currentLogPath(orvo.program), 'Later\n');
  expect((await sendSupportLogs(orvo.program)).ok).toBe(true);
  expect(uploads()[1]).toEqual(uploads()[0]);

  answer(413);
  expect(await sendSupportLogs(orvo.program)).toEqual({ ok: false, error: 'TOO_LARGE' });
  // The refusal for size dropped the snapshot, so the next sending captures again and finds no
  // file.
  rmSync(currentLogPath(orvo.program));
  const count = cloud.requests.length;
  expect(await sendSupportLogs(orvo.program)).toEqual({ ok: false, error: 'NO_LOGS' });
  // Without logs the sending ends before any request.
  expect(cloud.requests).toHaveLength(count);
  writeFileSync(currentLogPath(orvo.program), 'New\n');
  expect((await sendSupportLogs(orvo.program)).ok).toBe(true);
  expect(cloud.supportLogs.at(-1)?.files).toEqual({ 'main.log.gz': 'New\n' });
});

test('one upload at a time, which ends when the user or its time says so', async () => {
  cloud.disturb(ROUTE, 'stall');
  const count = cloud.requests.length;
  const first = sendSupportLogs(orvo.program);
  // The first call marks itself as running before it waits for anything, so the second is refused
  // at once.
  expect(await sendSupportLogs(orvo.program)).toEqual({ ok: false, error: 'BUSY' });
  // Cancelling waits until the cloud has the request, so that it ends an upload under way and not
  // just its preparation.
  await soon(() => expect(cloud.requests).toHaveLength(count + 1));
  cancelSupportLogUpload();
  expect(await first).toEqual({ ok: false, error: 'CANCELLED' });
  // The same abort ends this one, but the timer caused it, and the answer says so.
  expect(await sendSupportLogs(orvo.program, { timeoutMs: 1 })).toEqual({ ok: false, error: 'TIMEOUT' });
});

// Goes through the life of a receipt: none, fresh, too old to stand for a sending, and expired.
test('for a minute the last receipt stands for another sending', async () => {
  const file = path.join(orvo.userData, 'support-log-startup.json');
  beginSupportLogStartup();
  // The file is there before anything was sent, with a time of 0 that lies far more than a minute
  // back.
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({ lastManualSentAt: 0, lastReceipt: null });
  rememberSupportLogResult({ ok: false, error: 'NETWORK' });
  expect(recentReceipt()).toBeNull();
  const result = await sendSupportLogs(orvo.program);
  rememberSupportLogResult(result);
  const { manualSendAvailableAt, lastReceipt } = getSupportLogSettings();
  expect(result).toEqual({ ok: true, receipt: lastReceipt });
  expect(recentReceipt()).toEqual(lastReceipt);
  // A second state read from the file shows that the receipt was also written to disk.
  expect(new StartupLogState(file).settings()).toEqual(getSupportLogSettings());

  // Only the date is faked; timers go on as usual. At exactly the end of the minute the receipt no
  // longer stands for a sending, though the settings still show it.
  vi.useFakeTimers({ now: manualSendAvailableAt, toFake: ['Date'] });
  expect(recentReceipt()).toBeNull();
  expect(getSupportLogSettings().lastReceipt).toEqual(lastReceipt);
  // A receipt ends at the very moment of expiry, not after it.
  vi.setSystemTime(Date.parse(lastReceipt?.expiresAt ?? ''));
  expect(getSupportLogSettings().lastReceipt).toBeNull();
  vi.useRealTimers();
});
