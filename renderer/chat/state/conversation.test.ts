/*
 * Runs Conversation against a real chat core with a scripted model, so each test can compare what
 * the window shows with what was stored. A test sets the model's answer, asks, waits until the
 * conversation is at rest, and then looks at both sides. The core is shared by all tests here,
 * while the scripted answer and the sent letters are set anew before each one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ChatTest, createChatTest } from '#main/chat/test-chat.ts';
import { toolInput } from '#main/chat/tools/tool-input.ts';
import { addChatToolSource } from '#main/chat/tools/tool-source.ts';
import { getMessageText, isToolPart } from '#shared/chat/message.ts';
import type { ModelAnswer } from '#tests/services/model-endpoint.ts';
import { Conversation } from './conversation.ts';

// It reaches for a window's connection.
vi.mock('#renderer/foundation/analytics.ts', () => ({ trackProductEvent: async () => {} }));

let core: ChatTest;
/**
 * Called at each chat request, so a test can swap it between two questions of the same chat.
 */
let answer: () => ModelAnswer;
let letters: string[];

beforeAll(async () => {
  core = await createChatTest();
  const v = await import('valibot');
  const sendLetter = {
    description: 'Sends a letter',
    inputSchema: toolInput(v.strictObject({ text: v.string() })),
    needsApproval: true,
    // push returns the new length, so the first letter gives "Sent: 1"; the array itself tells
    // whether the tool has really run.
    execute: async ({ text }: { text: string }) => `Sent: ${letters.push(text)}`,
  };
  addChatToolSource({ name: 'Post', open: () => ({ tools: { sendLetter }, toolMetadata: [] }) });
});
afterAll(() => core.remove());
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  letters = [];
  answer = () => 'Fine.';
  // Set before each test because the approval test replaces this whole function. Requests with a
  // purpose other than chat get a fixed title and don't use up the scripted answer.
  core.cloud.models.answer = ({ purpose }) => (purpose === 'chat' ? answer() : 'A title');
});

const OPTIONS = { modelId: 'openai/writer' };
const question = (text: string) => ({ text, images: [], notes: [] });

async function openChat(sessionId?: string, api = core.api) {
  const chat = new Conversation(api, sessionId ?? (await core.newChat()));
  await chat.refresh();
  return chat;
}
const rest = (chat: Conversation) => vi.waitFor(() => expect(chat.isAnswering).toBe(false));
/** What the window shows, with "~" behind what was stopped. */
const shown = ({ chat }: Conversation) =>
  chat.messages.map((message) => getMessageText(message) + (message.metadata?.isAborted ? '~' : ''));
/**
 * A second Conversation on the same session starts with no messages, so it can only show what the
 * core has stored.
 */
const stored = async (chat: Conversation) => shown(await openChat(chat.sessionId));

/** A model that stays in the middle of a sentence. */
async function* endless(...words: string[]) {
  yield* words;
  // Never settles, which keeps the answer open until the test stops it.
  await new Promise(() => {});
}

test('rows stay what they are when the chat is read again', async () => {
  const chat = await openChat();
  const note = { noteId: await core.newNote(), title: 'Exams', path: 'Spring' };
  const image = { url: 'orvo-file:///i', mediaType: 'image/png', filename: 'plan.png' };
  chat.ask({ text: ' Where? ', images: [image], notes: [note] }, OPTIONS);
  expect(shown(chat)).toEqual(['Where?']);
  await rest(chat);
  const before = chat.chat.messages;
  await chat.refresh();
  expect(chat.chat.messages.map(({ id }) => id)).toEqual(before.map(({ id }) => id));
  // The very same object, not just an equal one: taking in the stored rows must not replace a
  // message that hasn't changed.
  expect(chat.chat.messages[1]).toBe(before[1]);
  const again = await openChat(chat.sessionId);
  expect(again.chat.messages[0]?.parts.map(({ type }) => type)).toEqual([
    'data-image',
    'text',
    'data-note-attachment',
  ]);
});

test('a question that was stopped is taken back whole, before and after the first word', async () => {
  const chat = await openChat();
  chat.ask(question('One'), OPTIONS);
  await rest(chat);
  // Once with a word already written and once with none. The first three rows are "One", "Fine."
  // and "Two", so the partial answer starts at place 3.
  for (const words of [['Half'], []]) {
    answer = () => endless(...words);
    const sent = { ...question('Two'), notes: [{ noteId: 'n', title: 'Exams', path: '' }] };
    chat.ask(sent, OPTIONS);
    await vi.waitFor(() => expect(shown(chat).slice(3).join('')).toBe(words.join('')));
    // With no word to wait for, the third stored row shows that the question has reached the core
    // before it is stopped.
    if (words.length === 0) await vi.waitFor(async () => expect(await stored(chat)).toHaveLength(3));
    // The composer keeps what can't be asked yet.
    expect(chat.ask(question('Three'), OPTIONS)).toBe(false);
    await chat.stop();
    await rest(chat);
    expect(shown(chat).slice(2)).toEqual(['Two', ...words.map((word) => `${word}~`)]);
    // Both calls start together; the second finds the first under way and gets undefined, so the
    // question is handed back once.
    expect(await Promise.all([chat.takeBack(), chat.takeBack()])).toEqual([sent, undefined]);
    expect([shown(chat), await stored(chat)]).toEqual(Array(2).fill(['One', 'Fine.']));
  }
});

test('the old answer is there until there is something in its place', async () => {
  const chat = await openChat();
  chat.ask(question('One'), OPTIONS);
  await rest(chat);
  answer = () => new Response('', { status: 500 });
  chat.answerAgain(OPTIONS);
  // Asking again removes the old answer at once. It is kept aside and put back when the new one
  // ends without a word or a tool call.
  expect(shown(chat)).toEqual(['One']);
  await rest(chat);
  expect(shown(chat)).toEqual(['One', 'Fine.']);
  expect(chat.getState().failure).toBeDefined();
  answer = () => 'Better.';
  chat.answerAgain(OPTIONS);
  await rest(chat);
  expect([shown(chat), await stored(chat)]).toEqual(Array(2).fill(['One', 'Better.']));
  expect(chat.getState().failure).toBeUndefined();
});

test('a failed question that is asked again and stopped was stopped', async () => {
  const chat = await openChat();
  // The flag in this window and the one stored with the question, as they have to change together.
  const hasFailed = async () => {
    const { messages } = (await openChat(chat.sessionId)).chat;
    return [chat.getState().hasFailed, messages[0]?.metadata?.hasFailed === true];
  };
  answer = () => new Response('', { status: 500 });
  chat.ask(question('One'), OPTIONS);
  await rest(chat);
  // As the next start finds it.
  await vi.waitFor(() => expect(chat.chat.messages[0]?.metadata?.hasFailed).toBe(true));
  expect(await hasFailed()).toEqual([true, true]);
  answer = () => endless();
  chat.answerAgain(OPTIONS);
  await vi.waitFor(async () => expect(await hasFailed()).toEqual([false, false]));
  await chat.stop();
  await rest(chat);
  expect(await hasFailed()).toEqual([false, false]);
  expect(chat.chat.messages[0]?.metadata?.hasFailed).toBeUndefined();
});

test('a question that could not even be stored is still there, and takes no other with it', async () => {
  // Passes calls through to the core until one refusal is queued below. The api object inherits
  // the rest from core.api, so only this method differs.
  const refusal = vi.fn<typeof core.api.streamUiMessage>(core.api.streamUiMessage);
  const chat = await openChat(
    undefined,
    Object.assign(Object.create(core.api), { streamUiMessage: refusal }),
  );
  answer = () => endless('Half');
  chat.ask(question('One'), OPTIONS);
  await vi.waitFor(() => expect(shown(chat)).toEqual(['One', 'Half']));
  await chat.stop();
  await rest(chat);
  refusal.mockResolvedValueOnce({ success: false, error: 'Window not found' });
  chat.ask(question('Two'), OPTIONS);
  await rest(chat);
  await vi.waitFor(() => expect(chat.getState().failure?.error).toBe('Window not found'));
  chat.dismissFailure();
  await chat.refresh();
  // Only two rows are stored, yet "Two" stays: dismissing the failure clears the reason but not
  // hasFailed, which makes a refresh keep the unsaved question.
  expect(shown(chat)).toEqual(['One', 'Half~', 'Two']);
  expect(await chat.takeBack()).toEqual(question('Two'));
  // The window counts two questions and the store one, so takeBack deletes nothing there and "One"
  // is still in place.
  expect([shown(chat), await stored(chat)]).toEqual(Array(2).fill(['One', 'Half~']));
});

test('an answer goes on after a yes, and a card that was passed over is a no', async () => {
  const chat = await openChat();
  const cards = () => chat.chat.messages.flatMap(({ parts }) => parts.filter(isToolPart));
  core.cloud.models.answer = ({ toolResults, prompt }) => {
    // Ends the exchange once the tool has answered or the user has moved on; otherwise the model
    // would ask to send the letter again.
    if (toolResults.length > 0 || prompt.includes('Never mind')) return 'So be it.';
    return { search: 'letter', toolCalls: [{ name: 'sendLetter', input: { text: 'Dear Ann' } }] };
  };
  chat.ask(question('Write'), OPTIONS);
  await rest(chat);
  const [card] = cards().filter(({ approval }) => approval);
  // No further ask is needed: with its last card answered, the chat sends itself on.
  chat.answerApproval(card?.approval?.id ?? '', true, OPTIONS);
  await vi.waitFor(() => expect(shown(chat).at(-1)).toBe('So be it.'));
  await rest(chat);
  expect(letters).toEqual(['Dear Ann']);

  chat.ask(question('Write once more'), OPTIONS);
  await vi.waitFor(() => expect(cards().at(-1)?.state).toBe('approval-requested'));
  await rest(chat);
  chat.ask(question('Never mind'), OPTIONS);
  // Checked before any waiting, since ask itself turns the open card into a no. The same check
  // after the refresh shows that the core has stored it that way.
  expect(cards().at(-1)?.state).toBe('output-denied');
  await rest(chat);
  expect(letters).toHaveLength(1);
  await chat.refresh();
  expect(cards().at(-1)?.state).toBe('output-denied');
});
