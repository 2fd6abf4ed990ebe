/*
 * Works the recording panel through its buttons and messages, with a cut of a lecture played into
 * a microphone that can be unplugged. The tests share one program and build on each other: the
 * second continues the recording that the first one stopped. Signs of progress are the height of
 * the drawn bars, the texts on the page and the name of the button, which turns from Start to Stop
 * to Continue. The last test kills the program and follows the same note through a new start.
 */
import path from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { mediaAddress } from '#shared/media-address.ts';
import type { TranscriptEntry } from '#shared/transcript/entry.ts';
import { cutLecture } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

/** A student asks, the lecturer answers. */
const [FROM, QUESTION_END, TO] = [18.2, 21.9, 28.2];

const program = withProgram({ microphone: true, isShared: true });
let speech: string;

beforeAll(() => {
  speech = cutLecture(path.join(program.session.folder, 'speech.wav'), FROM, TO);
});

const button = (name: string | RegExp) => program.page.getByRole('button', { name });
const text = (words: string | RegExp) => program.page.getByText(words).first();
const LONG = { timeout: 120_000 };

/** How loud the bars show it to be: the rows of the drawing that any of the newest bars reaches. */
const barHeight = () =>
  program.page.evaluate(() => {
    const canvas = document.querySelector('canvas') as HTMLCanvasElement;
    // A quarter of the canvas at its right edge is read, so older bars cannot lift the result.
    const width = canvas.width / 4;
    const pixels = canvas.getContext('2d')?.getImageData(canvas.width - width, 0, width, canvas.height).data;
    const rows = new Set<number>();
    // Pixels come as four bytes each, red, green, blue and alpha, so index 3 is the first alpha
    // value and a non-zero one means something is drawn there. With a width of 100, index 1203 is
    // pixel 300 and thus row 3.
    for (let index = 3; pixels && index < pixels.length; index += 4) {
      if (pixels[index]) rows.add(Math.floor(index / 4 / width));
    }
    // The share of rows with any drawing in them, from 0 to 1: 30 rows of 100 give 0.3. Without
    // pixels the loop does not run and the result is 0.
    return rows.size / canvas.height;
  });

test('one press in the empty window records, and what is said can be read along', async () => {
  const { page } = program;
  await button('Keywords').click();
  await page.getByRole('textbox', { name: 'Keywords' }).fill('stomata, chlorophyll');
  await page.keyboard.press('Escape');
  await button('Start recording').click();
  await button('Stop recording').waitFor(LONG);
  // Measured before anything is played, since a high bar after the sound starts proves nothing
  // unless it was low before.
  expect(await barHeight()).toBeLessThan(0.2);
  // The promise is kept and awaited only after the checks, because the bars have to be looked at
  // while the sound is still running.
  const said = program.microphone.play(speech);
  await expect.poll(barHeight, LONG).toBeGreaterThan(0.5);
  await text(/the leaf/).waitFor(LONG);
  await said;

  // Elsewhere it is still told of, but not over what is pressed there.
  await button('Chat').first().click();
  await page.getByPlaceholder('Ask about your notes...').fill('What is a leaf?');
  await button('Send').click();
  await text('This needs a model. Choose or download one first.').waitFor();
  await page.keyboard.press('Escape');
  await button('Stop recording').waitFor();

  // Elsewhere in the window the recording can still be found and ended.
  await button('Home').click();
  await button('Go to the note being recorded').click();
  await button('Stop recording').click();
  await button('Continue recording').waitFor(LONG);
  expect(
    await page.evaluate(async () => {
      // Takes the note from the first stored context. If there is none, the id stays undefined and
      // the comparison below fails instead of the page throwing.
      const { noteId } = (await window.api.context.getAllContexts())[0] ?? {};
      return noteId && window.api.context.getContext(noteId);
    }),
  ).toBe('stomata, chlorophyll');
});

test('a microphone that is pulled out is missed, and heard again when it is back', async () => {
  // The options lie over the panel, which must not take their presses for its own.
  await button('Recording options').click();
  await text('Save meeting video').click();
  await text('Choose what to record').waitFor();
  await program.page.keyboard.press('Escape');
  // Needs the stopped recording that the test before has left; on an empty note the button would
  // read Start recording.
  await button('Continue recording').click();
  await button('Stop recording').waitFor(LONG);
  await program.microphone.unplug();
  await text('Microphone disconnected').waitFor(LONG);
  await text('Waiting for: Desk microphone').waitFor();
  await program.microphone.plugIn();
  await text('Microphone reconnected. Recording continues.').waitFor(LONG);
  await text('Microphone disconnected').waitFor({ state: 'detached' });
  // The message alone does not show that sound arrives again, so the bars have to rise once more
  // after the reconnection.
  const said = program.microphone.play(speech);
  await expect.poll(barHeight, LONG).toBeGreaterThan(0.5);
  await said;
  await button('Stop recording').click();
  await button('Continue recording').waitFor(LONG);

  // Without any, the window says what to do.
  await program.microphone.unplug();
  await button('Continue recording').click();
  await text('No microphone is connected. Connect one, then try again.').waitFor(LONG);
  // Clears the message and also leaves a microphone in place for the tests that follow.
  await program.microphone.plugIn();
  await text('No microphone is connected.').waitFor({ state: 'detached' });
});

test('who writes goes on writing while a recording is started and stopped, and its transcript folded', async () => {
  const { keyboard } = program.page;
  // A locator is looked up anew at each use, so it can be set up before the new note exists.
  const body = program.page.locator('[data-slate-editor]').first();
  await button('New note').first().click();
  await keyboard.type('Written along');
  await keyboard.press('Enter');
  // Enter moves the writing from the title to the body. Letters typed before the body has the
  // focus could land elsewhere.
  await expect.poll(() => body.evaluate((text) => text === document.activeElement)).toBe(true);
  await keyboard.type('a c');
  // Puts the caret between the space and the c. Each later b goes in at that place, so a lost
  // focus or a moved caret shows in the final text.
  await keyboard.press('ArrowLeft');
  await keyboard.type('b');
  await button('Start recording').click();
  await button('Stop recording').waitFor(LONG);
  await keyboard.type('b');
  // What has no sound yet would be given up.
  await program.page.waitForTimeout(1000);
  await button('Stop recording').click();
  await button('Continue recording').waitFor(LONG);
  await keyboard.type('b');
  // The last button of the panel folds it; the click on "Expand the panel" after it can only
  // succeed once that has happened.
  await program.page.locator('[data-transcript-panel]').getByRole('button').last().click();
  await button('Expand the panel').click();
  await keyboard.type('b');
  // One b was typed before the start, one during the recording, one after the stop and one after
  // folding and unfolding: four in all, between "a " and "c".
  await expect.poll(() => body.innerText()).toBe('a bbbbc');
});

test('a recording that died with the program is there up to its last second, with what is still to be written down', async () => {
  // A second try has a note of its own.
  const name = `Interrupted ${Date.now()}`;
  await program.page.getByRole('button', { name: 'New note' }).first().click();
  // The field that stands there may still be the last note's.
  await program.page.keyboard.type(name);
  await button('Start recording').click();
  await button('Stop recording').waitFor(LONG);
  // Counted from when the window shows the recording as running, so the time measured does not
  // include the wait for the start.
  const startedAt = Date.now();
  await program.microphone.play(speech);
  await text(/the leaf/).waitFor(LONG);
  // Asked once more, up to its last word, and never written down.
  await program.microphone.play(
    cutLecture(path.join(program.session.folder, 'question.wav'), FROM, QUESTION_END),
  );
  // Taken right before the kill, as this is the length the saved file is held against.
  const recordedMs = Date.now() - startedAt;
  await program.kill();

  await program.start();
  await program.page.getByRole('treeitem', { name }).first().click();
  await text(/the leaf/).waitFor(LONG);
  await text("1 part wasn't transcribed").waitFor(LONG);
  const mark = program.page.getByRole('img', { name: 'Part of this recording is not transcribed' });
  await mark.waitFor();
  const address = await program.page.evaluate(async (wanted) => {
    // Only the title is known here, as the note was made by a button and its id was never handed
    // out. That is why the title has to be unique.
    const [note] = (await window.api.lectureNotes.getAll()).filter(({ title }) => title === wanted);
    const [recording] = await window.api.noteComponents.getByType(note?.id ?? '', 'recording');
    const answer = await window.api.recording.getFilePath(recording?.id ?? '');
    return answer.success ? answer.fileUrl : answer.error;
  }, name);
  const length = await program.page.evaluate(async (url) => {
    const player = new Audio(url);
    await new Promise((resolve, reject) => {
      // The metadata is enough to know the duration. The error handler turns an unreadable file
      // into a failure with the player's own message instead of a wait without end.
      player.onloadedmetadata = resolve;
      player.onerror = () => reject(new Error(player.error?.message));
    });
    return player.duration;
  }, mediaAddress(address));
  // One second of loss is allowed: after 14.5 seconds of recording the file must be longer than
  // 13.5.
  expect(length).toBeGreaterThan(recordedMs / 1000 - 1);

  await button('Transcribe missed part').click();
  await text('Missed part transcribed').waitFor(LONG);
  await mark.waitFor({ state: 'detached' });
  // The new lines get their speakers after their text.
  const whoAsked = () =>
    program.page.evaluate(async (wanted) => {
      const [note] = (await window.api.lectureNotes.getAll()).filter(({ title }) => title === wanted);
      const [transcript] = await window.api.noteComponents.getByType(note?.id ?? '', 'transcript');
      const entries: TranscriptEntry[] = JSON.parse(transcript?.content_text ?? '[]');
      // The question was played twice, once written down before the kill and once only afterwards,
      // so two entries with this word are expected, both by the same speaker. Entries without
      // segments drop out.
      const questions = entries.filter(({ segments }) => segments?.some(({ text }) => /carbon/.test(text)));
      return questions.map(({ speaker }) => speaker);
    }, name);
  await expect.poll(whoAsked, LONG).toEqual(['SPEAKER_00', 'SPEAKER_00']);
});
