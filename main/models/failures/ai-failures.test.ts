/*
 * Sends real requests through `generateText` and the provider to a test cloud, and checks which
 * error comes out and which notices the windows hear. Each test sets the cloud's answer, or
 * disturbs a path, before it calls `failureOf`, which hands back the rejection as a value. What is
 * broadcast gathers in `notices`, through pages connected anew before each test. The notice
 * services live as long as their module, so their memory of the last notice is shared by all tests
 * here.
 */
import { generateText } from 'ai';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectPages } from '#bridge/server/events.ts';
import { type AccountAuthServices, setAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, hotelLoginPage, startCloud } from '#tests/services/cloud.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { orvoProvider } from '../provider.ts';
import { getOrvoRequestOptions, type OrvoRequestContext } from '../request-options.ts';
import { connectToModels } from '../test-models.ts';
import { OrvoAIError } from './ai-error.ts';
import { normalizeOrvoAiError } from './ai-failures.ts';

let cloud: Cloud;
let program: TestProgram;
/** What the windows have heard. */
let notices: [event: string, payload: object][];

beforeAll(async () => {
  cloud = await startCloud();
  program = createTestProgram(cloud.settings);
  await connectToModels(cloud);
});

beforeEach(() => {
  // Only `Date` is faked, which is what decides whether a notice is a repeat. Timers and sockets
  // go on in real time.
  vi.useFakeTimers({ toFake: ['Date'] });
  notices = [];
  // The first page throws whenever something is sent to it. The second must hear the notice all
  // the same: one window that fails may not cut off the others.
  const broken = { isDestroyed: () => false, send: () => expect.unreachable() };
  const page = { isDestroyed: () => false, send: (...notice: [string, object]) => notices.push(notice) };
  connectPages({ all: () => [broken, page] as never, main: () => null });
});

afterEach(() => {
  // Puts an hour between the last notice of one test and the first of the next, since the services
  // outlive a test and tell a repeat by the time that has passed.
  vi.advanceTimersByTime(3_600_000);
  connectPages(null);
  setAccountAuthServices(null);
});

afterAll(async () => {
  vi.useRealTimers();
  program.remove();
  await cloud.stop();
});

async function failureOf(context: OrvoRequestContext = {}, modelId = 'orvo/auto'): Promise<OrvoAIError> {
  const request = generateText({
    model: orvoProvider.languageModel(modelId),
    prompt: 'Hi',
    ...getOrvoRequestOptions(context),
  });
  // Both callbacks go to one `then`, so what the first throws is not caught by the second. An
  // unexpected success therefore fails the test and does not pass for the error it looks for.
  return request.then(
    () => expect.unreachable(),
    (error) => error,
  );
}

// The gateway's code is looked up first. `overloaded` and `context_length` are not in its table,
// so the status decides: 503 gives `SERVER_ERROR`, 400 gives `INVALID_REQUEST`. The second row
// sends no message, and with no other text at hand the status has to stand in as `HTTP 401`.
test.each([
  [401, 'invalid_api_key', 'Sign in', 'LOGIN_REQUIRED', 'Sign in'],
  [401, 'missing_auth', undefined, 'LOGIN_REQUIRED', 'HTTP 401'],
  [403, 'model_not_allowed', 'Not for you', 'MODEL_NOT_ALLOWED', 'Not for you'],
  [503, 'overloaded', 'Busy', 'SERVER_ERROR', 'Busy'],
  [400, 'context_length', 'Too long', 'INVALID_REQUEST', 'Too long'],
])('a reply %i with the code %s', async (statusCode, rawCode, text, code, message) => {
  cloud.models.answer = () =>
    Response.json({ error: { code: rawCode, message: text } }, { status: statusCode });
  const error = await failureOf({ noteId: 'n1', purpose: 'chat' });
  expect(error).toBeInstanceOf(OrvoAIError);
  expect(error).toMatchObject({ code, message, rawCode, statusCode, noteId: 'n1', purpose: 'chat' });
});

test('what is no reply of the gateway', async () => {
  cloud.models.answer = () =>
    new Response('<h1>Bad gateway</h1>', { status: 502, statusText: 'Bad Gateway' });
  expect(await failureOf()).toMatchObject({ code: 'SERVER_ERROR', message: 'Bad Gateway', statusCode: 502 });
  // Each of these must end as a failed connection. The login page with 403 is the telling case: by
  // its status alone `codeFor` would answer `INVALID_REQUEST` and blame the request.
  for (const trouble of ['drop', 'cut', hotelLoginPage(), hotelLoginPage(403)] as const) {
    cloud.models.answer = () => 'A text that does not arrive';
    cloud.disturb('/ai/chat/completions', trouble);
    const { code, message } = await failureOf();
    expect([code, message]).toEqual(['SERVER_ERROR', expect.stringMatching(/^Cannot connect to API: \w/)]);
  }
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // `JSON.stringify` throws on a bigint as well as on a cycle. The replacer in `textOf` writes
  // `1n` as "1" and the object's second appearance as "[seen above]". The empty string and
  // `undefined` leave no text, so their message ends without a colon.
  const circular: Record<string, unknown> = { size: 1n };
  circular.self = circular;
  const thrown = ['odd', '', undefined, circular].map((value) => normalizeOrvoAiError(value, {}).message);
  expect(thrown).toEqual([
    'Unknown AI error: odd',
    'Unknown AI error',
    'Unknown AI error',
    'Unknown AI error: {"size":"1","self":"[seen above]"}',
  ]);
  // Told in the middle of a text.
  const told = normalizeOrvoAiError({ message: 'Busy', code: 'overloaded', type: 'server_error' }, {});
  // An error told within a text has no status. 500 is assumed, so an unknown code becomes
  // `SERVER_ERROR` and not `INVALID_REQUEST`.
  expect(told).toMatchObject({ code: 'SERVER_ERROR', message: 'Busy', rawCode: 'overloaded' });
});

test('a spent allowance is confirmed, then told once', async () => {
  cloud.models.answer = modelRefusal(429, 'rate_limit_exceeded', 'Slow down');
  const resetAt = '2027-01-01T00:00:00.000Z';
  // For a spent allowance the code serves as the message too; the gateway's "Slow down" is
  // dropped.
  const spent = { code: 'RATE_LIMIT_EXCEEDED', message: 'RATE_LIMIT_EXCEEDED' };
  cloud.models.usage = { metered: true, llmRemainingPercentage: 0, resetAt };
  expect(await failureOf({ noteId: 'n1' })).toMatchObject({ ...spent, resetAt, statusCode: 429 });
  // This repeats the notice for n1 and goes unheard. n2 differs, so it is told and takes n1's
  // place as the last one, which makes the next n1 news again. The silent n3 is thrown but not
  // told: five failures, three notices.
  await failureOf({ noteId: 'n1' });
  await failureOf({ noteId: 'n2', quotaHandling: 'notice' });
  await failureOf({ noteId: 'n1' });
  expect(await failureOf({ noteId: 'n3', quotaHandling: 'silent' })).toMatchObject(spent);
  expect(notices).toMatchObject([
    ['ai:quotaExceeded', { code: spent.code, noteId: 'n1', handling: 'dialog', resetAt }],
    ['ai:quotaExceeded', { noteId: 'n2', handling: 'notice' }],
    ['ai:quotaExceeded', { noteId: 'n1', handling: 'dialog' }],
  ]);

  notices = [];
  // Only a remainder of exactly 0 on a limited account confirms a spent allowance. 3 percent is
  // some left, so this is a passing limit, which no window hears of.
  const notSpent = [
    { metered: true, llmRemainingPercentage: 3 },
    { metered: true, llmRemainingPercentage: null },
    { metered: false },
    // Not to be understood.
    { metered: false, llmRemainingPercentage: 0 },
  ];
  for (const usage of notSpent) {
    cloud.models.usage = usage;
    expect(await failureOf()).toMatchObject({
      code: 'RATE_LIMITED',
      message: 'Rate limit exceeded. Please try again later.',
    });
  }
  expect(notices).toEqual([]);
});

test('the account on screen is asked to sign in again, and only for its own requests', async () => {
  cloud.models.answer = modelRefusal(401, 'missing_auth');
  const selected = { selected: null, store: { selectedUserId: 'ann' } };
  setAccountAuthServices(selected as unknown as AccountAuthServices);
  const as = (accountId: string | null) =>
    runWithAccountOperation({ accountId, auth: null } as never, () => failureOf({ purpose: 'translate' }));
  // Bob's request fails with the same error as ann's would; only the notice is held back. A window
  // signs out the account it shows, so telling it would end ann's session over a refusal meant for
  // bob.
  expect(await as('bob')).toMatchObject({ code: 'LOGIN_REQUIRED' });
  await as(null);
  expect(notices).toEqual([]);
  await as('ann');
  await failureOf({ purpose: 'translate' });
  expect(notices).toMatchObject([['ai:signInRequired', { code: 'LOGIN_REQUIRED', purpose: 'translate' }]]);
});

test('nobody is signed out because their session can not be renewed for the moment', async () => {
  signInForTest(cloud, program.userData);
  cloud.models.answer = modelRefusal(401, 'invalid_api_key');
  // The renewal is dropped once, so the refusal proves nothing about the session.
  // `confirmSignInRequired` then makes a `SERVER_ERROR` of it, but keeps the gateway's code as
  // `rawCode`.
  cloud.disturb('/api/auth/refresh', 'drop');
  expect(await failureOf()).toMatchObject({ code: 'SERVER_ERROR', rawCode: 'invalid_api_key' });
  expect(notices).toEqual([]);
  // Once it is renewed, a refusal is one.
  expect(await failureOf()).toMatchObject({ code: 'LOGIN_REQUIRED' });
  expect(notices).toHaveLength(1);
  // The end of the session is told by itself.
  cloud.accounts.endSessions('ann@example.com');
  expect(await failureOf()).toMatchObject({ code: 'LOGIN_REQUIRED' });
  expect(notices).toHaveLength(1);
});

test("the codes of the user's own endpoint are about its own keys and limits", async () => {
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', `${cloud.url}/own`);
  // The code to refuse with travels as the model id: `custom/invalid_api_key` arrives as
  // `invalid_api_key`. One handler can so serve both cases.
  cloud.on('POST', '/own/chat/completions', async (request) => {
    const { model: code } = await request.json();
    return modelRefusal(code === 'invalid_api_key' ? 401 : 429, code)();
  });
  // From the gateway these codes would mean `LOGIN_REQUIRED` and `RATE_LIMIT_EXCEEDED`. For a
  // custom endpoint its table is skipped: 401 is a refused key, and 429, being below 500, is
  // `INVALID_REQUEST`.
  for (const [rawCode, code] of [
    ['invalid_api_key', 'MODEL_SERVER_REFUSED_KEY'],
    ['rate_limit_exceeded', 'INVALID_REQUEST'],
  ]) {
    expect(await failureOf({}, `custom/${rawCode}`)).toMatchObject({ code, rawCode });
  }
  // With no server at this port there is no status at all, and the source alone turns the failed
  // connection into `MODEL_SERVER_AWAY`.
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', 'http://127.0.0.1:9/v1');
  expect(await failureOf({}, 'custom/any')).toMatchObject({
    code: 'MODEL_SERVER_AWAY',
    message: expect.stringMatching(/^Cannot connect to API: /),
  });
  expect(notices).toEqual([]);
});
