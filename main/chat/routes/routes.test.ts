import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import * as v from 'valibot';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { connectClaude } from '#main/models/claude/connection.ts';
import { setClaudeEnabled, signInToClaude } from '#main/models/claude/status.ts';
import { disposeCodexServer } from '#main/models/codex/app-server.ts';
import { getOrvoCodexHome } from '#main/models/codex/home.ts';
import { setCodexEnabled } from '#main/models/codex/status.ts';
import { llamaWorkerService } from '#main/models/local/worker-service.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { type ChatUiMessage, getMessageText, isToolPart } from '#shared/chat/message.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { hasSmallModel, installLocalModel } from '#tests/local-model.ts';
import { type ClaudeService, startClaude } from '#tests/services/claude.ts';
import { type ScriptedCodex, type ScriptedTurn, startCodex } from '#tests/services/codex.ts';
import { addModelEndpoint, modelRefusal } from '#tests/services/model-endpoint.ts';
import { startServiceServer } from '#tests/services/server.ts';
import { UNAVAILABLE_IMAGE_TEXT } from '../context/images.ts';
import { addUiMessage } from '../sessions/messages.ts';
import { type ChatTest, createChatTest } from '../test-chat.ts';
import { toolInput } from '../tools/tool-input.ts';
import { addChatToolSource } from '../tools/tool-source.ts';
import { forgetCodexThreadsOfDeletedChats } from './codex-threads.ts';

let chat: ChatTest;
let codex: ScriptedCodex;
let claude: ClaudeService;

beforeAll(async () => {
  chat = await createChatTest();
  codex = await startCodex();
  claude = await startClaude();
  const folder = chat.library.path('../user');
  // Shell and home folder are replaced before the accounts are connected and enabled, so that
  // whatever reads them from then on finds the scripted Codex and the test's own folder.
  vi.stubEnv('SHELL', codex.shell);
  vi.stubEnv('HOME', folder);
  for (const [name, value] of Object.entries(claude.settings))
    settingsStorage.set('services', name as never, value as never);
  // Where a browser would open for the sign-in, the address is simply fetched.
  const openExternal = async (address: string) => void (await fetch(address));
  connectClaude({ folder, secrets: createSecrets(folder), openExternal });
  await signInToClaude();
  await setClaudeEnabled(true);
  await setCodexEnabled(true);
});

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  chat.cloud.models.answer = () => 'From the cloud.';
});

afterAll(async () => {
  // The app's Codex server and the local worker are let go before the services and the library are
  // removed.
  disposeCodexServer();
  llamaWorkerService.stopLlamaWorker();
  await codex.remove();
  await claude.stop();
  await chat.remove();
  vi.unstubAllEnvs();
});

const texts = async (id: string) => (await chat.messages(id)).map(getMessageText);

async function newNote(text: string): Promise<string> {
  const noteId = await chat.newNote();
  await chat.addComponent(noteId, 'memo', JSON.stringify([{ type: 'p', children: [{ text }] }]));
  return noteId;
}

/**
 * Without `finish` a turn stays open, which the test of a stopped agent makes use of.
 */
const say = (turn: ScriptedTurn, text: string) => {
  turn.say(text);
  turn.finish();
};

/** The questions of a chat one after the other, as a window asks them. */
function conversation(sessionId: string) {
  // Only questions are collected here, never answers: what a model gets to see of earlier answers
  // must come from the stored chat. The text serves as the id, too, so a conversation can't ask
  // the same thing twice.
  const messages: ChatUiMessage[] = [];
  return async (text: string, modelId: string) => {
    messages.push({ id: text, role: 'user', parts: [{ type: 'text', text }] });
    const answer = chat.stream({ sessionId, messages: [...messages], modelId });
    expect(await answer.ended).toBe('done');
    return answer;
  };
}

test('a chat goes on with any model, whichever has answered before', async () => {
  const noteId = await newNote('The exam is in room Kestrel.');
  const id = await chat.newChat({}, noteId);
  const ask = conversation(id);
  // The first chat request gets a commentary and a call of `readNote`; the one that brings the
  // tool's result gets the plain answer. Requests for other purposes get that text at once.
  chat.cloud.models.answer = ({ purpose, toolResults }) =>
    purpose !== 'chat' || toolResults.length > 0
      ? 'From the cloud.'
      : { commentary: 'Let me see', toolCalls: [{ name: 'readNote', input: { noteId } }] };
  const first = await ask('One', 'openai/writer');
  // The commentary `Let me see` must not show up in the answer.
  expect(first.text()).toBe('From the cloud.');
  codex.act = (turn) => say(turn, 'From Codex.');
  await ask('Two', 'codex/gpt-large');
  claude.answer = () => ['From Claude.'];
  await ask('Three', 'claude/sonnet');
  // The note stands only in front of the newest question; the earlier ones arrive bare. The `s`
  // flag lets the pattern reach across line breaks.
  expect(claude.turns.at(-1).messages).toMatchObject([
    { role: 'user', content: [{ text: 'One' }] },
    { role: 'assistant', content: [{ text: 'From the cloud.' }] },
    { role: 'user', content: [{ text: 'Two' }] },
    { role: 'assistant', content: [{ text: 'From Codex.' }] },
    { role: 'user', content: [{ text: expect.stringMatching(/Kestrel.*Three$/s) }] },
  ]);
  chat.cloud.models.answer = () => 'Again.';
  await ask('Four', 'orvo/auto');
  const last = chat.cloud.models.calls.findLast(({ purpose }) => purpose === 'chat');
  expect(last?.protocol).toBe('chat');
  // The empty text is the step that called `readNote`: the call is kept in the history, but its
  // commentary is not.
  expect(last?.messages.filter(({ role }) => role === 'assistant').map(({ text }) => text)).toEqual([
    '',
    'From the cloud.',
    'From Codex.',
    'From Claude.',
  ]);
  // Four questions and four answers; the step with the tool call adds no message of its own.
  expect(await texts(id)).toHaveLength(8);
});

test('Codex goes on in its own conversation only while that is the chat', async () => {
  const id = await chat.newChat();
  const ask = conversation(id);
  const heard: string[] = [];
  codex.act = (turn) => {
    heard.push(turn.text);
    say(turn, 'Yes.');
  };
  codex.received.length = 0;
  await ask('One', 'codex/gpt-large');
  await ask('Two', 'codex/gpt-large');
  // The second turn brings nothing but the new question, since the resumed thread already holds
  // the first.
  expect(heard).toEqual(['One', 'Two']);
  // Notes that others wrote must not have it send them on.
  const config = { mcp_servers: {}, web_search: 'disabled', features: { apps: false, plugins: false } };
  const resumed = codex.received.filter(({ method }) => method === 'thread/resume');
  // The match covers the length of the list, too: one question started a thread and the other
  // resumed it.
  expect(resumed).toMatchObject([{ params: { config } }]);
  const started = codex.received.find(({ method }) => method === 'thread/start');
  expect(started?.params.dynamicTools.map(({ name }: { name: string }) => name)).toContain('searchNotes');
  expect(started?.params).toMatchObject({ sandbox: 'workspace-write', config });

  // Somebody else has answered since.
  await ask('Three', 'openai/writer');
  await ask('Four', 'codex/gpt-large');
  // The cloud's answer has changed the fingerprint of the history, so a new thread begins, and it
  // is told the conversation so far as text, with the question at its end.
  expect(heard.at(-1)).toContain('user: Three\n\nassistant: From the cloud.');
  expect(heard.at(-1)).toMatch(/Four$/);

  // What Codex has written down of a chat goes with it.
  const thread = String(settingsStorage.get('codexThreads', id)).split(':').at(-1);
  const file = path.join(getOrvoCodexHome(), 'sessions', '2026', `rollout-${thread}.jsonl`);
  // The test lays down the transcript itself, under a name with the thread's id, so that there is
  // something to be removed.
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, 'secret');
  await chat.call('deleteSession', id);
  // The setting is gone by the time the call returns, but the file may go a little later, hence
  // the wait below.
  expect(settingsStorage.getAll('codexThreads')).not.toHaveProperty(id);
  await vi.waitFor(() => expect(existsSync(file)).toBe(false));
});

test('Codex forgets a chat that was deleted on another device', async () => {
  codex.act = (turn) => say(turn, 'Yes.');
  const [deleted, kept] = [await chat.newChat(), await chat.newChat()];
  for (const id of [deleted, kept]) await chat.ask(id, 'One', { modelId: 'codex/gpt-large' }).ended;
  await vi.waitFor(() => expect(settingsStorage.getAll('codexThreads')).toHaveProperty(kept));
  // Written straight into the database, past `deleteSession`, which would have forgotten the
  // thread by itself.
  chat.library.database.exec(`UPDATE chat_sessions SET deleted_at = 'now' WHERE id = '${deleted}'`);
  codex.received.length = 0;
  await chat.inNotes(forgetCodexThreadsOfDeletedChats);
  // One deletion for two chats with threads: the chat that is still active must keep its own.
  expect(codex.received.filter(({ method }) => method === 'thread/delete')).toHaveLength(1);
  expect(settingsStorage.getAll('codexThreads')).not.toHaveProperty(deleted);
  expect(settingsStorage.getAll('codexThreads')).toHaveProperty(kept);
});

test.each(['codex/gpt-large', 'claude/sonnet'])('%s goes on after a call that waited', async (modelId) => {
  // The tool needs approval, so the cloud's turn ends with the call still waiting and `Sent`
  // doesn't exist yet. The function that is returned takes the source away again.
  const stop = addChatToolSource({
    name: 'Post',
    open: () => ({
      tools: { send: { inputSchema: toolInput(v.object({})), needsApproval: true, execute: () => 'Sent' } },
      toolMetadata: [],
    }),
  });
  const id = await chat.newChat();
  chat.cloud.models.answer = ({ purpose }) =>
    purpose === 'chat'
      ? { search: 'send', text: 'Gladly.', toolCalls: [{ name: 'send', input: {} }] }
      : 'A title';
  expect(await chat.ask(id, 'Write to Ann').ended).toBe('done');
  // Does what a window does when the user agrees: it sends the messages back with `approved` set
  // on the waiting call. The reviver sees every nested value, so the call needn't be looked up.
  const messages = JSON.parse(JSON.stringify(await chat.messages(id)), (_key, value) =>
    value?.state === 'approval-requested'
      ? { ...value, approval: { ...value.approval, approved: true } }
      : value,
  );
  let heard = '';
  codex.act = (turn) => {
    heard = turn.text;
    say(turn, 'It is on its way.');
  };
  claude.answer = () => ['It is on its way.'];
  expect(await chat.stream({ sessionId: id, messages, modelId }).ended).toBe('done');
  stop();
  // Codex is told the conversation as one text, Claude as a list of messages; turned into JSON,
  // both can be held against the same pattern.
  const known = modelId.startsWith('codex') ? heard : JSON.stringify(claude.turns.at(-1).messages);
  // `Sent` proves that the approved tool has run before the other model was asked.
  expect(known).toMatch(/Write to Ann.*Gladly.*send.*Sent/s);
  // The search by which the cloud model found the tool means nothing to another model and must not
  // be handed on.
  expect(known).not.toContain('toolSearch');
  // The new words join the answer that had been waiting, rather than making a second one.
  expect((await texts(id)).at(-1)).toMatch(/Gladly.*on its way/s);
});

test('an agent that is stopped or fails keeps what it has done', async () => {
  const id = await chat.newChat();
  codex.received.length = 0;
  const command = { id: 'c', type: 'commandExecution', command: 'ls', cwd: '/', processId: '1' };
  // This turn never finishes, and its command starts but doesn't end, so only the user's stop can
  // end it.
  codex.act = (turn) => {
    turn.notify('item/reasoning/textDelta', { itemId: 'r', delta: 'Think' });
    turn.say('I look');
    turn.notify('item/started', { item: command });
  };
  const stopped = chat.ask(id, 'One', { modelId: 'codex/gpt-large' });
  // Waits until the command has reached the window; an earlier stop would leave no open tool call
  // to check.
  await stopped.until(() => stopped.chunks.some(({ type }) => type === 'tool-input-available'));
  await chat.call('abortUiStream', stopped.requestId);
  // A stop by the user counts as a regular end, while the two failures below reach the window as
  // errors.
  expect(await stopped.ended).toBe('done');
  codex.act = (turn) => {
    turn.say('Half');
    turn.finish('failed', 'Codex is tired');
  };
  expect(await chat.ask(id, 'Two', { modelId: 'codex/gpt-large' }).ended).toBe('Codex is tired');
  // Fails after the first words are out, like a connection that is cut in the middle of an answer.
  claude.answer = async function* () {
    yield 'Half';
    throw new Error('cut');
  };
  expect(await chat.ask(id, 'Three', { modelId: 'claude/opus' }).ended).toBe('CLAUDE_REQUEST_FAILED');
  const messages = await chat.messages(id);
  // Stopped or failed, the half answer is stored and marked as aborted; questions carry no mark.
  expect(messages.map((one) => [getMessageText(one), one.metadata?.isAborted])).toEqual([
    ['One', undefined],
    ['I look', true],
    ['Two', undefined],
    ['Half', true],
    ['Three', undefined],
    ['Half', true],
  ]);
  // The command that was still running is closed as an error, so that the stored chat holds no
  // call without an outcome.
  expect(messages[1]?.parts.find(isToolPart)).toMatchObject({
    state: 'output-error',
    errorText: 'Cancelled by user',
  });

  // Codex has written down what was said by then, too.
  await chat.call('deleteSession', id);
  const threadsOf = (wanted: string) =>
    new Set(codex.received.flatMap(({ method, params }) => (method === wanted ? params.threadId : [])));
  // An interrupted thread is remembered without a fingerprint, so it can't be resumed and the next
  // question begins another. Every thread that had a turn must be deleted: those replaced on the
  // way as well as the last.
  await vi.waitFor(() => expect(threadsOf('thread/delete')).toEqual(threadsOf('turn/start')));
});

test('a model that knows neither tools nor pictures is told that there was one', async () => {
  const server = await startServiceServer();
  const home = addModelEndpoint(server, '/v1', () => 'somebody');
  // Refuses as long as tools are offered, and answers once the request comes without them.
  home.answer = ({ tools }) =>
    tools.length > 0 ? modelRefusal(400, 'invalid', 'gemma:2b does not support tools')() : 'A fern?';
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', `${server.url}/v1`);
  const image = { url: 'orvo-file://none', mediaType: 'image/png' };
  const messages: ChatUiMessage[] = [{ id: '1', role: 'user', parts: [{ type: 'data-image', data: image }] }];
  const sessionId = await chat.newChat();
  expect(await chat.stream({ sessionId, messages, modelId: 'custom/gemma:2b' }).ended).toBe('done');
  // Two requests with the same prompt: the refused one with tools, then the one without. The
  // picture can't be loaded, so a text takes its place in both.
  expect(home.calls.map(({ prompt }) => prompt)).toEqual([UNAVAILABLE_IMAGE_TEXT, UNAVAILABLE_IMAGE_TEXT]);
  // The settings are shared with the tests below, so the endpoint is taken out again.
  settingsStorage.set('settings', 'openAiCompatibleApiUrl', '');
  await server.stop();
});

test('a long chat with pictures goes on with Claude', async () => {
  const id = await chat.newChat();
  const image = (name: string) => ({
    type: 'data-image' as const,
    data: { url: `orvo-file://${name}`, mediaType: 'image/png' },
  });
  // Hides the outer `say`: this one stores a message in the chat directly, without asking any
  // model.
  const say = (role: 'user' | 'assistant', ...parts: ChatUiMessage['parts']) =>
    addUiMessage(id, { id: '', role, parts });
  await chat.inNotes(async () => {
    await say('user', { type: 'text', text: 'Old' });
    // Half a million characters are more than is handed on, which forces the history to be
    // shortened.
    await say('assistant', { type: 'text', text: 'x'.repeat(500_000) });
    await say('user', image('gone'));
    await say('assistant', { type: 'text', text: 'A fern.' });
  });
  claude.answer = () => ['Green.'];
  expect(await chat.ask(id, 'Which colour?', { modelId: 'claude/sonnet' }).ended).toBe('done');
  // The long answer and all before it are left out, and what remains still begins with a question.
  // The lost picture has become a text there, so its message isn't empty.
  expect(claude.turns.at(-1).messages).toMatchObject([
    { role: 'user', content: [{ text: UNAVAILABLE_IMAGE_TEXT }] },
    { role: 'assistant', content: [{ text: 'A fern.' }] },
    { role: 'user', content: [{ text: 'Which colour?' }] },
  ]);
});

test('chats over chosen notes keep to models that keep to them', async () => {
  const id = await chat.newChat({ sourceScope: { kind: 'private' } });
  for (const modelId of ['codex/gpt-large', 'claude/opus']) {
    // Both are refused for a chat with a chosen scope, whereas the default model below answers in
    // the same chat.
    expect(await chat.ask(id, 'Hi', { modelId }).ended).toBe('workspace_chat_model_unsupported');
  }
  expect(await chat.ask(id, 'Hi').ended).toBe('done');
  // No test here connects a route for the wiki, so such a chat ends with the code of
  // `getWikiRoute`.
  expect(await chat.ask(await chat.newChat({ mode: 'wiki' }), 'Hi').ended).toBe('unavailable');
});

test('an attached note that can’t be read costs the others nothing', async () => {
  const noteId = await newNote('Cells divide.');
  const attach = (id: string, title: string) => ({
    type: 'data-note-attachment' as const,
    id: `note-${id}`,
    data: { noteId: id, title, path: 'Biology' },
  });
  // The note that can't be read comes first on purpose: it must neither stop the second nor take
  // its number.
  const parts = [{ type: 'text' as const, text: 'Why?' }, attach('gone', 'Lost'), attach(noteId, 'Cells')];
  const messages = [{ id: 'q', role: 'user' as const, parts }];
  await chat.stream({ sessionId: await chat.newChat(), messages }).ended;
  const prompt = chat.cloud.models.calls.findLast(({ purpose }) => purpose === 'chat')?.prompt;
  // `Biology/Cells` is document 1 although it was attached second; the lost note is only named in
  // a remark.
  expect(prompt).toContain('<document index="1">\n    <source>Biology/Cells</source>');
  expect(prompt).toContain('Cells divide.');
  expect(prompt).toContain('could not be read: Biology/Lost.');
  expect(prompt).toMatch(/Why\?$/);
});

test.skipIf(!hasSmallModel)('the model of this device reads the note', { timeout: 180_000 }, async () => {
  installLocalModel(chat.library.path('../user'));
  const ask = conversation(await chat.newChat({}, await newNote('The exam is in room Kestrel.')));
  // A cloud model answers first, so the local one has to take over a conversation that already has
  // an answer.
  await ask('Hello', 'openai/writer');
  const answer = await ask('In which room is the exam?', LOCAL_MODEL.id);
  // It could also have repeated all that it was given.
  expect(answer.text()).toMatch(/^.{0,80}Kestrel.{0,80}$/);
});
