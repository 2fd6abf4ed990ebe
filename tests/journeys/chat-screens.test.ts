/*
 * Follows one chat through the screens of the program: a question with a mentioned note and an
 * image is stopped, taken back, changed and sent again, and the chat is continued after a restart.
 * The test decides what the model says by replacing the answer function between steps, and reads
 * back the recorded calls to see what reached the model. A promise that the test resolves itself
 * holds an answer open while other screens are visited. Letters land in a file of the session
 * folder, named to the program through its environment.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { LETTERS_FILE } from '#tests/program-with-post.ts';
import type { ModelAnswer, ModelCall } from '#tests/services/model-endpoint.ts';
import { soon, withProgram } from '#tests/with-program.ts';

let letters: string;

const program = withProgram({
  cloud: true,
  entry: 'tests/program-with-post.ts',
  prepare({ session }) {
    letters = path.join(session.folder, 'letters');
    session.env[LETTERS_FILE] = letters;
  },
});

const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const log = () => program.page.getByRole('log');
const field = () => program.page.getByPlaceholder('Ask about your notes...');
const calls = () => program.cloud.models.calls.filter(({ purpose }) => purpose === 'chat');
const answerWith = (answer: (call: ModelCall) => ModelAnswer) => {
  // Requests with another purpose get a fixed text, so the functions given here need to handle
  // chat requests alone.
  program.cloud.models.answer = (call) => (call.purpose === 'chat' ? answer(call) : 'The exam');
};

/** Reads the note before it writes, and waits in the middle of its answer until it may go on. */
function readsAndWrites(mayGoOn: Promise<void>) {
  // Keeps no state of its own: the number of tool results in the request tells how far the chat
  // has come. None leads to the search, one to reading the first note found, two to the letter,
  // and three to the streamed text.
  return ({ toolResults }: ModelCall): ModelAnswer => {
    const [search, note, letter] = toolResults.map(({ output }) => output as string | object);
    if (!search) return { toolCalls: [{ name: 'searchNotes', input: { query: 'exam' } }] };
    if (!note) {
      // The search result may arrive as JSON text or as an object, and both have to yield the id
      // of the note.
      const { results } = typeof search === 'string' ? JSON.parse(search) : search;
      return { toolCalls: [{ name: 'readNote', input: { noteId: results[0].noteId } }] };
    }
    if (!letter)
      return { search: 'letter', toolCalls: [{ name: 'sendLetter', input: { text: 'Dear Ann' } }] };
    return (async function* () {
      yield 'I wrote to Ann. It is in room Kestrel, ';
      await mayGoOn;
      yield 'as “Exams” says.';
    })();
  };
}

test('a question is stopped, changed, answered with a letter and a source, and the chat goes on the next day', async () => {
  await program.page.evaluate(async () => {
    const { lectureNotes, noteComponents } = window.api;
    const { id } = await lectureNotes.create({ title: 'Exams', lecture_date: '2026-03-02' });
    const memo = { note_id: id, component_type: 'memo', title: 'Memo' } as const;
    await noteComponents.create({ ...memo, content_text: 'The exam is in room Kestrel.' });
  });
  await button('Chat').click();

  answerWith(async function* () {
    yield 'Let me';
    // This promise is never settled, so the answer stays unfinished until the Stop button ends it.
    await new Promise(() => {});
  });
  await field().pressSequentially('Where is @exa');
  await program.page.getByText('Exams').last().waitFor();
  await program.page.keyboard.press('Enter');
  await field().pressSequentially('this?');
  // The choice is laid down before the click that asks for files. One of the two is an image and
  // the other is not, so a single choice shows both acceptance and refusal.
  program.session.chooseFiles(
    path.join(import.meta.dirname, '../../resources/icons/orvo.png'),
    path.join(import.meta.dirname, '../../README.md'),
  );
  await button('Add an image').click();
  await program.page.getByText("This kind of file can't be added here: README.md").waitFor();
  await program.page.keyboard.press('Escape');
  // A long press clears the text, and leaves the note and the image.
  await field().click();
  // Playwright treats a key pressed again without a release as repeating, which makes this one
  // long press. At most 18 characters were typed, so 20 repeats also reach the point where no text
  // is left.
  for (let letter = 0; letter < 20; letter++) await program.page.keyboard.down('Backspace');
  await program.page.keyboard.up('Backspace');
  expect(await field().inputValue()).toBe('');
  await field().pressSequentially('Where is this?');
  await field().press('Enter');
  await log().getByText('Let me').waitFor();
  expect(calls().at(-1)?.images).toHaveLength(1);
  // The question itself never names the room, so these words must come from the mentioned note.
  expect(calls().at(-1)?.prompt).toContain('room Kestrel');

  // Taken back with all that belonged to it, in front of what was typed meanwhile.
  await field().fill('And tell Ann.');
  await button('Stop').click();
  await log().getByText('Where is this?').hover();
  await button('Edit message').click();
  await soon(async () => expect(await field().inputValue()).toBe('Where is this?\n\nAnd tell Ann.'));
  await soon(async () => expect(await log().count()).toBe(0));

  const { promise: mayGoOn, resolve: goOn } = Promise.withResolvers<void>();
  answerWith(readsAndWrites(mayGoOn));
  await button('Send').click();
  await log().getByText('Request content').click();
  await log().locator('pre', { hasText: '"text": "Dear Ann"' }).waitFor();
  await button('Run in Orvo').click();
  await log().getByText('I wrote to Ann').waitFor();
  // The image came back into the field with the edited question, and went out again with it.
  expect(calls().at(-1)?.images).toHaveLength(1);
  expect(readFileSync(letters, 'utf8')).toBe('Dear Ann\n');

  // The answer is written on while another screen is looked at, and so is the next question.
  await field().fill('Half a question');
  await program.page.getByRole('treeitem', { name: 'Exams' }).click();
  await program.page.getByText('The exam is in room Kestrel.').waitFor();
  // Whoever opens the chat of a note writes there.
  await button('Chat').last().click();
  await program.page.getByPlaceholder('Ask about this note...').and(program.page.locator(':focus')).waitFor();
  // Released while the chat is out of sight, so the rest of the answer has to arrive without its
  // screen.
  goOn();
  await button('Chat').first().click();
  await log().getByText('as “Exams” says.').waitFor();
  expect(await field().inputValue()).toBe('Half a question');

  await log().getByRole('button', { name: 'Exams' }).click();
  await program.page.getByText('The exam is in room Kestrel.').waitFor();

  await program.quit();
  await program.start();
  // The question that was taken back must not count: the edited one is the first and "How many?"
  // the second. Had the stopped one stayed in the history, the answer would say 3.
  answerWith(({ messages }) => `${messages.filter(({ role }) => role === 'user').length} questions so far.`);
  await button('Chat').first().click();
  await log().getByText('as “Exams” says.').waitFor();
  await field().fill('How many?');
  await field().press('Enter');
  await log().getByText('2 questions so far.').waitFor();
});
