/*
 * Tests wiki chats from the chat's side, with a scripted Codex in place of the real one.
 * `codex.act` plays the agent's part in a turn and `codex.received` holds the requests it got,
 * from which the tests read models, threads and prompts. Chat and Codex are shared by all tests,
 * so the script and the requests are reset before each one. The tests cover going on with a
 * conversation, keeping an answer as a page, and the ways a turn is stopped.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { connectWikiChats } from '#main/chat/routes/wiki-route.ts';
import { type ChatTest, createChatTest } from '#main/chat/test-chat.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { disposeCodexServer } from '#main/models/codex/app-server.ts';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import { type ScriptedCodex, type ScriptedTurn, startCodex } from '#tests/services/codex.ts';
import { WIKI_SETTINGS } from '../settings.ts';
import { answerFromWiki } from './chat-answers.ts';
import { forgetConversations, WIKI_THREADS } from './conversations.ts';
import { cancelWikiTurn } from './questions.ts';

let chat: ChatTest;
let codex: ScriptedCodex;

beforeAll(async () => {
  codex = await startCodex();
  vi.stubEnv('SHELL', codex.shell);
  vi.stubEnv('HOME', codex.folder);
  chat = await createChatTest();
  settingsStorage.set('settings', 'codex', { enabled: true } as never);
  settingsStorage.registerNamespace(WIKI_SETTINGS);
  settingsStorage.registerNamespace(WIKI_THREADS);
  settingsStorage.setAll('wiki', { selectedModelId: 'gpt-large', selectedEffort: 'high' });
  connectWikiChats(answerFromWiki);
});

beforeEach(() => {
  // Emptied in place, since the array belongs to the scripted Codex.
  codex.received.length = 0;
  codex.act = (turn) => {
    turn.say('Heat flows. [Heat](physics/heat.md)');
    // The item carries no phase, so nothing marks it as the final answer.
    turn.notify('item/completed', {
      item: { type: 'agentMessage', id: 'message', text: 'Heat flows. [Heat](physics/heat.md)' },
    });
    turn.finish();
  };
});

afterAll(async () => {
  // The server goes before the folder it was started from is removed.
  disposeCodexServer();
  await codex.remove();
  await chat.remove();
  vi.unstubAllEnvs();
});

const turns = () => codex.received.flatMap(({ method, params }) => (method === 'turn/start' ? params : []));
const texts = async (id: string) => (await chat.messages(id)).map(getMessageText);
const newWikiChat = () => chat.newChat({ mode: 'wiki' });

test('a chat goes on in its conversation with the wiki until the pages change, and begins anew with what was said', async () => {
  const id = await newWikiChat();
  expect(await chat.ask(id, 'What is heat?').ended).toBe('done');
  expect(await texts(id)).toEqual(['What is heat?', 'Heat flows. [Heat](physics/heat.md)']);
  await chat.ask(id, 'And cold?', { modelId: 'codex/gpt-other' }).ended;
  // Stands in for a change of the pages: the chat keeps its messages but loses its thread.
  forgetConversations(null);
  await chat.ask(id, 'And ice?').ended;

  const [first, second, third] = turns();
  expect(first).toMatchObject({ model: 'gpt-large', effort: 'high' });
  expect(second).toMatchObject({ model: 'gpt-other', threadId: first.threadId });
  // The effort was chosen together with `gpt-large` and must not be carried over to another model.
  expect(second).not.toHaveProperty('effort');
  expect(third.threadId).not.toBe(first.threadId);
  // A new thread knows nothing, so the earlier messages have to be in the prompt. The `s` flag
  // lets the dots cross line breaks, and `$` demands that the new question comes last.
  expect(third.input[0].text).toMatch(/user: What is heat\?.*assistant: Heat flows.*Question: And ice\?$/s);
});

test('an answer counts as kept only once there is a page of it, also at the second try', async () => {
  const id = await newWikiChat();
  await chat.ask(id, 'What is heat?').ended;
  const [, answer] = await chat.messages(id);
  const request = {
    id: 'request',
    role: 'user',
    parts: [{ type: 'text', text: 'Save this answer.' }],
    metadata: { wikiAction: 'archive', wikiAnswerId: answer?.id },
  } as ChatUiMessage;
  // The mark belongs on the answer at index 1, not on the request or the reply to it.
  const isKept = async () => (await chat.messages(id))[1]?.metadata?.wikiArchived === true;
  await chat.stream({ sessionId: id, messages: [request] }).ended;
  // The default script just talks and writes no page, so the answer must not count as kept.
  expect(await isKept()).toBe(false);

  codex.act = async (turn: ScriptedTurn) => {
    const files = [{ path: 'kept.md', content: 'Heat flows.' }];
    await turn.ask('item/tool/call', { callId: 'c', tool: 'write_wiki_files', arguments: { files } });
    turn.finish();
  };
  const shown = await chat.messages(id);
  // The first three messages are question, answer and request. The failed reply is left out, as it
  // is to be made anew.
  const again = chat.stream({ sessionId: id, messages: shown.slice(0, 3), trigger: 'regenerate-message' });
  expect(await again.ended).toBe('done');
  // The request itself says no more than "Save this answer.", so both texts must have been looked
  // up through `wikiAnswerId`.
  expect(turns().at(-1).input[0].text).toMatch(/Question: What is heat\?\n\nAnswer:\nHeat flows\./);
  expect(await isKept()).toBe(true);
});

test('keeps what was said when it is stopped, and tells why nobody answers', async () => {
  const id = await newWikiChat();
  codex.act = (turn) => {
    // The phase is announced at the start because `AnswerStream` drops deltas of a message that
    // isn't marked yet; "Half" would not show up. The turn never finishes by itself, so it is
    // still running when the test stops it.
    turn.notify('item/started', { item: { type: 'agentMessage', id: 'message', phase: 'final_answer' } });
    turn.say('Half');
  };
  const first = chat.ask(id, 'What is heat?');
  await first.until(() => first.text() === 'Half');
  // Another chat is refused as well: one question runs at a time, not one per chat.
  expect(await chat.ask(await newWikiChat(), 'And cold?').ended).toBe('A wiki query is already running');
  await chat.call('abortUiStream', first.requestId);
  // Stopped by the user, the turn ends as done, and the half answer stays with a mark.
  expect(await first.ended).toBe('done');
  expect((await chat.messages(id)).map(({ metadata }) => metadata?.isAborted ?? false)).toEqual([
    false,
    true,
  ]);

  const second = chat.ask(id, 'And now?');
  await second.until(() => second.text() === 'Half');
  // Here the wiki itself cancels the turn, not the chat, so the user gets a reason instead of a
  // silent end.
  chat.inNotes(cancelWikiTurn);
  expect(await second.ended).toBe('The wiki has stopped answering');
});
