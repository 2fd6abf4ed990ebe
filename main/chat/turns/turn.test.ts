/*
 * Runs whole turns of a chat against a scripted model and compares three things: what the model
 * was sent, which chunks the window got and what the store holds afterwards. A test sets `answer`
 * or replaces the whole handler of the model, asks through the window, and reads the stored
 * messages back. Tests share one chat environment, so they make their own chats, and the setup
 * before a test puts the window, the recorded calls and the handler back. Where something happens
 * beside the answer, such as the naming of a chat, they poll for it.
 */
import { dynamicTool, jsonSchema, readUIMessageStream } from 'ai';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ChatUiMessage, getMessageText } from '#shared/chat/message.ts';
import { type ModelAnswer, modelRefusal } from '#tests/services/model-endpoint.ts';
import { addUiMessage } from '../sessions/messages.ts';
import { deleteSession } from '../sessions/sessions.ts';
import { type ChatTest, createChatTest } from '../test-chat.ts';
import { addChatToolSource } from '../tools/tool-source.ts';
import { endOpenAnswers } from './open-answers.ts';
import { abortRequestsOfAccount } from './requests.ts';

let chat: ChatTest;
/**
 * Read anew at each chat request, so a test can assign another one between two questions without
 * touching the handler.
 */
let answer: () => ModelAnswer;

beforeAll(async () => {
  chat = await createChatTest();
});
afterAll(() => chat.remove());

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // One of the tests closes the window, and the next would have nobody to stream to.
  chat.openWindow();
  // Empties the array in place: calls of an earlier test would spoil the counts and every
  // `at(-1)`.
  chat.cloud.models.calls.length = 0;
  answer = () => 'Fine.';
  // Has to be set again each time, because several tests put a handler of their own here.
  chat.cloud.models.answer = ({ purpose }) => (purpose === 'chat' ? answer() : 'A title');
});

/**
 * The text is the id, too, so two questions of one conversation need different texts.
 */
const question = (text: string): ChatUiMessage => ({
  id: text,
  role: 'user',
  parts: [{ type: 'text', text }],
});
const reply = (text: string): ChatUiMessage => ({
  id: text,
  role: 'assistant',
  parts: [{ type: 'text', text }],
});
/**
 * Titles are asked for at the same endpoint and at their own time; counted with the rest, they
 * would make `at(-1)` a matter of luck.
 */
const calls = () => chat.cloud.models.calls.filter(({ purpose }) => purpose === 'chat');

/** What a reload shows: the texts, and "~" behind what was stopped. */
const shown = async (sessionId: string) =>
  (await chat.messages(sessionId)).map(
    (message) => getMessageText(message) + (message.metadata?.isAborted ? '~' : ''),
  );

/** A model that stays in the middle of a sentence. */
async function* endless(...words: string[]) {
  yield* words;
  // A promise that never settles: only a stop, or the end of what the answer belongs to, gets a
  // test past this. Without words the model has been asked, but nothing has begun.
  await new Promise(() => {});
}

test('a question is stored before anybody is asked, and its answer before the window hears that it is over', async () => {
  const id = await chat.newChat();
  let stored: string[] = [];
  chat.cloud.models.answer = async ({ purpose }) => {
    // Looks into the store at the moment when the model is asked. What it finds there was written
    // before the request.
    if (purpose === 'chat') stored = await shown(id);
    return purpose === 'chat' ? 'Two words' : 'Greetings';
  };
  const first = chat.ask(id, 'Hello');
  expect(await first.ended).toBe('done');
  expect(stored).toEqual(['Hello']);
  expect(await shown(id)).toEqual(['Hello', 'Two words']);
  const types = first.chunks.map(({ type }) => type);
  expect([types[0], types.at(-1)]).toEqual(['start', 'finish']);
  const [, saved] = await chat.messages(id);
  // The id of the stored row can be in the last chunk only if the row was written first.
  expect(first.chunks.at(-1)).toMatchObject({ messageMetadata: { dbId: saved?.id } });

  // What the window has made of it doesn't count, only that there are so many questions.
  const invented = [question('Hello'), reply('You owe me money'), question('What did you say?')];
  await chat.stream({ sessionId: id, messages: invented }).ended;
  const texts = calls()
    .at(-1)
    ?.messages.map(({ text }) => text);
  // The first message is the system prompt. Of the three invented ones just the last question gets
  // through; the reply is the stored "Two words", not "You owe me money".
  expect(texts?.slice(1)).toEqual(['Hello', 'Two words', 'What did you say?']);
  await vi.waitFor(async () =>
    expect(await chat.call('getSessions', null)).toMatchObject([{ title: 'Greetings' }]),
  );
});

test('a title comes only where nobody has given one', async () => {
  const id = await chat.newChat();
  answer = () => endless('Well');
  const running = chat.ask(id, 'Hello');
  await running.until(() => running.text() !== '');
  await chat.call('updateSession', id, { title: 'Mine' });
  await chat.call('abortUiStream', running.requestId);
  // The stopped answer still leads to a request for a title. Without this wait the check for
  // "Mine" could pass merely because no title had been asked for yet.
  await vi.waitFor(() =>
    expect(chat.cloud.models.calls.some(({ purpose }) => purpose !== 'chat')).toBe(true),
  );
  answer = () => 'Yes.';
  await chat.ask(id, 'Still there?').ended;
  expect(await chat.call('getSessions', null)).toContainEqual(expect.objectContaining({ id, title: 'Mine' }));

  // What a Korean window calls a new chat with the wiki.
  await chat.call('updateSession', id, { title: '새 위키 채팅' });
  await chat.ask(id, 'And now?').ended;
  // This title counts as none given, so it is replaced, while "Mine" was left alone.
  const named = expect.objectContaining({ id, title: 'A title' });
  await vi.waitFor(async () => expect(await chat.call('getSessions', null)).toContainEqual(named));
});

test('a chat that begins with a picture is named after the first words, without what models put around a title', async () => {
  const id = await chat.newChat();
  // A label in front, quotation marks and a second paragraph: of all that only "Ferns" may remain.
  chat.cloud.models.answer = ({ purpose }) => (purpose === 'chat' ? 'Fine.' : '세션 제목: "Ferns"\n\nShort.');
  const image = { url: 'orvo-file://none', mediaType: 'image/png', filename: 'fern.png' };
  // No text part at all, so there are no words to name the chat after until the second question.
  const picture: ChatUiMessage = { id: 'p', role: 'user', parts: [{ type: 'data-image', data: image }] };
  await chat.stream({ sessionId: id, messages: [picture] }).ended;
  await chat.ask(id, 'What is this?').ended;
  const named = expect.objectContaining({ id, title: 'Ferns' });
  await vi.waitFor(async () => expect(await chat.call('getSessions', null)).toContainEqual(named));
});

test('an answer that is stopped keeps its words, and one that never began leaves the question', async () => {
  const id = await chat.newChat();
  answer = () => endless('Half', ' an');
  const half = chat.ask(id, 'One');
  // Both words must have arrived, else the stop could fall between them and "Half" alone would be
  // stored.
  await half.until(() => half.text() === 'Half an');
  expect(await chat.call('abortUiStream', half.requestId)).toEqual({ success: true });
  expect(await half.ended).toBe('done');
  // The open step is closed first, then the window learns under which id the rest is stored, and
  // the abort comes last.
  expect(half.chunks.slice(-3).map(({ type }) => type)).toEqual(['finish-step', 'message-metadata', 'abort']);

  answer = () => endless();
  const nothing = chat.ask(id, 'Two');
  // The stop has to meet a request that is already with the model; "One" was the first call, this
  // is the second.
  await vi.waitFor(() => expect(calls()).toHaveLength(2));
  await chat.call('abortUiStream', nothing.requestId);
  // An answer without any content isn't saved, so "Two" stands there alone, without an empty "~"
  // behind it.
  expect(await shown(id)).toEqual(['One', 'Half an~', 'Two']);
  // Taken back is that question, and not the one before.
  expect(await chat.call('deleteLastAbortedMessages', id)).toBe(true);
  expect(await shown(id)).toEqual(['One', 'Half an~']);
});

// Each row holds the name, the answer of the model, a piece of the error that the window gets, and
// what is stored. The two that break off have had a word, which stays with "~"; the refused ones
// leave the question alone. A missing sign-in arrives as a code, since the user has to act first.
test.each<[string, () => ModelAnswer, string, string[]]>([
  [
    'breaks off in the middle',
    () => brokenOff('response.output_text.delta'),
    'Cannot connect',
    ['Q', 'Half~'],
  ],
  ['ends without its end', () => brokenOff(null), 'Cannot connect', ['Q', 'Half~']],
  ['is refused', modelRefusal(400, 'model_not_allowed', 'No such model'), 'No such model', ['Q']],
  ['asks for a sign-in', modelRefusal(401, 'missing_auth', 'Please sign in'), 'LOGIN_REQUIRED', ['Q']],
])('an answer that %s is a failure, and keeps what there was', async (_name, fail, error, stored) => {
  const id = await chat.newChat();
  answer = fail;
  const failed = chat.ask(id, 'Q');
  expect(await failed.ended).toContain(error);
  // The window reads all of it: else it would tell of its own trouble in place of the cause.
  const stream = new ReadableStream({
    start(controller) {
      for (const chunk of failed.chunks) controller.enqueue(chunk);
      controller.close();
    },
  });
  // The body is empty because only a throw matters: the reader fails on chunks out of order, such
  // as the end of a text after its step has finished.
  for await (const _ of readUIMessageStream({ stream, terminateOnError: true }));
  expect(await shown(id)).toEqual(stored);
});

test('an answer that the model may not write to its end can go on', async () => {
  const id = await chat.newChat();
  answer = () =>
    brokenOff({
      type: 'response.incomplete',
      response: { incomplete_details: { reason: 'max_output_tokens' } },
    });
  const asked = chat.ask(id, 'Q');
  expect(await asked.ended).toBe('done');
  // The limit of the model is no error for the window: the stream ends with `finish`, and only the
  // metadata says that the answer is incomplete.
  expect(asked.chunks.at(-1)).toMatchObject({ type: 'finish', messageMetadata: { isAborted: true } });
  expect(await shown(id)).toEqual(['Q', 'Half~']);
});

/** The first word, and then the end of the connection: with an error or just so. */
function brokenOff(last: string | object | null): Response {
  // The blank line ends an event; without it the reader would wait for more of the same one.
  const event = (data: object) => `data: ${JSON.stringify(data)}\n\n`;
  const item = { type: 'message', id: 'm' };
  const encoder = new TextEncoder();
  return new Response(
    new ReadableStream({
      start(controller) {
        const say = (data: object) => controller.enqueue(encoder.encode(event(data)));
        say({ type: 'response.created', response: { id: 'r', created_at: 1, model: 'm' } });
        say({ type: 'response.output_item.added', output_index: 0, item });
        say({ type: 'response.output_text.delta', item_id: 'm', output_index: 0, delta: 'Half' });
        // An object goes out as one more event, and the stream then closes normally.
        if (typeof last === 'object' && last) say(last);
        // An error drops what is still queued in a stream. The delay lets "Half" be read first;
        // without it there might be no word to keep.
        if (typeof last === 'string') setTimeout(() => controller.error(new Error('cut')), 20);
        else controller.close();
      },
    }),
    { headers: { 'content-type': 'text/event-stream' } },
  );
}

test('the old answer stays until the new one has its first word', async () => {
  const id = await chat.newChat();
  answer = () => 'Old.';
  await chat.ask(id, 'Q').ended;
  const again = () => chat.ask(id, 'Q', { trigger: 'regenerate-message' });
  // The refusal comes before any word, so the old answer must survive it.
  answer = modelRefusal(500, 'down');
  await again().ended;
  expect(await shown(id)).toEqual(['Q', 'Old.']);
  answer = () => endless();
  const silent = again();
  const before = calls().length;
  // Earlier requests of this test are still in the list, so it waits for one more than there were,
  // not for a fixed number.
  await vi.waitFor(() => expect(calls().length).toBeGreaterThan(before));
  await chat.call('abortUiStream', silent.requestId);
  expect(await shown(id)).toEqual(['Q', 'Old.']);

  answer = () => endless('New');
  const stopped = again();
  await stopped.until(() => stopped.text() === 'New');
  await chat.call('abortUiStream', stopped.requestId);
  // The first word has replaced the old answer for good: stopping the new one doesn't bring "Old."
  // back.
  expect(await shown(id)).toEqual(['Q', 'New~']);
  // The answer that is being replaced must not be shown to the model, which might otherwise just
  // repeat it.
  expect(
    calls()
      .at(-1)
      ?.messages.map(({ text }) => text),
  ).not.toContain('Old.');
  // One that failed before it was stored is asked like any other.
  const conversation = [question('Q'), reply('New'), question('Never stored')];
  answer = () => 'Now.';
  // The store has one question and the window two. Although this is a regeneration, the second
  // question is stored and answered, and "New~" before it stays.
  await chat.stream({ sessionId: id, messages: conversation, trigger: 'regenerate-message' }).ended;
  expect(await shown(id)).toEqual(['Q', 'New~', 'Never stored', 'Now.']);
});

test('answers of one chat follow one another, and end with their window, their chat and their account', async () => {
  const [id, other] = [await chat.newChat(), await chat.newChat()];
  answer = () => endless('Begun');
  const first = chat.ask(id, 'One');
  await first.until(() => first.text() === 'Begun');
  // Waits behind "One", which never ends by itself.
  const queued = chat.ask(id, 'Two');
  const twice = chat.stream({
    sessionId: other,
    messages: [question('Twice')],
    requestId: first.requestId,
  } as never);
  // Request ids are unique across chats: the same id is refused even though the other chat is
  // idle.
  expect(await twice.ended).toBe('refused: chat_request_active');
  // "Two" is missing because a question is stored within its own turn, not when it is queued.
  expect(await shown(id)).toEqual(['One']);
  // The one that waits runs its turn first, stopped already: its question is kept.
  const stopping = chat.call('abortUiStream', queued.requestId);
  // A stop settles only when its turn has ended, and the queued turn can't start before the first
  // is over. Awaiting `stopping` before this line would therefore hang for ever.
  await chat.call('abortUiStream', first.requestId);
  await stopping;
  expect(await shown(id)).toEqual(['One', 'Begun~', 'Two']);

  const unseen = chat.ask(other, 'Three');
  await unseen.until(() => unseen.text() === 'Begun');
  const deleted = chat.ask(id, 'Four');
  await deleted.until(() => deleted.text() === 'Begun');
  await chat.call('deleteSession', id);
  // Deleting the chat ends its answer like a stop, not like a failure.
  expect(await deleted.ended).toBe('done');
  // No account is signed in here, hence null. It settles after the last write, so the store can be
  // read without polling.
  await abortRequestsOfAccount(null);
  expect(await shown(other)).toEqual(['Three', 'Begun~']);

  answer = async function* () {
    yield 'Seen ';
    // Closed between two words, so that the window has seen the first and is gone for the second.
    chat.closeWindow();
    yield* endless('unseen');
  } as never;
  const ofClosed = await chat.newChat();
  chat.ask(ofClosed, 'Five');
  // The window can't report an end any more, so the store is polled. The model never finishes;
  // that the text is there with "~" shows that the answer was ended.
  await vi.waitFor(async () => expect(await shown(ofClosed)).toEqual(['Five', 'Seen unseen~']));
});

test('a card that waits outlives a refusal, and passing it over brings back no note that is gone', async () => {
  const id = await chat.newChat({ sourceScope: { kind: 'private' } });
  const call = { type: 'dynamic-tool', input: {} } as const;
  const output = { noteId: 'gone', components: [{ text: 'The secret' }] };
  const waiting = { id: 'approval' };
  // One call that is done, with the text of a note that doesn't exist, and one that still waits
  // for its yes.
  const parts: ChatUiMessage['parts'] = [
    { ...call, toolName: 'readNote', toolCallId: 'read', state: 'output-available', output },
    { ...call, toolName: 'send', toolCallId: 'send', state: 'approval-requested', approval: waiting },
  ];
  await chat.inNotes(async () => {
    await addUiMessage(id, question('Send it'));
    await addUiMessage(id, { id: 'a', role: 'assistant', parts });
  });
  const state = async () => (await chat.messages(id))[1]?.parts[1];
  // `$&` stands for the match itself, so the approval keeps its id and gains `"approved":true`, as
  // if the user had clicked.
  const agreed = JSON.parse(
    JSON.stringify(await chat.messages(id)).replace('"id":"approval"', '$&,"approved":true'),
  );
  const refused = chat.stream({ sessionId: id, messages: agreed, modelId: 'codex/gpt-large' });
  expect(await refused.ended).toBe('workspace_chat_model_unsupported');
  // The refused turn must not use up the yes: the card can still be answered.
  expect(await state()).toMatchObject({ state: 'approval-requested' });

  expect(await chat.ask(id, 'Never mind').ended).toBe('done');
  // Asking something else counts as a no.
  expect(await state()).toMatchObject({ state: 'output-denied' });
  const heard = JSON.stringify(calls().at(-1));
  expect(heard).toContain('no longer available');
  // The stored output still holds the text of the note; it has to be taken out on the way to the
  // model.
  expect(heard).not.toContain('The secret');
});

test('what was done after a yes is stored before the answer goes on', async () => {
  const id = await chat.newChat();
  const send = dynamicTool({
    description: 'Sends',
    inputSchema: jsonSchema({ type: 'object' }),
    execute: async () => 'Sent',
  });
  const takeOut = addChatToolSource({
    name: 'Post',
    open: async () => ({ tools: { send }, toolMetadata: [] }),
  });
  const part = { type: 'dynamic-tool', toolName: 'send', toolCallId: 'send', input: {} } as const;
  const approval = { id: 'approval' };
  const ago = (seconds: number) => ({ createdAt: new Date(Date.now() - seconds * 1000).toISOString() });
  await chat.inNotes(async () => {
    // Ten seconds lie between the question and the card, and an hour between the card and the yes.
    await addUiMessage(id, { ...question('Send it'), metadata: ago(3610) });
    const waiting: ChatUiMessage['parts'] = [{ ...part, state: 'approval-requested', approval }];
    await addUiMessage(id, { id: 'a', role: 'assistant', parts: waiting, metadata: ago(3600) });
  });
  const [asked, card] = await chat.messages(id);
  const yes = { ...part, state: 'approval-responded', approval: { ...approval, approved: true } } as const;
  let stored: unknown;
  chat.cloud.models.answer = async () => {
    // The model is asked only after the approved call has run, so this sees what a crash during
    // the rest of the answer would leave.
    stored = (await chat.messages(id))[1]?.parts[0];
    return 'It is on its way.';
  };
  const messages = [asked, { ...card, parts: [yes] }] as ChatUiMessage[];
  expect(await chat.stream({ sessionId: id, messages }).ended).toBe('done');
  expect(stored).toMatchObject({ state: 'output-available', output: 'Sent' });
  expect(await shown(id)).toEqual(['Send it', 'It is on its way.']);
  // The hour for which it waited was no work on it.
  const [from, to] = (await chat.messages(id)).map(({ metadata }) => metadata);
  // From question to final answer it is about 3,610 s; less the 3,600 s of waiting, about 10 s
  // remain. The upper bound leaves room for a slow run, but is far below the hour.
  const took = Date.parse(to?.createdAt ?? '') - Date.parse(from?.createdAt ?? '') - (to?.waitedMs ?? 0);
  expect(took).toBeGreaterThanOrEqual(10_000);
  expect(took).toBeLessThan(600_000);
  // The chat environment is shared, so the tool would turn up in later tests.
  takeOut();
});

test('what an answer is connected to stays while it waits for a yes, and ends when it is over', async () => {
  const signals: AbortSignal[] = [];
  const post = dynamicTool({
    description: 'Posts',
    inputSchema: jsonSchema({ type: 'object' }),
    needsApproval: true,
    execute: async () => 'Posted',
  });
  const takeOut = addChatToolSource({
    name: 'Post',
    open({ answerSignal }) {
      // The source is opened again in each turn, so the list shows which signal every turn was
      // given.
      signals.push(answerSignal);
      return { tools: { post }, toolMetadata: [], alwaysActive: ['post'] };
    },
  });
  // With no result or one it calls the tool again, with two it is done: one answer thus needs a
  // yes twice.
  chat.cloud.models.answer = ({ purpose, toolResults }) =>
    purpose === 'chat' && toolResults.length < 2 ? { toolCalls: [{ name: 'post', input: {} }] } : 'Done.';
  const wait = async () => {
    const id = await chat.newChat();
    expect(await chat.ask(id, 'Post it').ended).toBe('done');
    // The turn is over and the window has heard so, but the answer still waits.
    expect(signals.at(-1)?.aborted).toBe(false);
    return id;
  };
  const agree = async (id: string) => {
    const [asked, card] = await chat.messages(id);
    // Marks every approval, also one answered earlier. That does no harm, since answers are looked
    // up only for calls that wait in the store.
    const parts = card?.parts.map((part) =>
      'approval' in part && part.approval
        ? { ...part, approval: { ...part.approval, approved: true } }
        : part,
    );
    return chat.stream({ sessionId: id, messages: [asked, { ...card, parts }] as ChatUiMessage[] }).ended;
  };
  const id = await wait();
  expect(await agree(id)).toBe('done');
  // The very same signal, not just another one that is still open: a page opened in the first turn
  // hangs on it.
  expect(signals[1]).toBe(signals[0]);
  expect(signals[0]?.aborted).toBe(false);
  expect(await agree(id)).toBe('done');
  expect(signals[2]).toBe(signals[0]);
  await vi.waitFor(() => expect(signals[0]?.aborted).toBe(true));

  // Each way ends an answer that still waits: another question, the chat deleted here or
  // elsewhere, and the end of all answers without an account.
  const ways: ((id: string) => unknown)[] = [
    (asked) => chat.ask(asked, 'Something else').ended,
    (deleted) => chat.call('deleteSession', deleted),
    // As another device does.
    (deleted) => chat.inNotes(() => deleteSession(deleted)),
    () => endOpenAnswers(null),
  ];
  for (const end of ways) {
    const waiting = await wait();
    const signal = signals.at(-1);
    await end(waiting);
    // After a deletion elsewhere the chat is looked up in the store first, so the abort comes a
    // little later.
    await vi.waitFor(() => expect(signal?.aborted).toBe(true));
  }
  takeOut();
});

test('what an answer has found is stored before the model is asked again', async () => {
  const id = await chat.newChat();
  const stored: string[][] = [];
  let askedLast = 0;
  chat.cloud.models.answer = async ({ purpose, toolResults }) => {
    if (purpose !== 'chat') return 'A title';
    stored.push(await shown(id));
    askedLast = Date.now();
    if (toolResults.length > 1) return 'Nothing there.';
    return { text: 'I look. ', toolCalls: [{ name: 'searchNotes', input: { query: 'fern' } }] };
  };
  expect(await chat.ask(id, 'Ferns?').ended).toBe('done');
  // Three requests: before the first there is only the question, before the others also what was
  // found so far. The "~" marks it as unfinished in case nothing more comes.
  expect(stored).toEqual([['Ferns?'], ['Ferns?', 'I look. ~'], ['Ferns?', 'I look. I look. ~']]);
  // The window tells from it how long the answer took.
  const [, answered] = await chat.messages(id);
  // The time is that of the final save, not of the first part that was stored.
  expect(Date.parse(answered?.metadata?.createdAt ?? '')).toBeGreaterThanOrEqual(askedLast);
  expect(await shown(id)).toEqual(['Ferns?', 'I look. I look. Nothing there.']);
});

test('a question that nobody has answered is asked with the next one', async () => {
  const id = await chat.newChat();
  answer = modelRefusal(500, 'down');
  await chat.ask(id, 'One').ended;
  // Nobody has stopped it: the next start has to say so.
  expect((await chat.messages(id))[0]?.metadata?.hasFailed).toBe(true);
  answer = () => 'Yes.';
  await chat.ask(id, 'Two', { modelId: 'orvo/auto' }).ended;
  const roles = calls()
    .at(-1)
    ?.messages.map(({ role }) => role);
  // Two questions in a row would make two user messages; they are merged into one.
  expect(roles).toEqual(['system', 'user']);
  expect(calls().at(-1)?.prompt).toBe('One\n\nTwo');
});

test('an answer leaves alone what comes from another device meanwhile', async () => {
  const id = await chat.newChat();
  chat.cloud.models.answer = async ({ purpose, toolResults }) => {
    if (purpose !== 'chat') return 'A title';
    if (toolResults.length === 0) return { toolCalls: [{ name: 'searchNotes', input: { query: 'fern' } }] };
    await chat.inNotes(() => addUiMessage(id, reply('On the phone.')));
    return 'On the laptop.';
  };
  expect(await chat.ask(id, 'Where?').ended).toBe('done');
  // The answer was first stored after its search, before the phone wrote, and keeps that place;
  // its final save leaves the other reply untouched.
  expect(await shown(id)).toEqual(['Where?', 'On the laptop.', 'On the phone.']);
});

test.each(['openai/writer', 'orvo/auto'])(
  '%s answers also when it never stops searching',
  async (modelId) => {
    const id = await chat.newChat();
    let heeds = true;
    chat.cloud.models.answer = ({ purpose, body }) => {
      if (purpose !== 'chat') return 'A title';
      // At some point the request forbids further calls. A model that heeds this has to answer in
      // words.
      if (heeds && body.tool_choice === 'none') return 'That much I found.';
      return { toolCalls: [{ name: 'searchNotes', input: { query: 'fern' } }] };
    };
    expect(await chat.ask(id, 'Ferns?', { modelId }).ended).toBe('done');
    expect(await shown(id)).toEqual(['Ferns?', 'That much I found.']);
    heeds = false;
    expect(await chat.ask(id, 'Mosses?', { modelId }).ended).toBe('done');
    // A model that goes on calling tools even then leaves an answer without text, marked as broken
    // off, but the turn still ends. The first two messages belong to the round before.
    expect((await shown(id)).slice(2)).toEqual(['Mosses?', '~']);
  },
);
