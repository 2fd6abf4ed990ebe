import { readFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { isToolPart } from '#shared/chat/message.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { askInChat, type Question } from '#tests/ask-in-chat.ts';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { hasSmallModel, installLocalModel } from '#tests/local-model.ts';
import { type Program, startProgram, writeServices } from '#tests/program.ts';
import { LETTERS_FILE } from '#tests/program-with-post.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';

let session: DesktopSession;
let cloud: Cloud;
let program: Program;
let letters: string;

beforeAll(async () => {
  cloud = await startCloud();
  session = await startDesktopSession();
  letters = path.join(session.folder, 'letters');
  const userData = writeServices(session, cloud.settings);
  if (hasSmallModel) installLocalModel(userData);
  await start();
});
afterAll(async () => {
  await program?.kill();
  await session?.stop();
  await cloud?.stop();
});

async function start(): Promise<void> {
  program = await startProgram(session, {
    entry: 'tests/program-with-post.ts',
    env: { [LETTERS_FILE]: letters },
  });
}

const ask = (question: Question) => askInChat(program.page, question);

/** What a reload shows, with "~" behind what was cut off. */
const shown = (sessionId: string) =>
  program.page.evaluate(async (id) => {
    const messages = await window.api.chat.getUiMessages(id);
    return messages.map(({ parts, metadata }) => {
      const text = parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
      return text + (metadata?.isAborted ? '~' : '');
    });
  }, sessionId);

test('a chat about a note always goes on', { timeout: 240_000 }, async () => {
  const sessionId = await program.page.evaluate(async () => {
    const { api } = window;
    const { id } = await api.lectureNotes.create({ title: 'Exams', lecture_date: '2026-03-02' });
    const memo = { note_id: id, component_type: 'memo', title: 'Memo' } as const;
    await api.noteComponents.create({ ...memo, content_text: 'The exam is in room Kestrel.' });
    const chat = await api.chat.createSession(id, 'New chat', { availableContexts: [] });
    return chat.id;
  });

  // Stopped in the middle of a word, and asked again.
  cloud.models.answer = ({ purpose }) => {
    if (purpose !== 'chat') return 'The exam';
    return (async function* () {
      yield 'In room Kes';
      await new Promise(() => {});
    })();
  };
  expect(await ask({ sessionId, text: 'Where is the exam?', stopAt: 'Kes' })).toEqual([
    'In room Kes',
    'done',
  ]);
  expect(await shown(sessionId)).toEqual(['Where is the exam?', 'In room Kes~']);
  cloud.models.answer = ({ prompt }) =>
    prompt.includes('room Kestrel') ? 'In room Kestrel.' : 'I don’t know.';
  expect(await ask({ sessionId, text: 'Where is the exam?', again: true })).toEqual([
    'In room Kestrel.',
    'done',
  ]);
  expect(await shown(sessionId)).toEqual(['Where is the exam?', 'In room Kestrel.']);

  if (hasSmallModel) {
    const text = 'In which room is the exam?';
    const [answer, end] = await ask({ sessionId, text, modelId: LOCAL_MODEL.id });
    expect(end).toBe('done');
    expect(answer).toContain('Kestrel');
  }

  // The network goes in the middle of an answer.
  cloud.models.answer = () => 'one two three four five six seven eight nine ten eleven twelve';
  cloud.disturb('/ai/responses', 'cut');
  const [half, failure] = await ask({ sessionId, text: 'Count' });
  expect(failure).toContain('Cannot connect');
  expect((await shown(sessionId)).at(-1)).toBe(`${half}~`);

  // A letter waits for the user's yes while the program is restarted.
  cloud.models.answer = ({ toolResults: [result] }) =>
    result
      ? `${result.output}`
      : { search: 'letter', toolCalls: [{ name: 'sendLetter', input: { text: 'Dear Ann' } }] };
  expect(await ask({ sessionId, text: 'Write to Ann' })).toEqual(['', 'done']);
  const before = await shown(sessionId);
  await program.kill();
  await start();
  expect(await shown(sessionId)).toEqual(before);
  expect(await ask({ sessionId })).toEqual(['Sent: Dear Ann', 'done']);
  expect(readFileSync(letters, 'utf8')).toBe('Dear Ann\n');
  const messages = await program.page.evaluate((id) => window.api.chat.getUiMessages(id), sessionId);
  expect(messages.at(-1)?.parts.find(isToolPart)).toMatchObject({ state: 'output-available' });
  const chats = await program.page.evaluate(() => window.api.chat.getSessions(null));
  expect(chats.find(({ id }) => id === sessionId)?.title).toBe('The exam');
});
