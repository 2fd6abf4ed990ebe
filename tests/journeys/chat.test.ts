/*
 * Puts one chat session through interruptions and checks after each that the stored messages match
 * what was seen: a stop, a repeated question, a broken connection and a killed program. Questions
 * go through askInChat, which gives back the text of the answer and how it ended, while a second
 * helper reads the stored messages. The steps build on each other in the same session, so their
 * order matters. The title given at the start is checked last.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { isToolPart } from '#shared/chat/message.ts';
import { LOCAL_MODEL } from '#shared/models/model-catalog.ts';
import { askInChat, type Question } from '#tests/ask-in-chat.ts';
import { hasSmallModel, installLocalModel } from '#tests/local-model.ts';
import { LETTERS_FILE } from '#tests/program-with-post.ts';
import { withProgram } from '#tests/with-program.ts';

let letters: string;

const program = withProgram({
  cloud: true,
  entry: 'tests/program-with-post.ts',
  prepare({ session, userData }) {
    letters = path.join(session.folder, 'letters');
    session.env[LETTERS_FILE] = letters;
    // The model is put in place before the program starts, and just on machines that have it; the
    // part of the test that needs it is skipped elsewhere.
    if (hasSmallModel) installLocalModel(userData);
  },
});

const ask = (question: Question) => askInChat(program.page, question);

/** What a reload shows, with "~" behind what was cut off. */
const shown = (sessionId: string) =>
  program.page.evaluate(async (id) => {
    const messages = await window.api.chat.getUiMessages(id);
    return messages.map(({ parts, metadata }) => {
      const text = parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
      // A message that was broken off in "In room Kes" comes back as "In room Kes~", so the tests
      // can tell it from a finished one.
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
  program.cloud.models.answer = ({ purpose }) => {
    // This is the text that the chat keeps as its title.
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
  // The answer depends on the prompt, so it is right only if the content of the note was sent
  // along.
  program.cloud.models.answer = ({ prompt }) =>
    prompt.includes('room Kestrel') ? 'In room Kestrel.' : 'I don’t know.';
  expect(await ask({ sessionId, text: 'Where is the exam?', again: true })).toEqual([
    'In room Kestrel.',
    'done',
  ]);
  // Asking again replaces the broken answer: there are still two messages, not four.
  expect(await shown(sessionId)).toEqual(['Where is the exam?', 'In room Kestrel.']);

  if (hasSmallModel) {
    const text = 'In which room is the exam?';
    // A real model words its answer freely, so the test looks for the name of the room instead of
    // a whole sentence.
    const [answer, end] = await ask({ sessionId, text, modelId: LOCAL_MODEL.id });
    expect(end).toBe('done');
    expect(answer).toContain('Kestrel');
  }

  // The network goes in the middle of an answer.
  program.cloud.models.answer = () => 'one two three four five six seven eight nine ten eleven twelve';
  program.cloud.disturb('/ai/responses', 'cut');
  const [half, failure] = await ask({ sessionId, text: 'Count' });
  expect(failure).toContain('Cannot connect');
  // How much arrives before the cut is not fixed. What is stored must equal what was received,
  // whatever its length.
  expect((await shown(sessionId)).at(-1)).toBe(`${half}~`);

  // A letter waits for the user's yes while the program is restarted.
  program.cloud.models.answer = ({ toolResults: [result] }) =>
    result
      ? `${result.output}`
      : { search: 'letter', toolCalls: [{ name: 'sendLetter', input: { text: 'Dear Ann' } }] };
  expect(await ask({ sessionId, text: 'Write to Ann' })).toEqual(['', 'done']);
  const before = await shown(sessionId);
  // Killed rather than quit, so the waiting letter must already be stored and cannot rely on work
  // done at the end.
  await program.kill();
  await program.start();
  expect(await shown(sessionId)).toEqual(before);
  // No text is given: the question goes on from the stored call, which is let go and whose output
  // the model repeats.
  expect(await ask({ sessionId })).toEqual(['Sent: Dear Ann', 'done']);
  expect(readFileSync(letters, 'utf8')).toBe('Dear Ann\n');
  const messages = await program.page.evaluate((id) => window.api.chat.getUiMessages(id), sessionId);
  expect(messages.at(-1)?.parts.find(isToolPart)).toMatchObject({ state: 'output-available' });
  const chats = await program.page.evaluate(() => window.api.chat.getSessions(null));
  // Later answers were different, yet the title from the first exchange has stayed.
  expect(chats.find(({ id }) => id === sessionId)?.title).toBe('The exam');
});
