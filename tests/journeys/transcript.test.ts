/*
 * Speaks a cut of a lecture into the program's microphone while a note is being recorded, edits a
 * transcript line meanwhile, then restarts the program and works with what was kept. The steps
 * build on each other: playback, search and timestamps use the rows and the recording of the first
 * half. The locators are functions, so they ask for the current page at each call, also after the
 * restart.
 */
import path from 'node:path';
import { expect, test } from 'vitest';
import { cutLecture } from '#tests/lecture.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ microphone: true });

const panel = () => program.page.locator('[data-transcript-panel]');
const rows = () => panel().locator('[data-transcript-row]');
const openNote = () => program.page.getByRole('treeitem', { name: 'Biology' }).click();

test('a student corrects a line while the next is being said, and hears it again the next day', async () => {
  // Two questions and their answers.
  const speech = cutLecture(path.join(program.session.folder, 'speech.wav'), 18.2, 45);
  const noteId = await program.page.evaluate(
    async () => (await window.api.lectureNotes.create({ title: 'Biology', lecture_date: '2026-03-02' })).id,
  );
  await openNote();
  await program.page.evaluate(
    (id) => window.api.transcription.startRecording({ noteId: id, lectureLanguage: 'en' }),
    noteId,
  );
  // Not awaited yet, because the edit has to happen while the speech is still playing. It is
  // awaited before the recording stops, so that the whole cut is heard.
  const said = program.microphone.play(speech);
  await rows().first().hover({ timeout: 30_000 });
  await rows().first().getByRole('button', { name: 'Edit' }).click();
  await program.page.keyboard.type(' (a good question)');
  await expect.poll(() => rows().count()).toBeGreaterThan(2);
  // More than two rows now stand below an open edit. The mark must land right behind the text
  // typed before they came.
  await program.page.keyboard.type('!');
  await openNoteTitle();
  await said;
  await program.page.evaluate(() => window.api.transcription.stopRecording());
  await expect.poll(() => rows().first().textContent()).toContain('(a good question)!');

  await program.quit();
  await program.start();
  await openNote();
  await expect.poll(() => rows().first().textContent()).toContain('(a good question)!');
  await panel().getByRole('button', { name: 'Play recording' }).waitFor();
  const line = rows().nth(1).getByRole('button', { name: 'tiny pores' });
  await line.click();
  await panel().getByRole('button', { name: 'Pause recording' }).waitFor();
  await expect.poll(() => line.getAttribute('aria-current')).toBe('true');
  const place = async () => Number(await panel().getByRole('slider').inputValue());
  const before = await place();
  // The base is read after the click, so the jump to the line isn't enough: the slider has to move
  // on by itself.
  await expect.poll(place).toBeGreaterThan(before + 300);

  // Beside the words, where nothing takes the focus.
  await rows()
    .nth(1)
    .click({ position: { x: 300, y: 8 } });
  await program.page.keyboard.press('Control+f');
  await program.page.keyboard.type('leaf');
  await panel()
    .getByText(/^1 of [2-9]$/)
    .waitFor();
  const total = Number(
    (
      await panel()
        .getByText(/^1 of /)
        .textContent()
    )?.split(' of ')[1],
  );
  // With "1 of 4" the part behind " of " gives 4, and just as many marks must stand in the panel.
  expect(await panel().locator('mark').count()).toBe(total);

  // A moment that is noted down leads back to it.
  await program.page.keyboard.press('Escape');
  await rows().first().hover();
  await rows().first().getByRole('button', { name: 'Add timestamp to note' }).click();
  await program.page.locator('[data-slate-editor]').getByRole('button').click();
  await rows().first().locator('[aria-current]').waitFor();

  // A press on the panel takes nobody out of what is being written.
  await program.page.locator('[data-slate-editor]').click();
  await panel()
    .getByRole('button', { name: /^(Play|Pause) recording$/ })
    .click();
  await program.page.keyboard.type('light');
  // These keys opened the transcript's search before. Now they must open the note's, which shows
  // that the focus stayed in the editor.
  await program.page.keyboard.press('Control+f');
  await program.page.getByPlaceholder('Search note...').waitFor();
});

/** Leaves the line that is being edited, as a click anywhere else does. */
async function openNoteTitle(): Promise<void> {
  await program.page.getByRole('textbox', { name: 'Title' }).click();
}
