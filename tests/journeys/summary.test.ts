/*
 * Follows a summary from the recorded voices to the stored text, with the model's answers set by
 * the tests through `program.cloud.models.answer`. The tests share one program and build on each
 * other: the second goes on typing in the summary which the first has made, and the last opens the
 * note made by the one before it. Their order therefore matters, and so does the answer function,
 * which stays in place until another is set. Besides the window, some checks read the storage
 * directly, since a text on the screen needn't be the one that was saved.
 */
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeAll, expect, test } from 'vitest';
import { cutLecture } from '#tests/lecture.ts';
import { modelRefusal } from '#tests/services/model-endpoint.ts';
import { withProgram } from '#tests/with-program.ts';

/** A student asks, the lecturer answers. */
const [FROM, TO] = [18.2, 28.2];
/**
 * For waits that hang on recording, transcription or a model's answer, which may take far longer
 * than a click.
 */
const LONG = { timeout: 120_000 };

const program = withProgram({ cloud: true, microphone: true, isShared: true });
let speech: string;

beforeAll(() => {
  speech = cutLecture(path.join(program.session.folder, 'speech.wav'), FROM, TO);
});

const button = (name: string | RegExp) => program.page.getByRole('button', { name });
/**
 * The note's own text is an editor, too, so the selector is limited to the one being shown.
 */
const summary = () => program.page.locator('[data-slate-editor]:visible');

test('two voices are recorded, summarised while one looks on, and read again the next day', async () => {
  await button('Start recording').click();
  await button('Stop recording').waitFor(LONG);
  // The words must have been transcribed before the recording is stopped, hence the wait for "the
  // leaf" after it.
  await program.microphone.play(speech);
  await program.page
    .getByText(/the leaf/)
    .first()
    .waitFor(LONG);
  await button('Stop recording').click();

  // A gate in the middle of the answer: the model has said half of it and waits until the test has
  // looked around.
  const isEnough = Promise.withResolvers<void>();
  // Requests other than the summary come here as well and get a short answer at once, so they
  // don't hang on the gate.
  program.cloud.models.answer = async function* ({ purpose, messages }) {
    if (purpose !== 'transcript_summary') return yield 'Leaves';
    // The heading shows whether the transcript reached the model: "On leaves" if the messages
    // contain "the leaf", otherwise "On nothing". It is checked after the restart.
    yield `# ${JSON.stringify(messages).includes('the leaf') ? 'On leaves' : 'On nothing'}\n\nThey take `;
    await isEnough.promise;
    yield 'in **light**.\n';
  };
  await button('Generate summary').click(LONG);
  await summary().getByText('They take').waitFor(LONG);
  // What is written by others can't be written in.
  expect(await summary().getAttribute('contenteditable')).not.toBe('true');
  // The note's own text can be looked at meanwhile.
  for (const name of [/^Note$/, /^Summary$/]) await button(name).click();
  // The gate is still closed here, so this is the half-written summary found again after a look at
  // the note.
  await summary().getByText('They take').waitFor(LONG);
  isEnough.resolve();
  await button('Summary options').waitFor();
  const speakers = program.page.getByRole('region', { name: 'Speaking time' }).getByText(/^Speaker \d$/);
  // The exact order is checked: the voice numbered second stands first in the list.
  expect(await speakers.allInnerTexts()).toEqual(['Speaker 2', 'Speaker 1']);
  // The end of the answer isn't enough to type; the editor has to have become writable first.
  await program.page.locator('[data-slate-editor][contenteditable="true"]:visible').waitFor(LONG);

  // Puts the caret into the line with "light", and End takes it behind the full stop. That gives
  // "They take in light. And water."
  await summary().getByText('light').click();
  await program.page.keyboard.press('End');
  await program.page.keyboard.type(' And water.');
  // Quits right after the last key, with no wait for a save, so the words must get to the disk on
  // the way out to be found below.
  await program.quit();

  await program.start();
  await program.page.getByRole('treeitem').first().click();
  await summary().getByText('On leaves').waitFor(LONG);
  expect(await summary().innerText()).toContain('They take in light. And water.');
});

test('a new summary is not overwritten by what was typed before it, and one that fails leaves the old one', async () => {
  await summary().getByText('And water.').click();
  await program.page.keyboard.press('End');
  // Left unsaved on purpose of the order: the new summary is asked for right away, while a save of
  // these words may still be due.
  await program.page.keyboard.type(' And air.');
  program.cloud.models.answer = async function* () {
    // Forty more paragraphs make the summary long enough to reach down to whatever might float
    // over its lower part.
    yield `Quite another one\n\n${'More of it\n\n'.repeat(40)}`;
  };
  await button('Summary options').click();
  await button('Regenerate summary').click();
  await summary().getByText('Quite another one').waitFor(LONG);
  await program.page.locator('[data-slate-editor][contenteditable="true"]:visible').waitFor(LONG);
  // Longer than a save waits for the end of typing.
  await sleep(2000);
  // Nothing lies over what is being read, such as the player of the recording.
  const covered = await summary().evaluate((text) => {
    // The visible part of the note. Lines scrolled out of it are left aside, since another element
    // rightly answers at their place.
    const page = text.closest('[data-note-scroller]')?.getBoundingClientRect() ?? new DOMRect();
    return [...text.querySelectorAll('[data-slate-string]')].filter((line) => {
      // Each line is probed at one point, 2 pixels from its left edge and at half its height: with
      // top 100 and height 20, that is at 110. If the topmost element there isn't part of the
      // summary, the line counts as covered.
      const { left, top, height } = line.getBoundingClientRect();
      const y = top + height / 2;
      return y > page.top && y < page.bottom && !text.contains(document.elementFromPoint(left + 2, y));
    }).length;
  });
  expect(covered).toBe(0);
  // Read from storage, because a late save of the old text could replace the new one there while
  // the window still shows it.
  const stored = await program.page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    return (await window.api.noteComponents.getByType(note?.id ?? '', 'summary'))[0]?.content_text;
  });
  expect(stored).toContain('Quite another one');

  // The model refuses from now on. The message must appear, and the summary from before must still
  // be readable after it.
  program.cloud.models.answer = modelRefusal(400, 'Too long to read');
  await button('Summary options').click();
  await button('Regenerate summary').click();
  await program.page.getByText('Too long to read').waitFor(LONG);
  await summary().getByText('Quite another one').waitFor();
});

test('a prompt of the user’s own makes the summary, and the next ones too', async () => {
  const { page } = program;
  const stored = () => page.evaluate(async () => await window.api.storage.get('customPrompts', 'prompts'));
  // Reaches the prompt the way a user does, and returns only when its field is there to be typed
  // in.
  const openDialog = async () => {
    await button('Summary options').click();
    await button(/^Template/).click();
    await page.getByRole('menuitemradio', { name: 'Custom prompt' }).click();
    await page.getByRole('dialog').getByRole('textbox', { name: 'Prompt' }).waitFor();
  };
  await openDialog();
  // Typed without a click, so the dialog must have put the focus into the prompt by itself.
  await page.keyboard.type('Only the questions');
  await page.keyboard.press('Escape');
  // Escape stores neither the text nor the choice of a custom prompt. The draft lives on in the
  // window only, as the next opening shows.
  await expect.poll(stored).toEqual({ summary: { text: '', useCustomMode: false } });

  // What was typed is still there.
  await openDialog();
  await page.getByRole('dialog').getByRole('button', { name: 'Output language' }).click();
  await page.getByRole('textbox', { name: 'Output language' }).fill('Korean');
  await page.keyboard.press('Enter');
  // Other purposes get an empty answer, so the question about the leaf can come from the summary
  // alone.
  program.cloud.models.answer = ({ purpose }) => (purpose === 'transcript_summary' ? 'What is a leaf?' : '');
  await page.getByRole('textbox', { name: 'Prompt' }).press('Control+Enter');
  await summary().getByText('What is a leaf?').waitFor(LONG);
  // The last such call is taken, as the tests before have left theirs in the same list. Language
  // and prompt are looked for anywhere in it, whatever the place they are put in.
  const call = program.cloud.models.calls.findLast(({ purpose }) => purpose === 'transcript_summary');
  expect(JSON.stringify(call)).toMatch(/Korean/);
  expect(JSON.stringify(call)).toMatch(/Only the questions/);
  // `history` has to hold exactly this one entry, as `toMatchObject` compares the length of
  // arrays, too.
  await expect.poll(stored).toMatchObject({
    summary: {
      text: 'Only the questions',
      outputLanguage: 'Korean',
      useCustomMode: true,
      history: [{ text: 'Only the questions' }],
    },
  });
  // Leaves the note and comes back, to see that the choice belongs to more than the screen on
  // which it was made.
  await button('Home').click();
  await page.getByRole('treeitem').first().click();
  await button('Summary options').click();
  await button(/^Template.*Custom prompt/).waitFor();
  await page.keyboard.press('Escape');

  // It can be changed for the next one.
  await openDialog();
  // Polled, because the field may be there a moment before the stored prompt is filled in.
  await expect
    .poll(() => page.getByRole('textbox', { name: 'Prompt' }).inputValue())
    .toBe('Only the questions');
  await page.keyboard.press('Escape');
});

test('a note opens with the summary that came while another screen was open', async () => {
  const { page } = program;
  // The note gets its transcript directly, as one piece of text in JSON, so a summary can be
  // offered without recording anything.
  const noteId = await page.evaluate(async () => {
    const note = await window.api.lectureNotes.create({ title: 'Roots', lecture_date: '2026-03-02' });
    await window.api.noteComponents.create({
      note_id: note.id,
      component_type: 'transcript',
      title: '',
      content_text: JSON.stringify([{ createdAt: 0, originalText: 'Roots drink.' }]),
    });
    return note.id;
  });
  // Opened once while it has no summary. The window has thus seen the note in that state and must
  // not show it again later.
  await page.getByRole('treeitem', { name: 'Roots' }).click();
  await button('Generate summary').waitFor(LONG);
  await button('Home').click();
  program.cloud.models.answer = () => 'They drink water.';
  await page.evaluate(async (id) => {
    const { noteComponents } = window.api;
    // Listens before the summary is started, so that even a very quick end isn't missed.
    const done = new Promise((resolve) => noteComponents.onSummaryDone(resolve));
    const contexts = { transcript: true, memo: false, slide: false, meeting_notes: false };
    await noteComponents.streamSummary({ noteId: id, contexts });
    await done;
  }, noteId);
  // The window hears of writes a moment later.
  await sleep(500);
  await page.getByRole('treeitem', { name: 'Roots' }).click();
  await summary().getByText('They drink water.').waitFor(LONG);
});

test('a model of the user’s own server stays chosen while the server is away', async () => {
  const chosen = () =>
    program.page.evaluate(async () => await window.api.storage.get('modelPreferences', 'summary.modelId'));
  // Nobody answers there.
  const address = 'http://127.0.0.1:9/v1';
  await program.page.evaluate(
    (url) => window.api.storage.set('settings', 'openAiCompatibleApiUrl', url),
    address,
  );
  // Stopped, so that the model can be written into the storage behind the window's back.
  await program.quit();
  // A window that hears of both at once may hear of the model first, and take another one.
  program.store('modelPreferences', { summary: { modelId: 'custom/home-model' } });
  await program.start();
  // As on a slow computer: which models there are is known before the choice is.
  await program.page.evaluate(() => {
    // The original is kept aside before it is replaced; looked up later, `get` would be `late`
    // itself and never end.
    const { get } = window.api.storage;
    const late = async (...asked: Parameters<typeof get>) => {
      // Only the question for the preferences waits a second. `chosen` is delayed by it as well,
      // as it goes through the same function.
      if (asked[0] === 'modelPreferences') await new Promise((done) => setTimeout(done, 1000));
      return get(...asked);
    };
    Object.assign(window.api.storage, { get: late });
  });
  await program.page.getByRole('treeitem', { name: 'Roots' }).click();
  await button('Summary options').click();
  await button('home-model').waitFor();
  // The button alone could show a choice that is no longer stored, so the storage is asked, too.
  expect(await chosen()).toBe('custom/home-model');
  // Without a server its models are gone.
  await program.page.evaluate(() => window.api.storage.set('settings', 'openAiCompatibleApiUrl', ''));
  // With the address empty the stored choice changes to another model, which the window does in
  // its own time.
  await expect.poll(chosen).toBe('orvo/vesk');
});
