/*
 * Checks sign-in, stored credential, model list and chat against a local Claude service that can
 * be told to fail. The tests share one program folder, one settings store and the state of the
 * imported modules, so their order counts: the sign-in and the switch that one test leaves are
 * where the next begins. Only the connection is made anew before each test. What is published is
 * read from the settings, what is stored from the file, and what was sent from the service.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { generateText } from 'ai';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { type ClaudeService, startClaude } from '#tests/services/claude.ts';
import { listMissingModels } from '../missing-models.ts';
import { orvoProvider } from '../provider.ts';
import { MODEL_CATALOG } from '../settings.ts';
import { type ClaudeChatEvent, type ClaudeChatParams, streamClaudeChat } from './chat-stream.ts';
import { claude, connectClaude } from './connection.ts';
import { claudeVersion, isNewerVersion } from './models.ts';
import {
  getClaudeStatus,
  initializeClaudeIntegration,
  refreshClaudeModels,
  setClaudeEnabled,
  signInToClaude,
} from './status.ts';

let service: ClaudeService;
let program: TestProgram;
/** Opens a page as the user's browser does. */
const browse = vi.fn(async (address: string) => void (await fetch(address)));

beforeAll(async () => {
  service = await startClaude();
  program = createTestProgram(service.settings);
  settingsStorage.registerNamespace(MODEL_CATALOG);
  settingsStorage.registerNamespace({ name: 'settings', defaults: { claude: { enabled: false } } } as never);
});

beforeEach(() => {
  // Some tests set this to 0 and may fail before they set it back.
  service.tokenLifetime = 3600;
  browse.mockClear();
  connect();
});

afterAll(async () => {
  program.remove();
  await service.stop();
});

/**
 * A new client and store over the same folder: a sign-in survives this, since it is in the file.
 * It also undoes the locked secrets that one test connects with.
 */
const connect = () =>
  connectClaude({ folder: program.userData, secrets: createSecrets(program.userData), openExternal: browse });

const file = () => path.join(program.userData, 'claude-auth.json');
/**
 * Reads the published list, not what listClaudeModels would give now.
 */
const models = () => settingsStorage.get('modelCatalog', 'claudeModels').map(({ id, name }) => [id, name]);

/**
 * In this order, since switching on is refused without a sign-in.
 */
async function useClaude(): Promise<void> {
  await signInToClaude();
  await setClaudeEnabled(true);
}

test('the user signs in with the browser, and switches Claude on', async () => {
  await expect(getClaudeStatus()).resolves.toMatchObject({ subscriptionAuthenticated: false });
  // The refusal comes before the setting is written, so Claude is still off in the status expected
  // next.
  await expect(setClaudeEnabled(true)).rejects.toThrow('Claude requires a subscription sign-in.');
  const signedIn = {
    installed: true,
    version: null,
    subscriptionType: 'Claude Pro/Max',
    subscriptionAuthenticated: true,
    sessionExpired: false,
    enabled: false,
  };
  // The second call finds the first one's promise and waits for it, so the browser opens once.
  await expect(Promise.all([signInToClaude(), signInToClaude()])).resolves.toEqual([signedIn, signedIn]);
  expect(browse).toHaveBeenCalledTimes(1);
  // Signed in is not enough: while Claude is off, an empty list is published.
  expect(models()).toEqual([]);
  const { access, refresh } = (await claude().credentials.read()) ?? {};
  for (const token of [access, refresh]) expect(readFileSync(file(), 'utf8')).not.toContain(token);

  await expect(setClaudeEnabled(true)).resolves.toEqual({ ...signedIn, enabled: true });
  expect(models()).toEqual([
    ['claude/opus', 'Claude Opus 5'],
    ['claude/sonnet', 'Claude Sonnet 5.5'],
  ]);
  // An empty list from the service must not replace the last one. As a set of allowed ids it would
  // filter out every model.
  service.disturb('/v1/models', () => Response.json({ data: [] }));
  await refreshClaudeModels();
  expect(models()).toHaveLength(2);
  // Switching off empties the list but keeps the credential, so the user needn't sign in again.
  await expect(setClaudeEnabled(false)).resolves.toEqual(signedIn);
  expect(models()).toEqual([]);
});

test('a sign-in that comes to nothing says why', async () => {
  browse.mockRejectedValueOnce(new Error('No browser'));
  await expect(signInToClaude()).rejects.toThrow('Orvo could not open the Claude sign-in page.');

  // Another page of the browser knows the address, but not what Orvo has sent along.
  browse.mockImplementationOnce(async (address) => {
    const back = new URL(new URL(address).searchParams.get('redirect_uri') ?? '');
    // The wrong state gets a 400 and the sign-in goes on waiting; only the next request, with the
    // state from the address, ends it.
    expect((await fetch(`${back.href}?code=forged&state=forged`)).status).toBe(400);
    await fetch(`${back.href}?error=access_denied&state=${new URL(address).searchParams.get('state')}`);
  });
  await expect(signInToClaude()).rejects.toThrow('Claude sign-in was refused: access_denied');

  browse.mockResolvedValueOnce(undefined);
  // Before the sign-in starts, or its timeout would run on the real clock. Only these two are
  // replaced.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const signIn = signInToClaude();
    // Keeps a rejection from counting as unhandled should it come before the expectation below is
    // attached.
    signIn.catch(() => {});
    // The third call after the two failed sign-ins above. Until the page has been opened its
    // address isn't known, and a second request would have nothing to open again.
    await vi.waitFor(() => expect(browse).toHaveBeenCalledTimes(3));
    // The page was closed: whoever asks again gets it again.
    browse.mockResolvedValueOnce(undefined);
    signInToClaude().catch(() => {});
    expect(browse.mock.calls[3]).toEqual(browse.mock.calls[2]);
    // Fires the timer of runSignIn, which aborts with an AbortError rather than a plain failure.
    vi.advanceTimersByTime(5 * 60 * 1000);
    await expect(signIn).rejects.toMatchObject({ name: 'AbortError' });
  } finally {
    vi.useRealTimers();
  }

  settingsStorage.set('services', 'claudeClientId', '');
  await expect(signInToClaude()).rejects.toThrow('not registered');
  settingsStorage.set('services', 'claudeClientId', 'orvo-test');
  // Still four: the refusal came before a page was opened.
  expect(browse).toHaveBeenCalledTimes(4);
});

test('a sign-in is renewed once for all who need it, and ends when Claude refuses to', async () => {
  // Tokens that have expired on arrival force a renewal at the next use. The longer lifetime is
  // set again before the renewal under test, so that its token lasts.
  service.tokenLifetime = 0;
  await useClaude();
  service.tokenLifetime = 3600;
  // Counted only now, because signing in and switching on ask for tokens themselves.
  const renewals = service.received('POST', '/token').length;
  const tokens = await Promise.all([1, 2, 3].map(() => claude().client.getAccessToken()));
  expect(new Set(tokens).size).toBe(1);
  expect(service.received('POST', '/token')).toHaveLength(renewals + 1);

  const credential = await claude().credentials.read();
  // Makes the stored token look expired, so that the next status has to renew it.
  await claude().credentials.modify(async () => credential && { ...credential, expires: 0 });
  service.disturb('/token', () => new Response('Overloaded', { status: 529 }));
  // 529 isn't among 400, 401 and 403, so the error is passed on and the credential stays.
  await expect(getClaudeStatus()).rejects.toThrow('529');
  service.endSessions();
  // The program finds out by itself; the user still hears of it, once.
  await refreshClaudeModels();
  expect(models()).toEqual([]);
  // The status is described before the flag is cleared: the first to ask sees the expiry, the next
  // doesn't.
  await expect(getClaudeStatus()).resolves.toMatchObject({
    subscriptionAuthenticated: false,
    sessionExpired: true,
  });
  await expect(getClaudeStatus()).resolves.toMatchObject({ sessionExpired: false });
});

test('its models are there again with the network that a start was without', async () => {
  service.tokenLifetime = 0;
  await useClaude();
  service.tokenLifetime = 3600;
  service.disturb('/token', 'drop');
  // The dropped renewal is caught inside, so a start without network still resolves, with an empty
  // list.
  await initializeClaudeIntegration();
  expect(models()).toEqual([]);
  await listMissingModels();
  expect(models()).toHaveLength(2);
});

test('only what is a sign-in is kept, and only sealed', async () => {
  const credential = {
    type: 'oauth' as const,
    access: 'secret-a',
    refresh: 'secret-r',
    expires: Date.now() + 1e9,
  };
  // Goes past the store and its checks, so that the file can hold an unsealed or broken sign-in.
  const write = (stored: unknown) => writeFileSync(file(), JSON.stringify({ credential: stored }));
  write(credential);
  await expect(claude().credentials.read()).resolves.toEqual(credential);
  expect(readFileSync(file(), 'utf8')).not.toContain('secret');
  // The first read sealed the file; this one has to open it again.
  await expect(claude().credentials.read()).resolves.toEqual(credential);

  const key = { type: 'api_key', key: 'k' } as never;
  // The check comes before sealing and writing, so the former credential is still there.
  await expect(claude().credentials.modify(async () => key)).rejects.toThrow(
    'Orvo only accepts Claude subscription credentials.',
  );
  await expect(claude().credentials.read()).resolves.toEqual(credential);

  // While the key that seals can't be read, nothing is lost.
  const stored = readFileSync(file(), 'utf8');
  // The read must throw here. If it took the null from open for a lost credential, it would
  // overwrite the file.
  const locked = { ...createSecrets(program.userData), isAvailable: () => false, open: () => null };
  connectClaude({ folder: program.userData, secrets: locked, openExternal: browse });
  await expect(getClaudeStatus()).rejects.toThrow('Secure credential storage is unavailable.');
  expect(readFileSync(file(), 'utf8')).toBe(stored);

  // With the key back, what can't be used is cleared: version 2 already fails the schema, while
  // version 1 passes it and then can't be opened.
  connect();
  for (const unreadable of [
    { version: 2, encrypted: 'x' },
    { version: 1, encrypted: 'x' },
  ]) {
    write(unreadable);
    await expect(claude().credentials.read()).resolves.toBeNull();
    expect(JSON.parse(readFileSync(file(), 'utf8'))).toEqual({ credential: null });
  }
});

// The first two pieces and an eight-digit date don't count, and a missing number is 0. So [4, 1]
// beats [4], [10] beats [9, 9], and [4] equals [4, 0]. "next" becomes NaN, which is never greater.
test.each([
  ['claude-opus-4-1-20250805', 'claude-opus-4-20250514', true],
  ['claude-opus-4-20250514', 'claude-opus-4-1-20250805', false],
  ['claude-opus-10', 'claude-opus-9-9', true],
  ['claude-opus-4', 'claude-opus-4-0', false],
  ['claude-opus-next', 'claude-opus-4', false],
])('%s is newer than %s: %s', (one, other, isNewer) => {
  expect(isNewerVersion(claudeVersion(one), claudeVersion(other))).toBe(isNewer);
});

async function chat(more: Partial<ClaudeChatParams> = {}) {
  const params = {
    abortController: new AbortController(),
    model: 'opus',
    prompt: 'Hi',
    systemPrompt: 'Be brief.',
  };
  const events: ClaudeChatEvent[] = [];
  for await (const event of streamClaudeChat({ ...params, ...more })) events.push(event);
  return events;
}

test('a chat goes on from what was said, with its pictures', async () => {
  // Claude is still switched on from earlier tests, but the last one cleared the credential;
  // otherwise this would be CLAUDE_DISABLED.
  await expect(chat()).rejects.toThrow('CLAUDE_MODEL_UNAVAILABLE');
  await useClaude();
  const image = { data: 'iVBORw0KGgo=', mimeType: 'image/png' };
  // "Welcome" must not be sent, since the history is cut to begin with the user.
  const events = await chat({
    model: 'default',
    history: [
      { role: 'assistant', text: 'Welcome' },
      { role: 'user', text: '', images: [image] },
      { role: 'assistant', text: 'A cat' },
    ],
  });
  expect(events).toEqual([
    { type: 'text-delta', delta: 'You said: ' },
    { type: 'text-delta', delta: 'Hi' },
    { type: 'complete', text: 'You said: Hi' },
  ]);
  const picture = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: image.data } };
  // The empty text beside the picture yields no text block of its own.
  expect(service.turns.at(-1)).toMatchObject({
    model: 'claude-opus-5',
    system: [{ type: 'text', text: 'Be brief.' }],
    messages: [
      { role: 'user', content: [picture] },
      { role: 'assistant', content: [{ type: 'text', text: 'A cat' }] },
      { role: 'user', content: [{ type: 'text', text: 'Hi' }] },
    ],
  });
  await expect(chat({ model: 'haiku' })).rejects.toThrow('CLAUDE_MODEL_UNAVAILABLE');
});

test('a chat that fails or is stopped says which', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const refusal = { type: 'error', error: { type: 'rate_limit_error', message: 'Too much' } };
  service.disturb('/v1/messages', () => Response.json(refusal, { status: 400 }));
  await expect(chat({ prompt: 'my secret' })).rejects.toThrow('CLAUDE_REQUEST_FAILED');
  service.disturb('/v1/messages', 'cut');
  await expect(chat()).rejects.toThrow('CLAUDE_REQUEST_FAILED');
  // A stream that starts a text and then just ends must fail, not pass "Half" off as the whole
  // reply.
  const begun = { type: 'content_block_start', index: 0, content_block: { type: 'text', text: 'Half' } };
  const headers = { 'content-type': 'text/event-stream' };
  service.disturb('/v1/messages', () => new Response(`data: ${JSON.stringify(begun)}\n\n`, { headers }));
  await expect(chat()).rejects.toThrow('CLAUDE_REQUEST_FAILED');
  expect(JSON.stringify(log.mock.calls)).toContain('Too much');
  // The reason is logged, but never what the user asked.
  expect(JSON.stringify(log.mock.calls)).not.toContain('my secret');
  log.mockRestore();

  const abortController = new AbortController();
  // It never ends by itself, so the chat can finish only through the abort.
  service.answer = async function* () {
    yield 'One';
    abortController.abort();
    yield ' two';
    await new Promise(() => {});
  };
  await expect(chat({ abortController })).rejects.toMatchObject({ name: 'AbortError' });
  // The same controller is already aborted, so this one stops before anything is sent.
  await expect(chat({ abortController })).rejects.toMatchObject({ name: 'AbortError' });
  service.answer = () => ['Fine'];

  // Takes the way of the ai library, which must reach the same chat with the same checks.
  const ask = () =>
    generateText({ model: orvoProvider.languageModel('claude/sonnet'), system: 'S', prompt: 'P' });
  expect((await ask()).text).toBe('Fine');
  expect(service.turns.at(-1)).toMatchObject({ model: 'claude-sonnet-5-5', system: [{ text: 'S' }] });
  await setClaudeEnabled(false);
  await expect(ask()).rejects.toThrow('CLAUDE_DISABLED');
});
