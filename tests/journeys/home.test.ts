/*
 * Goes through the home page and the folder pages, then the search, then the upload of a PDF,
 * mostly by mouse and keyboard, with window.api used to make notes and to look up what was stored.
 * All tests share one program and build on each other: the search looks for the note Waves in the
 * folder Physics II, which the first test has made and filed. Their order therefore matters, and
 * the second can't run alone.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });

/**
 * Notes stand in the tree beside the page as well, so looking inside the main area keeps those
 * entries out.
 */
const screen = () => program.page.getByRole('main');
const button = (name: string | RegExp) => screen().getByRole('button', { name, exact: true });
const goHome = () => program.page.getByRole('button', { name: 'Home', exact: true }).first().click();
const titleOfOpenNote = () => program.page.locator('article textarea').first().inputValue();

async function centre(target: Locator): Promise<[number, number]> {
  // The box is null for something that isn't visible. Throwing here names the cause, instead of a
  // drag that goes nowhere.
  const box = await target.boundingBox();
  if (!box) throw new Error('Nothing there');
  return [box.x + box.width / 2, box.y + box.height / 2];
}

test('folders are made, entered, named and deleted, and notes are filed, from their pages', async () => {
  const { page } = program;
  await page.evaluate(async () => {
    await window.api.folders.create({ name: 'Physics' });
    await window.api.lectureNotes.create({ title: 'Waves', lecture_date: '2026-03-02' });
    await window.api.lectureNotes.create({ title: 'Optics', lecture_date: '2026-03-03' });
  });
  await button(/^Physics/).click();
  await screen().getByText('Folders 0 · Notes 0').waitFor();
  await screen().getByText('Nothing here yet').waitFor();
  await button('More').click();
  await page.getByRole('menuitem', { name: 'New folder' }).click();
  // The name goes in with two spaces and with the ü split into a u and a combining mark. When the
  // folder is deleted below it is typed with one space, and must still be accepted.
  await screen().getByPlaceholder('Folder name').fill('Labor  für Physik'.normalize('NFD'));
  await page.keyboard.press('Enter');
  await screen().getByText('Folders 1 · Notes 0').waitFor();
  await button('More').click();
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  // Typing before the field has the focus would lose letters. The old name has to be selected too:
  // otherwise the new one would be added to it, and the pattern for Physics II at the start of a
  // name would find nothing later.
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe('Physics'),
  );
  await page.keyboard.type('Physics II');
  await page.keyboard.press('Enter');
  await screen().getByRole('heading', { name: 'Physics II' }).waitFor();

  // One note is filed by the keyboard, which then goes on from the next one, the other note by hand.
  await goHome();
  await button('Waves').focus();
  // From the note's button, Tab leads to the one that opens its menu, so no mouse is needed.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await page.getByRole('menuitem', { name: 'Physics II' }).press('Enter');
  await button('Waves').waitFor({ state: 'detached' });
  // The button that had the focus disappears with the filed note, and without care the focus would
  // fall back to the body.
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Optics'),
  );
  await page.mouse.move(...(await centre(button('Optics'))));
  await page.mouse.down();
  // The way is split into 12 moves, so the page sees a drag and not a single jump.
  await page.mouse.move(...(await centre(button(/^Physics II/))), { steps: 12 });
  await page.mouse.up();
  await button('Optics').waitFor({ state: 'detached' });
  await button(/^Physics II/).click();
  // Both ways of filing have to count here, together with the folder made earlier.
  await screen().getByText('Folders 1 · Notes 2').waitFor();

  // From a folder that was deleted the way leads to the one above it.
  await button(/^Lab/).click();
  await screen().getByText('Nothing here yet').waitFor();
  await button('More').click();
  await page.getByRole('menuitem', { name: 'Delete' }).click();
  // The deletion is confirmed by typing the folder's name.
  await page.getByRole('alertdialog').getByRole('textbox').fill('Labor für Physik');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await screen().getByText('Folders 0 · Notes 2').waitFor();
});

test('one key finds a note by its folder, also in Korean and in the middle of a syllable', async () => {
  const { page } = program;
  await page.evaluate(() =>
    window.api.lectureNotes.create({ title: '주간 회의록', lecture_date: '2026-03-04' }),
  );
  await page.getByRole('treeitem', { name: '주간 회의록' }).waitFor();
  const find = async (text: string, note: string) => {
    await page.keyboard.press('Control+k');
    await page.getByPlaceholder('Search notes and actions...').fill(text);
    await page.getByRole('option', { name: note }).waitFor();
    // One hit and no more: a search that merely listed everything would also contain the note.
    expect(await page.getByRole('option').count()).toBe(1);
    await page.keyboard.press('Enter');
    await vi.waitFor(async () => expect(await titleOfOpenNote()).toBe(note));
  };
  // The first part fits the folder Physics II, the second the note. Optics lies in the same folder
  // and must not be offered.
  await find('phys wav', 'Waves');
  // The keyboard goes on in the note that was found.
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('MAIN'),
  );
  // On the way to 회의 the keyboard first makes 회으, as the last vowel is still to come. The note has
  // to be found at that point already.
  await find('회으', '주간 회의록');
  // What was looked for before is gone.
  await page.keyboard.press('Control+k');
  expect(await page.getByPlaceholder('Search notes and actions...').inputValue()).toBe('');
  // The same key closes the search again.
  await page.keyboard.press('Control+k');
  await page.getByRole('dialog').waitFor({ state: 'detached' });
});

test('a PDF becomes a note, and slides that could not be saved are told of', async () => {
  const { page, session } = program;
  const content = '%PDF-1.4\n%%EOF\n';
  const slidesOf = (title: string) =>
    page.evaluate(async (wanted) => {
      const { notes } = await window.api.sidebar.getLists();
      const note = notes.find((one) => one.title === wanted);
      // Undefined means that there is no such note, 0 that there is one without slides. The last
      // check relies on the difference.
      return note && (await window.api.noteComponents.getByType(note.id, 'slides')).length;
    }, title);
  await goHome();
  await button('Upload PDF').click();
  const file = path.join(session.folder, 'Lecture 5.PDF');
  writeFileSync(file, content);
  // The choice is laid down before the button is pressed, so that it is ready when the program
  // asks for files.
  session.chooseFiles(file);
  await page.getByRole('button', { name: 'Choose file' }).click();
  // The title is the file's name without its ending, which is in capitals here.
  await vi.waitFor(async () => expect(await slidesOf('Lecture 5')).toBe(1));
  await goHome();
  await button('Upload PDF').click();
  // The content is the same as before, but the name has no ending, and with that the saving fails.
  const nameless = { name: 'slides', mimeType: 'application/pdf', buffer: Buffer.from(content) };
  await page.locator('input[type=file]').setInputFiles(nameless);
  await page.getByText("Couldn't save the file").waitFor();
  // The note has been made all the same, as a missing one would give undefined.
  expect(await slidesOf('slides')).toBe(0);
});
