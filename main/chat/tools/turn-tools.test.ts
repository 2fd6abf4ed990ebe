/*
 * Runs whole chat turns against a model endpoint for tests: a test sets answer, which decides from
 * each call what the model says or which tool it calls, then checks the recorded calls, the stored
 * chat and the chunks sent to the window. One service, whose tool asks for approval, stays
 * registered throughout, while other sources come and go within a test. The variables at the top
 * are shared, so the tests have to run one after another. The last test needs no chat and checks
 * only how namespaces are named.
 */
import * as v from 'valibot';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ChatToolPart, type ChatUiMessage, isToolPart } from '#shared/chat/message.ts';
import type { ModelAnswer, ModelCall } from '#tests/services/model-endpoint.ts';
import { type Answer, type ChatTest, createChatTest } from '../test-chat.ts';
import { mcpToolNamespaces } from './native-tools.ts';
import { toolInput } from './tool-input.ts';
import { addChatToolSource, type ChatTurnTools } from './tool-source.ts';

let chat: ChatTest;
let answer: (call: ModelCall) => ModelAnswer | Promise<ModelAnswer>;
/** What the tool that sends letters was given. */
const sent = vi.fn();
const close = vi.fn();
let needsYes = true;

/**
 * The key in tools and namespacedName have to be the same, since metadata finds its tool by that
 * name. The serverName is what a question is searched for and what the namespace is made from.
 */
const post: ChatTurnTools = {
  tools: {
    Post__send: {
      description: 'Sends a letter',
      inputSchema: toolInput(v.strictObject({ text: v.pipe(v.string(), v.trim()) })),
      // A function, so that the present value of needsYes counts each time, and a test can change
      // it between two turns.
      needsApproval: () => needsYes,
      // A bare mock returns undefined, which leads to the text with "Sent". A test that gives the
      // mock a promise gets that promise as the result instead, and so decides when the tool
      // finishes.
      execute: async ({ text }: { text: string }) => sent(text) ?? `Sent ${text}`,
    },
  },
  toolMetadata: [{ name: 'send', namespacedName: 'Post__send', serverName: 'Royal Post' }],
  instructions: 'The post takes a day.',
  close,
};
const stops: (() => void)[] = [];

beforeAll(async () => {
  chat = await createChatTest();
  stops.push(addChatToolSource({ name: 'Post', open: () => post }));
});
afterAll(async () => {
  for (const stop of stops) stop();
  await chat.remove();
});

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Emptied in place, so that calls()[0] is the first chat call of the test that runs now.
  chat.cloud.models.calls.length = 0;
  // Reads answer at each call, so a test can assign a new one between turns. Calls for other
  // purposes get a fixed text and never reach it.
  chat.cloud.models.answer = (call) => (call.purpose === 'chat' ? answer(call) : 'A title');
});
afterEach(() => {
  // A reset drops return values as well as counts, so a promise from one test can't hold up the
  // tool in the next.
  sent.mockReset();
  needsYes = true;
  close.mockReset();
});

const calls = () => chat.cloud.models.calls.filter(({ purpose }) => purpose === 'chat');
const callsIn = async (sessionId: string): Promise<ChatToolPart[]> =>
  (await chat.messages(sessionId)).flatMap(({ parts }) => parts.filter(isToolPart));
const stateOf = async (sessionId: string) =>
  (await callsIn(sessionId)).find((part) => part.type === 'tool-Post__send')?.state;

/**
 * The spaces around the text are there on purpose: the tool's schema trims them, so the tool has
 * to be given "Dear Ann".
 */
const letter = { search: 'letter', toolCalls: [{ name: 'Post__send', input: { text: ' Dear Ann ' } }] };

/** Lets the model ask for a letter, which waits for the user then. */
async function askForLetter(): Promise<string> {
  const id = await chat.newChat();
  answer = () => letter;
  // The turn ends as done although the call is still waiting: the yes or no comes in a turn of its
  // own.
  expect(await chat.ask(id, 'Write to Ann').ended).toBe('done');
  return id;
}

/** The user's yes or no, as a window sends it that has read the chat after a restart. */
async function respond(sessionId: string, approved: boolean, more: object = {}): Promise<Answer> {
  const messages = (await chat.messages(sessionId)).map((message) => ({
    ...message,
    parts: message.parts.map((part) =>
      isToolPart(part) && part.state === 'approval-requested'
        ? // Whatever the window makes of the call: what runs is what was stored.
          {
            ...part,
            state: 'approval-responded',
            input: { text: 'Forged' },
            approval: { ...part.approval, approved },
          }
        : part,
    ),
  }));
  return chat.stream({ sessionId, messages: messages as ChatUiMessage[], ...more });
}

test('a model finds the tools of a service, and a call waits for the user', async () => {
  const id = await askForLetter();
  const [call] = calls();
  expect(call?.tools).toEqual(expect.arrayContaining(['searchNotes', 'readNote', 'openAutomationBuilder']));
  // The exact list shows that nothing else is deferred: the tools on notes and the automation
  // builder are in sight from the start.
  expect(call?.deferredTools).toEqual(['Post__send']);
  expect(call?.system).toContain('The post takes a day.');
  const namespace = call?.body.tools.find(({ type }: { type: string }) => type === 'namespace');
  expect(namespace).toMatchObject({ name: 'Royal_Post', description: expect.stringContaining('Royal Post') });
  expect(sent).not.toHaveBeenCalled();
  // The source is closed once for this turn, even though its call still waits for approval. The
  // end of the answer doesn't prove that closing has happened, hence the wait.
  await vi.waitFor(() => expect(close).toHaveBeenCalledTimes(1));
  expect(await stateOf(id)).toBe('approval-requested');

  answer = ({ toolResults }) => `Result: ${toolResults[0]?.output}`;
  // The card has stored a key, say: a new call would no longer ask.
  needsYes = false;
  const going = await respond(id, true);
  expect(await going.ended).toBe('done');
  // Proves two things at once: the stored input ran and not "Forged", and it was trimmed on the
  // way to the tool.
  expect(sent.mock.calls).toEqual([['Dear Ann']]);
  expect(going.text()).toBe('Result: Sent Dear Ann');
  // The second turn goes on with the stored answer, at index 1 after the question, so its first
  // chunk has to carry that message's id.
  expect(going.chunks[0]).toMatchObject({ type: 'start', messageId: (await chat.messages(id))[1]?.id });
  // It is one answer, and the call has run once, however often the yes comes.
  expect(await chat.messages(id)).toHaveLength(2);
  // By now no part is waiting for approval, so respond sends the chat as it is, and the turn ends
  // with this code.
  expect(await (await respond(id, true)).ended).toBe('chat_approval_outdated');
  expect(sent).toHaveBeenCalledTimes(1);

  // A service that the user names is in sight at once.
  answer = () => 'Yes.';
  await chat.ask(id, 'Does the royal post bring it?').ended;
  expect(calls().at(-1)?.tools).toContain('Post__send');
});

test('a no, and a card that was passed over, leave the call undone', async () => {
  const refused = await askForLetter();
  answer = ({ toolResults }) => `So: ${toolResults[0]?.output}`;
  const going = await respond(refused, false);
  expect(await going.ended).toBe('done');
  expect(going.text()).toContain('declined');
  const passedOver = await askForLetter();
  answer = () => 'Never mind.';
  await chat.ask(passedOver, 'What is the time?').ended;
  expect([await stateOf(refused), await stateOf(passedOver)]).toEqual(['output-denied', 'output-denied']);
  expect(sent).not.toHaveBeenCalled();
});

test('a call that is cut off counts as failed, never runs again, and may have taken effect', async () => {
  const id = await askForLetter();
  // Keeps the tool running for as long as the test needs to look at the stored chat.
  const running = Promise.withResolvers<string>();
  sent.mockReturnValue(running.promise);
  const going = await respond(id, true);
  await vi.waitFor(() => expect(sent).toHaveBeenCalled());
  // What a start would find now.
  const [call] = await callsIn(id);
  // The search has a part of its own ahead of the letter, so the first part is finished while the
  // last is still running.
  expect(call).toMatchObject({ state: 'output-available' });
  expect((await callsIn(id)).at(-1)).toMatchObject({
    state: 'output-error',
    errorText: expect.stringContaining('may have taken effect'),
  });
  running.resolve('Posted');
  answer = () => 'Done.';
  expect(await going.ended).toBe('done');
  // The real output takes the place of the error that stood there while the tool ran.
  expect((await callsIn(id)).at(-1)).toMatchObject({ state: 'output-available', output: 'Posted' });

  const other = await askForLetter();
  const stopped = Promise.withResolvers<string>();
  // Without the reset, the wait below would be met by the call from the first half of this test.
  sent.mockReset().mockReturnValue(stopped.promise);
  const { requestId, ended } = await respond(other, true);
  await vi.waitFor(() => expect(sent).toHaveBeenCalled());
  const stopping = chat.call('abortUiStream', requestId);
  stopped.reject(new DOMException('This operation was aborted', 'AbortError'));
  await stopping;
  expect(await ended).toBe('done');
  expect((await callsIn(other)).at(-1)).toMatchObject({
    state: 'output-error',
    errorText: expect.stringContaining('may have taken effect'),
  });
});

test('a service that can’t be had costs its own tools only, and the model is told', async () => {
  const fail = async () => {
    throw new Error('down');
  };
  const stop = addChatToolSource({ name: 'Carrier pigeons', open: fail });
  answer = () => 'Fine.';
  // The question names the Royal Post, so its tool is in sight without a search and the first call
  // can show both outcomes.
  const asked = chat.ask(await chat.newChat(), 'Ask the royal post', { modelId: 'orvo/auto' });
  expect(await asked.ended).toBe('done');
  stop();
  expect(calls()[0]?.system).toContain('Carrier pigeons');
  expect(calls()[0]?.tools).toContain('Post__send');
});

test('what a tool answers gets to the window only as far as that can take it', async () => {
  const id = await chat.newChat();
  const large = 'x'.repeat(3_000_000);
  const tools = { loud: { inputSchema: toolInput(v.object({})), execute: async () => ({ large }) } };
  const stop = addChatToolSource({
    name: 'Loud',
    open: () => ({ tools, toolMetadata: [], alwaysActive: ['loud'] }),
  });
  answer = ({ toolResults }) =>
    toolResults.length > 0 ? 'Loud.' : { commentary: 'Hm.', toolCalls: [{ name: 'loud', input: {} }] };
  const asked = chat.ask(id, 'Hi');
  expect(await asked.ended).toBe('done');
  stop();
  // The commentary "Hm." that came with the tool call is no part of the answer's text.
  expect(asked.text()).toBe('Loud.');
  const cut = { __orvoRendererState: 'tool-output-truncated' };
  expect(asked.chunks.find(({ type }) => type === 'tool-output-available')).toMatchObject({ output: cut });
  expect(await callsIn(id)).toMatchObject([{ output: cut }]);
  // The model has got the whole, and a later question brings only its beginning.
  expect(JSON.stringify(calls()[1]?.toolResults)).toContain(large);
  await chat.ask(id, 'And now?').ended;
  // The whole request, history included, stays under 100,000 characters, although the tool once
  // answered 3,000,000.
  expect(JSON.stringify(calls().at(-1)?.body).length).toBeLessThan(100_000);
});

test.each(['openai/writer', 'orvo/auto'])(
  'an answer of %s reads more than it can keep in mind',
  async (modelId) => {
    const tools = {
      read: { inputSchema: toolInput(v.object({})), execute: async () => ({ text: 'x'.repeat(150_000) }) },
    };
    const stop = addChatToolSource({
      name: 'Books',
      open: () => ({ tools, toolMetadata: [], alwaysActive: ['read'] }),
    });
    // Counts the results so far: the model reads six times, one call per step, and answers in the
    // seventh.
    answer = ({ toolResults }) =>
      toolResults.length === 6 ? 'Read.' : { toolCalls: [{ name: 'read', input: {} }] };
    expect(await chat.ask(await chat.newChat(), 'Read all books', { modelId }).ended).toBe('done');
    stop();
    const sizes = calls()
      .at(-1)
      ?.toolResults.map(({ output }) => JSON.stringify(output).length > 100_000);
    // Six results of 150,000 characters make 900,000. In the last call the four oldest have been
    // cut below 100,000, and the two newest are still whole.
    expect(sizes).toEqual([false, false, false, false, true, true]);
  },
);

test('services whose names come down to the same letters stay apart', () => {
  // The first two both become Team_Docs, so the second gets _2. "!!!" turns into one underscore,
  // which is stripped, leaving the fallback mcp. The fourth repeats the first name and shares its
  // namespace.
  const names = ['Team Docs', 'Team/Docs', '!!!', 'Team Docs'].map((serverName, index) => ({
    serverName,
    name: '',
    namespacedName: String(index),
  }));
  expect([...mcpToolNamespaces(names).values()].map(({ name }) => name)).toEqual([
    'Team_Docs',
    'Team_Docs_2',
    'mcp',
    'Team_Docs',
  ]);
});
