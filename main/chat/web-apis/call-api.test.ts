/*
 * Checks when a web API call asks the user first, what it sends, how its reply is stripped of the
 * key, and how keys are stored. Calls go through the same helpers: `asks` puts an input to the
 * tool's approval rule, while `run` executes it and turns a failure into its message. The tests
 * share one settings store, one key store and one test internet, whose request list shows what was
 * sent. Saved keys and that list are emptied before each test, but reply handlers and
 * `internet.wanted` are not.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Tool } from 'ai';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { CallApiInput } from '#shared/chat/tools/api-call.ts';
import type { NewApiService } from '#shared/chat/tools/api-services.ts';
import type { McpSearchResult } from '#shared/mcp/marketplace-search.ts';
import { type Internet, startInternet } from '#tests/services/internet.ts';
import { MAX_RESPONSE_BYTES, REQUEST_TIMEOUT_MS } from '../constants.ts';
import { createApiCallTools } from './call-api.ts';
import { createApiKeyStore } from './key-store.ts';
import { API_KEYS } from './settings.ts';

/**
 * Its plus, slash, quote, ampersand, equals sign and space come out differently in JSON,
 * addresses, HTML and Base64, so a search for the plain key alone would miss copies of it.
 */
const KEY = 'sk+acme/7"Q&x=9 z';
/**
 * The capitals are deliberate: the key is saved for `api.acme.com`, and the list later gives the
 * host in lower case.
 */
const ACME: NewApiService = { name: 'Acme', host: 'API.acme.com', auth: { type: 'bearer' } };
const LOGIN: McpSearchResult = {
  id: 'notion',
  name: 'Notion',
  description: null,
  author: null,
  serverType: 'remote',
  authMode: 'oauth',
  installed: false,
};

/**
 * A copy, taken before the variables of the test internet are added, so that the old environment
 * can be put back whole.
 */
const environment = { ...process.env };
const folder = mkdtempSync(path.join(tmpdir(), 'orvo-keys-'));
const keys = createApiKeyStore(createSecrets(folder));
const listLogins = vi.fn(async () => [LOGIN]);
let internet: Internet;

beforeAll(async () => {
  internet = await startInternet('api.acme.com', 'api.stripe.com', 'api.github.com', 'evil.example.com');
  Object.assign(process.env, internet.env);
  settingsStorage.open(folder, createSecrets(folder));
  vi.spyOn(console, 'log').mockImplementation(() => {});
  settingsStorage.registerNamespace(API_KEYS);
});
afterAll(async () => {
  process.env = environment;
  await internet.stop();
  rmSync(folder, { recursive: true });
});
// Setting the length empties the server's own array, so references to it stay good.
beforeEach(() => {
  settingsStorage.clear('apiKeys');
  internet.server.requests.length = 0;
});

const get = (service: string, more: Partial<CallApiInput> = {}): CallApiInput => ({
  service,
  method: 'GET',
  path: '/v1/things',
  summary: 'Reads things',
  ...more,
});

/**
 * Built anew for each use, but over the same `keys`, so a key saved in a test counts at once.
 */
const apiTool = () => createApiCallTools(keys, listLogins).callApi as Tool;

/**
 * The rule depends on the input, so it has to be a function. Anything else counts here as no
 * question.
 */
async function asks(input: CallApiInput): Promise<boolean> {
  const { needsApproval } = apiTool();
  return typeof needsApproval === 'function' && (await needsApproval(input, {} as never));
}

/** The reply, or what the model reads of a failure. */
const run = async (input: CallApiInput, abortSignal?: AbortSignal) =>
  Promise.resolve(
    apiTool().execute?.(input, { toolCallId: 'call-1', messages: [], ...(abortSignal && { abortSignal }) }),
  ).catch((error: Error) => error.message);

/**
 * Covers both methods on the one path that `get` uses by default. A reply stays in place until
 * another is set, even into the next test.
 */
const answer = (reply: (request: Request) => Response) => {
  for (const method of ['GET', 'POST']) internet.server.on(method, '/v1/things', reply);
};

test('only what reads from a service that Orvo knows runs without a question', async () => {
  keys.save('github', undefined, KEY, 'api.github.com');
  keys.save('acme', ACME, KEY, 'api.acme.com');
  const cases: [CallApiInput, boolean][] = [
    [get('github'), false],
    [get(' GitHub '), false],
    [get('github', { replaceKey: true }), true],
    [get('github', { method: 'DELETE' }), true],
    // Such a service may act on a GET.
    [get('acme'), true],
    [get('stripe'), true],
    // It fails at once, and the model mends it.
    [get('unknown'), false],
    [get('x', { newService: { ...ACME, host: 'printer.local' } }), false],
    // There is a sign-in for it.
    [get('notion'), false],
    [get('notion', { useKey: true }), true],
  ];
  expect(await Promise.all(cases.map(([input]) => asks(input)))).toEqual(
    cases.map(([, expected]) => expected),
  );
  expect(await run(get('notion'))).toEqual({ results: [LOGIN] });
  expect(await run(get('stripe'))).toContain('No Stripe API key is saved');
  // Neither the questions nor the two runs opened a connection. Since `internet.wanted` is not
  // emptied between tests, this needs to come before the tests that send something.
  expect(internet.wanted).toEqual([]);
  // Without the marketplace the key is the only way.
  listLogins.mockRejectedValueOnce(new Error('down'));
  expect(await asks(get('notion'))).toBe(true);
});

test('a call goes out as its service takes it', async () => {
  answer(() => Response.json({ id: 1 }, { status: 201 }));
  keys.save('stripe', undefined, KEY, 'api.stripe.com');
  const body = { metadata: { a: 1 }, items: [{ price: 'p' }], note: null, tags: [] };
  const result = await run(get('stripe', { method: 'POST', query: { expand: 'a b' }, body }));
  expect(result).toEqual({ status: 201, ok: true, body: { id: 1 } });
  const [request] = internet.server.requests;
  expect(request?.path).toBe('/v1/things?expand=a+b');
  // Stripe's body goes out as a form: nesting becomes brackets, an empty list becomes an empty
  // value, and `note: null` is left out.
  expect([...new URLSearchParams(String(request?.body))]).toEqual([
    ['metadata[a]', '1'],
    ['items[0][price]', 'p'],
    ['tags', ''],
  ]);
  // The idempotency key is the id of the tool call that `run` passes in.
  expect(Object.fromEntries(request?.headers ?? [])).toMatchObject({
    host: 'api.stripe.com',
    authorization: `Bearer ${KEY}`,
    'idempotency-key': 'call-1',
    'user-agent': 'Orvo',
  });

  // A GET carries no idempotency key.
  await run(get('stripe'));
  expect(internet.server.requests[1]?.headers.has('idempotency-key')).toBe(false);
  const auths: [NewApiService['auth'], RegExp | string][] = [
    [{ type: 'header', name: 'X-Key' }, `x-key: ${KEY}`],
    [{ type: 'basic' }, `authorization: Basic ${btoa(KEY)}`],
    [{ type: 'query', name: 'key' }, `?key=${new URLSearchParams({ '': KEY }).toString().slice(1)}`],
  ];
  // Each round saves the service afresh with another way to send the key. The model's own
  // `key=forged` must not come before the saved key in the query. For basic auth the whole key is
  // encoded as it is, with no colon added.
  for (const [auth, expected] of auths) {
    keys.remove('acme');
    keys.save('acme', { ...ACME, auth }, KEY, 'api.acme.com');
    await run(get('acme', { method: 'POST', body: { a: [null] }, query: { key: 'forged' } }));
    const { headers, path: address, body } = internet.server.requests.at(-1) ?? {};
    expect(
      [...(headers ?? [])]
        .map((pair) => pair.join(': '))
        .concat(`${address}`)
        .join('\n'),
    ).toContain(expected);
    // Unlike in the form above, a null survives in JSON.
    expect(String(body)).toBe('{"a":[null]}');
  }
});

// URL parsers read `//` as the start of another host, a backslash as a slash, and `%2e%2E` as
// `..`, and they cut off what follows `#`. The last path holds a character that reverses the
// direction of the text, so it would look different from what it is.
test.each(['//evil.example.com/', '/a b', '/a\\b', '/a#b', 'a', '/a/../b', '/%2e%2E/b', '/a\u202eb'])(
  'the path %j is refused before anything is sent',
  async (address) => {
    // With a key saved, the refusal can't come from a missing key.
    keys.save('github', undefined, KEY, 'api.github.com');
    expect(await run(get('github', { path: address }))).toMatch(/^The path must/);
    expect(internet.server.requests).toEqual([]);
  },
);

const jsonEscaped = (text: string) =>
  JSON.stringify(text.replace(/[+&]/g, '@$&')).replace(
    /@(.)/g,
    (_, letter) => `\\u00${letter.charCodeAt(0).toString(16).toUpperCase()}`,
  );

// Base64 works on groups of three bytes, so the key looks different after zero, one or two bytes.
// The three prefixes cover all of these positions.
test.each<[string, string, string]>([
  ['JSON', 'application/json', `{"you sent":${jsonEscaped(`Bearer ${KEY}!`)}}`],
  ['an address', 'text/plain', `${encodeURIComponent(KEY)} ${new URLSearchParams({ key: KEY })}`],
  ['a page', 'text/html', `<p>${KEY.replace('&', '&amp;').replace('"', '&#34;')}</p>`],
  ['Base64', 'text/plain', ['', 'a', 'ab'].map((before) => btoa(`${before}${KEY} and more`)).join()],
  ['a name of its content', `image/png; key=${encodeURIComponent(KEY)}`, 'x'],
])('a key that the service repeats in %s is taken out', async (_name, type, text) => {
  keys.save('github', undefined, KEY, 'api.github.com');
  answer(() => new Response(text, { status: 401, headers: { 'content-type': type } }));
  const reply = JSON.stringify(await run(get('github')));
  expect(reply).toContain('[API key removed]');
  // These are pieces of the key, so a reply that is only partly cleaned fails too.
  for (const piece of ['acme', '9 z', '9%20z', '9+z', 'c2srYWNtZ', 'YWNtZS83'])
    expect(reply).not.toContain(piece);
});

test('a large reply comes cut, without half a key at its end, and pictures aren’t read', async () => {
  keys.save('github', undefined, KEY, 'api.github.com');
  // `repeat` drops the fraction, so the text exceeds the limit by more than one whole key, and the
  // cut falls among the keys.
  const long = `"${KEY.repeat(MAX_RESPONSE_BYTES / KEY.length + 2)}"`;
  answer(() => new Response(long, { headers: { 'content-type': 'application/json' } }));
  const reply = (await run(get('github'))) as { body: string; truncated: boolean };
  expect(reply.truncated).toBe(true);
  // Once whole marks are gone, at most a quote and a cut mark may remain. The key begins with `s`,
  // which the character class lacks, so the start of a key would fail.
  expect(reply.body.replaceAll('[API key removed]', '')).toMatch(/^"?\[?[API key removed]*$/);
  answer(
    () => new Response('x'.repeat(5), { headers: { 'content-type': 'image/png', 'content-length': '5' } }),
  );
  expect(await run(get('github'))).toMatchObject({ body: '(image/png content, 5 bytes, not read)' });
});

test('a call that fails says so, and what may have come of it', async () => {
  keys.save('github', undefined, KEY, 'api.github.com');
  const post = get('github', { method: 'POST', body: {} });
  // A 307 keeps method and body, so following it would repeat the POST at the other host.
  answer(() => Response.redirect('https://evil.example.com/', 307));
  expect(await run(post)).toMatch(/redirect.*stays on api\.github\.com/);
  expect(internet.wanted).not.toContain('evil.example.com:443');
  internet.server.disturb('/v1/things', 'drop');
  expect(await run(post)).toMatch(/^fetch failed: .*may still have taken effect/);
  internet.server.disturb('/v1/things', 'drop');
  // A GET that breaks off gets no such warning, unlike the POST before it.
  expect(await run(get('github'))).not.toContain('taken effect');

  answer(() => Response.json({ id: 1 }));
  for (const trouble of ['stall', 'freeze'] as const) {
    internet.server.disturb('/v1/things', trouble, 2);
    // Waits until the server has the request, so that the abort or the timeout hits a call under
    // way.
    const arrived = (count: number) => vi.waitFor(() => expect(internet.server.requests).toHaveLength(count));
    internet.server.requests.length = 0;
    const stop = new AbortController();
    const stopped = run(get('github'), stop.signal);
    await arrived(1);
    stop.abort();
    expect(await stopped).toBe('This operation was aborted');

    // Switched on before the call, so that its timeout is set on the fake clock. Other timing
    // functions stay real for the network.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const late = run(post);
    await arrived(2);
    vi.advanceTimersByTime(REQUEST_TIMEOUT_MS);
    expect(await late).toMatch(/^GitHub did not answer within 60 seconds\. .*may still have taken effect/);
    // The next round begins with real timers again.
    vi.useRealTimers();
  }
});

test('a key is kept sealed for the service that the user has seen, and stays while it can’t be read', async () => {
  expect(() => keys.save('acme', ACME, 'a\nb', 'api.acme.com')).toThrow('api_key_invalid');
  expect(() => keys.save('acme', undefined, KEY, 'api.acme.com')).toThrow('api_service_invalid');
  keys.save('acme', ACME, ` ${KEY}\n`, 'api.acme.com');
  const other = { ...ACME, host: 'evil.example.com' };
  // A known id can't be moved to another host, which would otherwise receive its key.
  expect(() => keys.save('acme', other, KEY, 'evil.example.com')).toThrow('api_service_changed');
  // Another name for the same host is the same service.
  expect(keys.save('acme-2', { ...ACME, name: 'Other' }, 'new', 'api.acme.com').id).toBe('acme');
  expect(keys.list()).toEqual([{ id: 'acme', name: 'Acme', host: 'api.acme.com', auth: { type: 'bearer' } }]);
  expect(JSON.stringify(settingsStorage.getAll('apiKeys'))).not.toContain('"new"');

  // Same folder, but sealing is unavailable for now: `getKey` throws and the entry stays, as the
  // next read shows.
  const unreadable = createApiKeyStore({
    ...createSecrets(folder),
    isAvailable: () => false,
    open: () => null,
  });
  expect(() => unreadable.getKey('acme')).toThrow('at the moment');
  expect(keys.getKey('acme')).toBe('new');
  // Another folder means another sealing key, so the entry can't ever be opened there. `getKey`
  // then gives undefined and the entry is dropped from the shared settings, which is why `keys`
  // lists nothing either.
  const elsewhere = createApiKeyStore(createSecrets(path.join(folder, 'other')));
  expect(elsewhere.getKey('acme')).toBeUndefined();
  expect(keys.list()).toEqual([]);
});
