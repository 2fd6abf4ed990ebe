/*
 * Checks which requests end up showing the same routing token. A fake gateway notes the token that
 * came with each request in `shown`, and answers with that token or a newly numbered one, so the
 * tests read the outcome by the position of their asks. The routes that the tested module keeps
 * outlive a test, which is why the tests use different conversations.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ModelFetch } from './gateway.ts';
import { createRoutingTurnFetch, ROUTING_TOKEN_HEADER } from './turn-routing.ts';

/** The tokens that came with each request, and the gateway's answer: the same, or a new one. */
let shown: (string | null)[];
let isRefusing: boolean;
/**
 * Not reset between tests, so that a token left over from one is never given out again in another.
 */
let routes = 0;

const gateway: ModelFetch = async (_address, request = {}) => {
  const token = new Headers(request.headers).get(ROUTING_TOKEN_HEADER);
  shown.push(token);
  if (isRefusing) return new Response(null, { status: 500 });
  routes += 1;
  return new Response('{}', { headers: { [ROUTING_TOKEN_HEADER]: token ?? `route ${routes}` } });
};

beforeEach(() => {
  shown = [];
  isRefusing = false;
  vi.useRealTimers();
});

/**
 * A new object has no last request of its own: a token that it shows at once comes from the routes
 * that all objects share.
 */
const connect = (scope = 'ann') => createRoutingTurnFetch(gateway, () => scope);
const ask = (send: ModelFetch, body: object) =>
  send('https://gateway/chat/completions', { body: JSON.stringify({ model: 'orvo/vesk', ...body }) });
const user = (content: string) => ({ role: 'user', content });
const step = { role: 'assistant', content: 'Let me look.' };

test('all requests of a turn go the way of the first', async () => {
  const turn = [user('One'), step, user('Two')];
  await ask(connect(), { messages: turn });
  await ask(connect(), { messages: [...turn, step] });
  // A new word of the user makes a longer opening, and so another turn. The step before it changed
  // nothing, since the opening ends at "Two".
  await ask(connect(), { messages: [...turn, step, user('Three')] });
  await ask(connect('bob'), { messages: turn });
  await ask(connect(), { messages: turn, metadata: { purpose: 'chat' } });
  await ask(connect(), { messages: turn, metadata: { maxMode: true } });
  const [, second, ...others] = shown;
  expect(second).toMatch(/^route/);
  expect(others).toEqual([null, null, null, null]);

  vi.useFakeTimers({ now: Date.now() + 86_400_001 });
  await ask(connect(), { messages: turn });
  expect(shown.at(-1)).toBeNull();
});

test('results of tools that come alone belong to the turn before, if it is one of their kind', async () => {
  const send = connect();
  await ask(send, { input: 'Count the rows' });
  // Without a user's message the opening is empty, so the shared routes don't help. The token
  // comes from the last request of the same object, whose context has to match in purpose, too.
  const results = { previous_response_id: 'r1', input: [{ type: 'function_call_output', output: '7' }] };
  await ask(send, results);
  await ask(send, { ...results, metadata: { purpose: 'chat' } });
  const [, same, other] = shown;
  expect([same, other]).toEqual([expect.stringMatching(/^route/), null]);
});

test('conversations without a word of the user share nothing', async () => {
  const send = connect();
  await ask(send, { messages: [{ role: 'system', content: 'Greet.' }] });
  await ask(connect(), { messages: [{ role: 'system', content: 'Say goodbye.' }] });
  expect(shown).toEqual([null, null]);
});

test('another model keeps its way only while one object asks it, and a failure changes nothing', async () => {
  const send = connect();
  await ask(send, { model: 'orvo/auto', messages: [user('Hi')] });
  // The refused request shows the token of the first, and its answer must not replace what the
  // object remembers: the third still shows the same.
  isRefusing = true;
  await ask(send, { model: 'orvo/auto', messages: [user('Hi')] });
  isRefusing = false;
  await ask(send, { model: 'orvo/auto', messages: [user('Something else')] });
  await ask(connect(), { model: 'orvo/auto', messages: [user('Hi')] });
  const [, second, third, fourth] = shown;
  expect([second === third, fourth]).toEqual([true, null]);
  expect(second).toMatch(/^route/);
});

test('a thousand turns are remembered', async () => {
  const send = connect();
  for (let number = 0; number <= 1000; number++) await ask(send, { messages: [user(`Turn ${number}`)] });
  shown = [];
  // Turn 0 went when Turn 1000 came. Turn 1 is asked first, since asking Turn 0 stores it anew and
  // pushes out the oldest.
  await ask(connect(), { messages: [user('Turn 1')] });
  await ask(connect(), { messages: [user('Turn 0')] });
  expect(shown).toEqual([expect.stringMatching(/^route/), null]);
});
