/*
 * Runs the sign-in code against a local cloud and a temporary settings folder, both new for each
 * test. Tests sign in by mailed code, make the cloud answer badly through `disturb`, and then
 * check three things: what the caller is told, what the store keeps and which requests the cloud
 * received. Calling `start` again builds new services over the same folder, so only what reached
 * the disk carries over. `auth` follows the selected account, while the service returned by
 * `signIn` is used to watch one account.
 */
import { hash } from 'node:crypto';
import { mkdirSync, mkdtempSync, readdirSync, renameSync, rmdirSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SessionExpiredNotice } from '#bridge/contract/accounts.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { apiRefusal, type Cloud, hotelLoginPage, startCloud } from '#tests/services/cloud.ts';
import { AUTH_FETCH_ERROR, authSessionEvents } from './account-session.ts';
import { AccountAuthServices, AuthService, setAccountAuthServices } from './auth-service.ts';

let cloud: Cloud;
let folder: string;
let services: AccountAuthServices;
let auth: AuthService;
let expired: SessionExpiredNotice[];

beforeEach(async () => {
  cloud = await startCloud();
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-sign-in-'));
  start();
  auth = new AuthService();
  expired = [];
  // The emitter belongs to the module and outlives a test, so `afterEach` clears it; otherwise
  // notices would also land in the lists of earlier tests.
  authSessionEvents.on('expired', (notice) => expired.push(notice));
});

afterEach(async () => {
  authSessionEvents.clear();
  setAccountAuthServices(null);
  // Undoes the fake `Date` here rather than in the test that sets it, so that a failed expectation
  // there can't leave later tests with a shifted clock.
  vi.useRealTimers();
  await cloud.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** As the program does, and as its next start does again. */
function start(): void {
  services = new AccountAuthServices(cloud.url, () => {}, { folder, secrets: createSecrets(folder) });
  setAccountAuthServices(services);
}

async function signIn(email = 'ann@example.com'): Promise<AuthService> {
  // The address goes out with spaces around it, and the code is then looked up without them, so
  // every sign-in also checks that they are trimmed.
  expect(await auth.sendOTP(` ${email} `)).toEqual({ success: true });
  expect(await auth.verifyOTP(email, cloud.accounts.codeFor(email) ?? '')).toMatchObject({ success: true });
  return auth.currentAccount() as AuthService;
}

test('a mailed code signs in for good, and a sign-out is revoked', async () => {
  await signIn();
  expect(auth.getUser()).toMatchObject({ email: 'ann@example.com', display_name: null });
  start();
  expect([auth.getEmail(), auth.isAuthenticated()]).toEqual(['ann@example.com', true]);

  const bob = await signIn('bob@example.com');
  expect(services.store.listAccounts()).toHaveLength(2);
  // Bob signed in last and is the selected account, so he is the one signed out. Ann keeps her
  // session in the cloud, yet nobody is selected in Bob's place: `auth.getUser()` is null.
  expect(await auth.signOut()).toEqual({ success: true });
  expect([auth.getUser(), bob.getUser(), cloud.accounts.sessionsOf('bob@example.com')]).toEqual([
    null,
    null,
    0,
  ]);
  expect(cloud.accounts.sessionsOf('ann@example.com')).toBe(1);
});

// The same status can mean different things: a 400 is `rate_limited` or `invalid_email` by its
// wording when sending, and `invalid_otp` when verifying. A login page counts as network trouble
// whatever its status. A 422 has no code, but still some text to show.
test.each([
  ['send', apiRefusal(429), 'rate_limited'],
  ['send', apiRefusal(400, { error: 'For security purposes, wait' }), 'rate_limited'],
  ['send', apiRefusal(400, { error: 'Email rejected' }), 'invalid_email'],
  ['send', hotelLoginPage(), 'network_error'],
  ['send', hotelLoginPage(511), 'network_error'],
  ['verify', hotelLoginPage(403), 'network_error'],
  ['verify', apiRefusal(400, { error: 'Email rejected' }), 'invalid_otp'],
  ['verify', apiRefusal(503), 'server_error'],
  ['verify', apiRefusal(422), undefined],
  ['verify', 'drop', 'network_error'],
] as const)('a failed step tells what went wrong: %s %#', async (step, trouble, errorCode) => {
  cloud.disturb(step === 'send' ? '/api/auth/signin' : '/api/auth/verify', trouble);
  const result = await (step === 'send' ? auth.sendOTP('a@b.co') : auth.verifyOTP('a@b.co', '123456'));
  expect(result).toEqual({ success: false, error: expect.stringMatching(/./), errorCode });
});

test('a full disk is no trouble of the network', async () => {
  await auth.sendOTP('ann@example.com');
  // Every write to `/dev/full` fails with ENOSPC. The link sits where the store writes its
  // temporary file, so the name has to follow the store's own naming, including the digest of the
  // cloud's address.
  symlinkSync('/dev/full', path.join(folder, `account-sessions-${hash('sha256', cloud.url)}.json.tmp`));
  const result = await auth.verifyOTP('ann@example.com', cloud.accounts.codeFor('ann@example.com') ?? '');
  expect(result).toMatchObject({ success: false, errorCode: 'disk_full' });
});

test('a session that could never be renewed is not stored', async () => {
  const whole = cloud.accounts.signIn('ann@example.com');
  // `Response.json` drops undefined fields, so the reply arrives without any refresh token.
  const reply = { ...whole, session: { ...whole.session, refresh_token: undefined } };
  cloud.disturb('/api/auth/verify', () => Response.json(reply));
  expect(await auth.verifyOTP('ann@example.com', '1')).toEqual({
    success: false,
    error: 'No session returned',
  });

  const ann = await signIn();
  cloud.disturb('/api/auth/refresh', () => Response.json(reply));
  // The refresh gives up before it stores anything, so the old session stays usable. This counts
  // as a failure of the server, which doesn't ask the user to sign in again.
  expect(await ann.refreshSession()).toMatchObject({ success: false, failureKind: 'server' });
  expect(ann.isAuthenticated()).toBe(true);
});

test('a computer whose clock is a day ahead renews a session no more often than others', async () => {
  const day = 24 * 3600;
  const { session, user } = cloud.accounts.signIn('ann@example.com');
  // Expiry and `Date` header both move back a day, which is how a correct cloud looks from a
  // computer running a day ahead. Taken as it stands, the expiry of a token good for one hour
  // would lie 23 hours in the past, and each request would renew it first.
  const reply = { session: { ...session, expires_at: session.expires_at - day }, user };
  const headers = { date: new Date(Date.now() - day * 1000).toUTCString() };
  cloud.disturb('/api/auth/verify', () => Response.json(reply, { headers }));
  expect(await auth.verifyOTP('ann@example.com', '1')).toMatchObject({ success: true });
  expect(auth.isTokenExpiringSoon()).toBe(false);
});

test('of two sign-ins only the later one counts', async () => {
  for (const email of ['ann@example.com', 'bob@example.com']) await auth.sendOTP(email);
  const codes = ['ann@example.com', 'bob@example.com'].map((email) => [
    email,
    cloud.accounts.codeFor(email) ?? '',
  ]);
  // Both verifications start before either has its reply, so the first is already outdated when
  // its session arrives and must not be kept.
  const results = await Promise.all(codes.map(([email = '', code = '']) => auth.verifyOTP(email, code)));
  expect(results).toMatchObject([{ error: 'session_changed' }, { success: true }]);
  expect(auth.getEmail()).toBe('bob@example.com');
});

test('only the refusal of the API itself ends a session', async () => {
  const ann = await signIn();
  for (const [trouble, failureKind] of [
    [hotelLoginPage(403), 'network'],
    [hotelLoginPage(), 'network'],
    [apiRefusal(500), 'server'],
    ['drop', 'network'],
  ] as const) {
    cloud.disturb('/api/auth/refresh', trouble);
    expect(await ann.refreshSession()).toMatchObject({ success: false, failureKind });
  }
  expect([ann.isAuthenticated(), expired]).toEqual([true, []]);

  cloud.accounts.endSessions('ann@example.com');
  // Both callers share one request, hence a single notice below and five refreshes in all: four
  // disturbed ones and this one.
  const results = await Promise.all([ann.refreshSession(), ann.refreshSession()]);
  expect(results).toMatchObject([{ failureKind: 'auth' }, { failureKind: 'auth' }]);
  expect(expired).toEqual([{ userId: expect.any(String), email: 'ann@example.com' }]);
  expect([ann.isAuthenticated(), services.store.selectedUserId]).toEqual([false, null]);
  expect(cloud.received('POST', '/api/auth/refresh')).toHaveLength(5);
});

test('a full disk costs nobody the session', async () => {
  const ann = await signIn();
  const [name = ''] = readdirSync(folder).filter((file) => file.startsWith('account-sessions-'));
  const file = path.join(folder, name);
  renameSync(file, `${file}.away`);
  // A directory in place of the file keeps the store from writing there. Both refreshes must
  // therefore work from the session held in memory.
  mkdirSync(file);
  expect(await ann.refreshSession()).toMatchObject({ success: true });
  expect(await ann.refreshSession()).toMatchObject({ success: true });
  rmdirSync(file);
  await ann.refreshUser();
  // The old file was never put back, so this start can only find a session written after the
  // directory was removed.
  start();
  expect(await auth.refreshSession()).toMatchObject({ success: true });
});

test('requests of the signed-in user go out with a token that counts, or fail by name', async () => {
  const profile = `${cloud.url}/api/user/me`;
  const statusOf = async () => (await auth.authenticatedFetch(profile)).status;
  await expect(statusOf()).rejects.toThrow(AUTH_FETCH_ERROR.notAuthenticated);

  await signIn();
  expect(await statusOf()).toBe(200);
  // A token that the cloud no longer takes is renewed, once.
  cloud.accounts.expireTokens('ann@example.com');
  expect(await statusOf()).toBe(200);
  // Both the first try and the one after the renewal get a 401. The second is handed to the
  // caller, and the session stays.
  cloud.disturb('/api/user/me', apiRefusal(401), 2);
  expect(await statusOf()).toBe(401);
  // One that is about to run out is renewed first.
  vi.useFakeTimers({ now: Date.now() + 56 * 60_000, toFake: ['Date'] });
  expect(await statusOf()).toBe(200);
  // Three renewals: after the expired token, after the first disturbed 401 and ahead of the
  // expiry. The six profile requests are 1 + 2 + 2 + 1, as each 401 that led to a renewal was
  // followed by a second try.
  expect(cloud.received('POST', '/api/auth/refresh')).toHaveLength(3);
  expect(cloud.received('GET', '/api/user/me')).toHaveLength(6);

  // What comes back after the session has gone is handed to nobody.
  const asking = expect(statusOf()).rejects.toThrow(AUTH_FETCH_ERROR.sessionExpired);
  await auth.signOut();
  await asking;
  await signIn();
  cloud.accounts.endSessions('ann@example.com');
  // The 401 leads to a refresh, which the API refuses. That ends the session, so the caller gets
  // the error instead of the 401.
  await expect(statusOf()).rejects.toThrow(AUTH_FETCH_ERROR.sessionExpired);
});

test('a form keeps its own content type', async () => {
  await signIn();
  cloud.on('POST', '/api/upload', () => Response.json({}));
  const form = new FormData();
  form.set('file', new Blob(['sound']));
  // Only `fetch` knows the boundary it puts between the parts of a form, so a content type set
  // beforehand would make the body unreadable.
  for (const body of [form, '{}'])
    await auth.authenticatedFetch(`${cloud.url}/api/upload`, { method: 'POST', body });
  const types = cloud.received('POST', '/api/upload').map(({ headers }) => headers.get('content-type'));
  expect(types).toEqual([expect.stringMatching(/^multipart\/form-data; boundary/), 'application/json']);
});

test('a sign-out without a network is revoked after the next start', async () => {
  await signIn();
  cloud.disturb('/api/auth/signout', 'drop');
  expect(await auth.signOut()).toEqual({ success: true, serverRevocationPending: true });
  expect(cloud.accounts.sessionsOf('ann@example.com')).toBe(1);

  start();
  const { getSessionRevocationService } = await import('./session-revocation.ts');
  const revocation = getSessionRevocationService(services.store);
  // With the access token expired, the revocation needs a refresh first, which is where the login
  // page gets in its way.
  cloud.accounts.expireTokens('ann@example.com');
  // Said by somebody else, it proves nothing.
  cloud.disturb('/api/auth/refresh', hotelLoginPage(401));
  await revocation.retryPending();
  expect(services.store.listPendingRevocationIds()).toHaveLength(1);
  await revocation.retryPending();
  expect([services.store.listPendingRevocationIds(), cloud.accounts.sessionsOf('ann@example.com')]).toEqual([
    [],
    0,
  ]);
});

test('the profile follows the cloud, unless the account changed meanwhile', async () => {
  const ann = await signIn();
  cloud.accounts.addUser('ann@example.com', { display_name: 'Ann', is_edu_email: true });
  // The time of the refresh is noted before the request goes out, so the second call finds the
  // profile fresh and sends nothing.
  await Promise.all([auth.refreshUserIfStale(), auth.refreshUserIfStale()]);
  expect(cloud.received('GET', '/api/user/me')).toHaveLength(1);
  expect(await auth.setProfession('student')).toEqual({ success: true });
  const profile = { display_name: 'Ann', is_edu_email: true, profession: 'student' };
  expect(auth.getUser()).toMatchObject(profile);

  const refreshing = ann.refreshUser();
  // The sign-out overtakes the profile request, whose answer must not bring the user back.
  await ann.signOut();
  expect(await refreshing).toEqual({ success: false, error: 'session_changed' });
});
