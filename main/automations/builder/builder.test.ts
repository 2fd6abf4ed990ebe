/*
 * Plays the builder against a scripted model and checks the reply, the lookups and what the model
 * was sent. Most tests go through the `turn` helper, which calls buildAutomationTurn directly; the
 * last one uses buildTurn and stopTurn, because stopping and the events to a window belong to
 * them. Each test gets its own device, which is removed afterwards, so neither scripted answers
 * nor recorded events carry over.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BuilderContext, BuilderMessage } from '#shared/automations/builder.ts';
import type { ModelAnswer } from '#tests/services/model-endpoint.ts';
import { type AutomationsTest, createAutomationsTest, post } from '../test-automations.ts';
import { buildAutomationTurn } from './build-turn.ts';
import { toModelMessages } from './messages.ts';
import { buildTurn, stopTurn } from './running-turns.ts';

let device: AutomationsTest;

beforeEach(async () => {
  // Some tests provoke failures on purpose, and these would otherwise fill the output.
  // restoreAllMocks gives the console back after each test.
  for (const method of ['log', 'warn', 'error', 'debug'] as const)
    vi.spyOn(console, method).mockImplementation(() => {});
  device = await createAutomationsTest();
});
afterEach(async () => {
  await device.remove();
  vi.restoreAllMocks();
});

const call = (name: string, args: object): ModelAnswer => ({ toolCalls: [{ name, input: args }] });
const scope = { kind: 'personal' } as const;

/** The model gives these answers, one after the other. */
function turn(
  answers: ModelAnswer[],
  messages: BuilderMessage[] = [{ role: 'user', text: 'Tell Slack' }],
  more: Partial<BuilderContext> = {},
) {
  const { models } = device.cloud;
  // Emptied for each turn, so that calls[1] is the second request of the latest turn even in a
  // test that makes several.
  models.calls.length = 0;
  // Numbers begin at 1. A turn that asks for more answers than were scripted gets a text, which
  // ends it and fails the expectation instead of leaving the test hanging.
  models.answer = (_call, number) => answers[number - 1] ?? 'Too many rounds';
  return device.run(() =>
    buildAutomationTurn(messages, { scope, ...more }, () => {}, new AbortController().signal),
  );
}

test('a sound program is proposed, and an unsound one goes back to the model', async () => {
  const about = { name: 'Tell', trigger: 'summary.saved', summary: 'Tells Slack.' };
  const propose = (steps: object[]) =>
    call('propose_automation', { ...about, program_json: JSON.stringify({ steps }) });
  // No step s9 exists, so the first proposal comes back with problems and the loop goes on. The
  // second takes its value from the note and ends the turn.
  const { reply } = await turn([propose([post('s1', '{{s9}}')]), propose([post('s1', '{{note.summary}}')])]);
  expect(reply).toMatchObject({
    kind: 'automation',
    automation: { ...about, program: { steps: [{ reads: false }] } },
  });
  // The second request carries the tool result of the first proposal, which is how the model
  // learns what to mend.
  expect(JSON.stringify(device.cloud.models.calls[1])).toContain('unknown_reference');
});

test('what is looked up is shown, without failures that were mended', async () => {
  const find = (tool: string, args: object) => call('lookup', { tool, args, label: 'Channels' });
  device.cloud.disturb('/api/slack/web-api/conversations.list', () => new Response(null, { status: 500 }));
  const search = find('slack_search_channels', { query: 'general' });
  // Four answers: a call without the required query, which is refused before it counts as a
  // lookup; a search that fails; the same search again, which succeeds; and the closing text. One
  // lookup is left, because the repeat has the same tool and arguments as the failure.
  const { lookups, reply } = await turn([find('slack_search_channels', {}), search, search, ' Found. ']);
  expect(reply).toMatchObject({ kind: 'text', text: 'Found.' });
  expect(lookups).toMatchObject([{ status: 'done', reply: expect.stringContaining('C0GENERAL') }]);
  // The refusal spells out the arguments in the notation of argumentList, where the star marks a
  // required one.
  expect(JSON.stringify(device.cloud.models.calls[1])).toContain('query*: string');
});

test('a question is asked in plain words, once it is a whole one', async () => {
  const options = [{ label: '**general**', value: 'C0GENERAL' }, { label: '`random`' }];
  const ask = (more: object) => call('ask_user', { options, ...more });
  // The first call has no question, so it is invalid and goes back to the model instead of ending
  // the turn.
  const { reply } = await turn([ask({}), ask({ question: 'Where?', recommended: '**Random**' })]);
  // "**Random**" loses its marks, matches without regard to case, and comes back in the spelling
  // of the option.
  expect(reply).toEqual({
    role: 'assistant',
    kind: 'question',
    question: 'Where?',
    options: [{ label: 'general', value: 'C0GENERAL' }, { label: 'random' }],
    recommended: 'random',
  });
  expect((await turn([call('ask_connection', { service: 'notion' })])).reply).toMatchObject({
    service: 'notion',
  });
});

test('only what is proposed can be tried, and a turn without words fails', async () => {
  const tries = call('try_automation', { note: ' Waves ' });
  // Neither the messages nor the context hold an automation, so the try is turned down and the
  // model's next answer becomes the reply.
  expect((await turn([tries, 'Nothing yet'])).reply).toMatchObject({ text: 'Nothing yet' });
  const editing = { name: 'Tell', trigger: 'summary.saved', summary: '', program: { steps: [] } } as const;
  // An automation being edited counts as proposed, so the same call now ends the turn.
  expect((await turn([tries], undefined, { editing })).reply).toMatchObject({ kind: 'try', note: 'Waves' });
  await expect(turn([' '])).rejects.toThrow('The AI gave no answer');
});

test('the model reads choices with their values', () => {
  const [message] = toModelMessages([
    { role: 'user', text: 'general', choice: 'C0', recommendedFromHere: true },
  ]);
  expect(message?.content).toMatch(/^general \[C0\]\nTake your recommended answer/);
  // An assistant message stands at both ends, so a user message is added on each side and three
  // become five. The automation may be an empty object here because it is only written out as
  // JSON.
  const connected = toModelMessages([
    { role: 'assistant', kind: 'automation', automation: {} as never },
    { role: 'user', text: 'Use Notion' },
    { role: 'assistant', kind: 'connect', service: 'notion' },
  ]);
  expect(connected.map(({ role }) => role)).toEqual(['user', 'assistant', 'user', 'assistant', 'user']);
});

test('a window stops the turn that it asked for last, and hears no more of it', async () => {
  const { models } = device.cloud;
  // Answers that the test holds back keep both turns waiting in their model calls at the same
  // time.
  const answers = [Promise.withResolvers<ModelAnswer>(), Promise.withResolvers<ModelAnswer>()];
  models.answer = (_call, number) => answers[number - 1]?.promise ?? 'Done';
  const start = () =>
    device.run(() => buildTurn(device.window, [{ role: 'user', text: 'Tell Slack' }], { scope }));
  // Nothing is running yet: stopping must do nothing, and must not touch the turn that starts
  // next.
  stopTurn(device.window);
  const first = start();
  await vi.waitFor(() => expect(models.calls).toHaveLength(1), 20_000);
  const second = start();
  await vi.waitFor(() => expect(models.calls).toHaveLength(2), 20_000);
  // The second turn took the window's place in the map, so only that one is aborted and the first
  // keeps waiting for its answer.
  stopTurn(device.window);
  expect(await second).toMatchObject({ lookups: [], reply: { text: '' } });
  // The first turn does its lookup and asks once more. That is the third request, for which no
  // promise was prepared, so it gets "Done".
  answers[0]?.resolve(call('lookup', { tool: 'orvo_list_folders', args: {}, label: 'Folders' }));
  expect(await first).toMatchObject({ lookups: [{ status: 'done' }], reply: { kind: 'text' } });
  const told = device.events.filter(({ name }) => name === 'automations:builderLookups');
  expect(told.map(({ payload }) => payload)).toMatchObject([[{ status: 'running' }], [{ status: 'done' }]]);

  // What was looked up when it was stopped would stand among the lookups of the next turn.
  device.cloud.slack.webMethods.set('conversations.list', () => {
    // Stops the turn in the middle of its own lookup: "running" has been told by now, and the
    // failure that follows must not be.
    stopTurn(device.window);
    return 'fatal_error';
  });
  models.answer = () =>
    call('lookup', { tool: 'slack_search_channels', args: { query: 'a' }, label: 'Channels' });
  await start();
  // Leaves time for a late event to arrive, since the stopped turn can return before its lookup
  // has failed.
  await sleep(100);
  // Two events from the first turn and one "running" from this lookup.
  expect(device.events).toHaveLength(3);
});
