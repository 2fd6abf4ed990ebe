/*
 * Walks through three dialogs of the running program by mouse and keyboard: changing a note's
 * date, cleaning up empty notes, and getting a model for a summary. One program serves all the
 * tests, and beforeAll seeds it with one filled note and two empty ones through the API of the
 * null account. The tests depend on their order: the first moves the lecture to March 1, and the
 * second expects that date in what is left. Stored notes are read back through the same account
 * API, so a change that shows on the screen but isn't written fails.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeAll, expect, test, vi } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });

beforeAll(async () => {
  const { page } = program;
  await page.evaluate(async () => {
    const { folders, lectureNotes, noteComponents } = window.api.forAccount(null);
    const folder = await folders.create({ name: 'Drafts' });
    const lecture_date = '2026-03-02T09:30:00.000Z';
    const lecture = await lectureNotes.create({ title: 'Lecture', lecture_date });
    // The memo gives the lecture some content, which keeps it out of the cleanup: the dialog
    // counts 2 empty notes, not 3.
    const memo = { component_type: 'memo', title: 'memo', content_text: 'What was said' } as const;
    await noteComponents.create({ ...memo, note_id: lecture.id });
    // One empty note lies outside any folder and one in Drafts, so the cleanup has to find both
    // kinds.
    for (const folder_id of [null, folder.id])
      await lectureNotes.create({ title: 'Empty', lecture_date, folder_id });

    // Another account may be the selected one, with notes of the same ids: nothing shown here is asked of it.
    const refuse = () => Promise.reject(new Error('This note is in another account'));
    const { lectureNotes: selected } = window.api;
    Object.assign(selected, {
      update: refuse,
      delete: refuse,
      deleteEmpty: refuse,
      getEmptyCleanupCandidates: refuse,
    });
  });
});

const row = (name: string) => program.page.getByRole('treeitem', { name, exact: true });
const storedNotes = () =>
  program.page.evaluate(async () => {
    const notes = await window.api.forAccount(null).lectureNotes.getAll();
    return notes.map((note) => `${note.title} ${note.lecture_date}`);
  });

test('the date of a note is changed with the keys', async () => {
  const { page } = program;
  await row('Lecture').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Change date' }).click();
  const dialog = page.getByRole('dialog', { name: 'Change Date' });
  await dialog.getByRole('button', { name: 'Date March 2, 2026' }).click();

  const focusedDay = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
  // Focus reaches the calendar some time after the click. An arrow pressed earlier would go
  // elsewhere; from here, one step left leads from March 2 to March 1.
  await vi.waitFor(async () => expect(await focusedDay()).toContain('March 2nd, 2026'));
  await page.keyboard.press('ArrowLeft');
  // Picks the day; the dialog stays until the next Enter.
  await page.keyboard.press('Enter');
  await dialog.getByRole('button', { name: 'Date March 1, 2026' }).waitFor();
  await page.getByRole('grid').waitFor({ state: 'detached' });
  // The calendar has to be gone first, or this Enter could go to the grid instead of confirming
  // the dialog.
  await page.keyboard.press('Enter');
  await dialog.waitFor({ state: 'detached' });
  expect(await storedNotes()).toContain('Lecture 2026-03-01');
});

test('empty notes are listed, and deleted when that is confirmed', async () => {
  const { page } = program;
  const dialog = page.getByRole('dialog', { name: 'Clean up empty notes' });
  await page.getByRole('button', { name: 'Hide notes' }).hover();
  await page.getByRole('button', { name: 'List options' }).first().click();
  await program.menuIsOpen();
  // The entry is reached by its position in the menu, so a new entry above it changes what these
  // keys choose.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await dialog.getByText('Empty notes: 2').waitFor();
  await dialog.getByRole('button', { name: /Empty.*Drafts/ }).waitFor();
  await dialog.getByRole('button', { name: 'Delete all' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete all' }).click();
  await page.getByText('Notes deleted: 2').waitFor();
  await dialog.waitFor({ state: 'detached' });
  await vi.waitFor(async () => expect(await row('Empty').count()).toBe(0));
  expect(await storedNotes()).toEqual(['Lecture 2026-03-01']);
});

test('who asks for a summary without a model is led to one, and may press what tells so', async () => {
  const { page } = program;
  await page.evaluate(async () => {
    const { lectureNotes, noteComponents } = window.api.forAccount(null);
    const { id: note_id } = await lectureNotes.create({ title: 'Spoken', lecture_date: '2026-03-02' });
    const content_text = JSON.stringify([{ createdAt: 0, relativeStart: 0, originalText: 'What was said' }]);
    await noteComponents.create({ note_id, component_type: 'transcript', title: 'transcript', content_text });
  });
  await row('Spoken').click();
  await page.getByRole('button', { name: 'Generate summary' }).click();
  await page.getByRole('menuitemradio', { name: 'Gemma Local' }).click();
  const download = page.getByRole('dialog').getByRole('button', { name: 'Download' });
  await download.waitFor();
  await page.getByText('This needs a model').click();
  // Visibility is read at once, without waiting. The pause gives a dialog that closes on such a
  // click the time to do so.
  await sleep(300);
  expect(await download.isVisible()).toBe(true);
});
