/*
 * Sends requests through the provider to two test servers, one in the role of the cloud and one in
 * that of the user's own, and checks both what the caller gets back and what arrived there. The
 * account and the recorded cloud calls are reset before each test, but the settings and the calls
 * of the user's own server are not. The tests therefore depend on their order: the endpoint
 * address that one of them stores is still used by the next.
 */
import { generateText, jsonSchema, stepCountIs, streamText, tool } from 'ai';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { setAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { addModelEndpoint, type ModelEndpoint } from '#tests/services/model-endpoint.ts';
import { type ServiceServer, startServiceServer } from '#tests/services/server.ts';
import { setGatewayClientVersion } from './cloud/gateway.ts';
import { createCustomOpenAiModel, fetchCustomOpenAiCompatibleProvider } from './custom-endpoint.ts';
import { orvoProvider } from './provider.ts';
import { getOrvoRequestOptions } from './request-options.ts';
import { connectToModels } from './test-models.ts';

let cloud: Cloud;
let program: TestProgram;
/** The user's own server of language models. */
let home: ServiceServer;
let ownModels: ModelEndpoint;

beforeAll(async () => {
  setGatewayClientVersion('1.2.3');
  cloud = await startCloud();
  home = await startServiceServer();
  // Names each caller by its authorization header, so a recorded `user` reads 'nobody' without a
  // key and 'Bearer sk-own' with one.
  ownModels = addModelEndpoint(home, '/v1', ({ headers }) => headers.get('authorization') ?? 'nobody');
  program = createTestProgram(cloud.settings);
  await connectToModels(cloud);
});

beforeEach(() => {
  setAccountAuthServices(null);
  // Emptied in place, so that a test finds only its own calls and can pick them by position.
  cloud.models.calls.length = 0;
  cloud.models.answer = (_call, number) => `Answer ${number}.`;
});

afterAll(async () => {
  setAccountAuthServices(null);
  program.remove();
  await cloud.stop();
  await home.stop();
});

/**
 * The options are spread last, so they can add headers or replace the prompt. Being async, it also
 * turns an error thrown while the model is looked up into a rejection.
 */
const ask = async (modelId: string, options: object = {}) =>
  (await generateText({ model: orvoProvider.languageModel(modelId), prompt: 'Hi', ...options })).text;

// Takes two steps. The first call carries no tool result, so the model asks for `count`; the tool
// returns 7, and the second call, which carries it, is answered with 'There are 7 rows.'
test('a model of the cloud looks at pictures, uses tools and hears what the request is for', async () => {
  cloud.models.answer = ({ toolResults: [rows] }) =>
    rows
      ? `There are ${rows.output} rows.`
      : { text: 'Let me count.', toolCalls: [{ name: 'count', input: { what: 'rows' } }] };
  // No media type is given, yet the cloud is expected to receive image/png, so it has to be told
  // from the bytes.
  const picture = Buffer.from('89504e470d0a1a0a', 'hex');
  const { steps, text } = await generateText({
    model: orvoProvider.languageModel('orvo/vesk'),
    system: 'Be exact.',
    messages: [
      {
        role: 'user',
        content: [
          { type: 'text', text: 'How many rows?' },
          { type: 'image', image: picture },
        ],
      },
    ],
    tools: {
      count: tool({
        inputSchema: jsonSchema<{ what: string }>({
          type: 'object',
          properties: { what: { type: 'string' } },
        }),
        // Gives 7 only if the input of the tool call arrives intact; otherwise the final text
        // would speak of 0 rows.
        execute: async ({ what }) => (what === 'rows' ? 7 : 0),
      }),
    },
    stopWhen: stepCountIs(3),
    ...getOrvoRequestOptions({ noteId: 'n1', purpose: 'chat', maxMode: false, quotaHandling: 'silent' }),
  });
  expect([steps[0]?.text, text]).toEqual(['Let me count.', 'There are 7 rows.']);
  const [call] = cloud.models.calls;
  expect(call).toMatchObject({
    system: 'Be exact.',
    prompt: 'How many rows?',
    images: [`data:image/png;base64,${picture.toString('base64')}`],
    tools: ['count'],
    body: { metadata: { purpose: 'chat', noteId: 'n1', maxMode: false } },
  });
  // How to handle a quota failure concerns this program alone and must not leave it.
  expect(JSON.stringify(call?.body)).not.toContain('quotaHandling');
});

test('the gateway knows the account, or signed out the device, whatever else a caller says', async () => {
  const headers = { Authorization: 'Bearer forged', 'X-Machine-ID': 'forged' };
  await ask('gpt-5-nano', { headers });
  signInForTest(cloud, program.userData);
  // The request must still arrive as that of the account, although its tokens have expired.
  cloud.accounts.expireTokens('ann@example.com');
  await ask('orvo/auto', { headers });
  // In the order of asking: the first request was made signed out, the second signed in.
  const [device, ann] = cloud.models.calls;
  expect(device?.model).toBe('openai/gpt-5-nano');
  expect(device?.user).not.toBe('forged');
  expect(ann?.user).toBe('ann@example.com');
  expect(ann?.request.headers.has('x-machine-id')).toBe(false);
  expect(ann?.request.headers.get('x-orvo-client-version')).toBe('1.2.3');
});

test('a request ends when its caller gives up, before the first word and after it', async () => {
  const abort = new AbortController();
  // Yields one word and then never finishes, so only an abort can end these requests.
  cloud.models.answer = async function* () {
    yield 'One';
    await new Promise(() => {});
  };
  const options = { model: orvoProvider.languageModel('orvo/auto'), prompt: 'Hi', abortSignal: abort.signal };
  // The expectation is attached before the abort, so the rejection is already handled when it
  // comes. This request shares its signal with the stream below, whose first piece of text ends
  // both.
  const waiting = expect(generateText(options)).rejects.toMatchObject({ name: 'AbortError' });
  const parts: string[] = [];
  for await (const { type } of streamText(options).fullStream) {
    parts.push(type);
    if (type === 'text-delta') abort.abort();
  }
  expect(parts.at(-1)).toBe('abort');
  await waiting;

  // Here the caller passes no signal of its own; the request has to end because the account is
  // being left.
  const leaving = new AbortController();
  const account = { accountId: null, auth: null, dataStore: {} as DataStore, storageRoot: '' };
  const inAccount = runWithAccountOperation({ ...account, leaving: leaving.signal }, () => ask('orvo/auto'));
  setTimeout(() => leaving.abort(), 50);
  await expect(inAccount).rejects.toMatchObject({ name: 'AbortError' });
});

test("the user's own server gets the user's key, and nothing of Orvo", async () => {
  expect(() => orvoProvider.languageModel('custom/llama')).toThrow(
    'OpenAI-compatible API URL is not configured',
  );
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', 'ftp://home');
  expect(() => orvoProvider.languageModel('custom/llama')).toThrow(
    'OpenAI-compatible API URL must use http:// or https://',
  );
  // The spaces around the address and the slash at its end must do no harm.
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', ` ${home.url}/v1/ `);
  const options = getOrvoRequestOptions({ noteId: 'n1', purpose: 'chat', quotaHandling: 'silent' });
  // Only the first part of the id is the prefix, so the server is asked for 'llama/3'. No key is
  // stored yet.
  expect(await ask('custom/llama/3', options)).toBe('Answer 1.');
  settingsStorage.set('settings', 'openAiCompatibleApiKey', 'sk-own');
  expect(await ask('custom/llama', options)).toBe('Answer 2.');

  // OpenAI itself is asked by its newer protocol, and told to forget what it hears.
  const openAi = { baseURL: `${home.url}/v1`, fetch: fetchCustomOpenAiCompatibleProvider, modelId: 'gpt' };
  // Built directly, with the test server in the place of OpenAI. No key is passed, yet the stored
  // one is expected to arrive, along with the 'responses' protocol.
  const model = await createCustomOpenAiModel(openAi);
  const { text } = await generateText({ model, prompt: 'Hi', ...options });
  expect(text).toBe('Answer 3.');

  expect(ownModels.calls.map(({ user, model, protocol }) => [user, model, protocol])).toEqual([
    ['nobody', 'llama/3', 'chat'],
    ['Bearer sk-own', 'llama', 'chat'],
    ['Bearer sk-own', 'gpt', 'responses'],
  ]);
  expect(ownModels.calls[2]?.body.store).toBe(false);
  // The options did carry a note id and a purpose, so there was something to hold back in all
  // three calls.
  for (const { body, request } of ownModels.calls) {
    expect(body.metadata).toBeUndefined();
    expect([...request.headers.keys()].filter((name) => /orvo|machine/.test(name))).toEqual([]);
  }
});

// Checked for a whole answer and for a streamed one. The endpoint address is the one stored by the
// test before.
test('what a model of the user’s own server thinks aloud is no part of its answer', async () => {
  ownModels.answer = () => '<think>\nA greeting, then.\n</think>\n\nHello!';
  expect((await ask('custom/thinker')).trim()).toBe('Hello!');
  const { text } = streamText({ model: orvoProvider.languageModel('custom/thinker'), prompt: 'Hi' });
  expect((await text).trim()).toBe('Hello!');
});

test('without a catalogue nothing is sent to the cloud, until it has been loaded on demand', async () => {
  // Made while the catalogue is still there: a model obtained earlier must refuse too once the
  // catalogue is gone, and not only the lookup of a new one.
  const model = orvoProvider.languageModel('orvo/auto');
  settingsStorage.set('modelCatalog', 'cloudCatalog', null);
  const group = { v2Group: 'general', v2OnlyMaxMode: true, v2OnlyPurpose: true } as const;
  expect(getOrvoRequestOptions({ ...group, maxMode: true, purpose: 'chat' })).toEqual({});
  await expect(generateText({ model, prompt: 'Hi' })).rejects.toThrow('model_catalog_not_ready');
  expect(() => orvoProvider.languageModel('orvo/auto')).toThrow('model_catalog_not_ready');
  expect(cloud.models.calls).toEqual([]);
  // A try that is refused becomes text through `catch(String)`, doesn't match, and is repeated.
  // The number is still 1 because refused tries send nothing to the cloud.
  await expect.poll(() => ask('orvo/auto').catch(String)).toBe('Answer 1.');
});
