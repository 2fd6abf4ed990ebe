/*
 * Draws and writes on the slides of a note in the running program, then looks at the stored PDF
 * the way another program would: `inkAt` has `pdftoppm` render a part of the first page and counts
 * the dark points. `beforeAll` makes the note `Physics` with three pages, and `Other`, which is
 * opened to get away from them. The tests share that program and file, so drawings pile up and the
 * order counts. Two tests rename the folder of the PDF to make saving fail, and the last one ends
 * the program.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, readFileSync, renameSync } from 'node:fs';
import path from 'node:path';
import type { Locator } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });
let slides: { noteId: string; id: string; filePath: string };

beforeAll(async () => {
  // All the room for the pages.
  const closed = { open: false, tabs: [], activeTab: null };
  await program.page.evaluate((layout) => localStorage.setItem('slide-note-panels', JSON.stringify(layout)), {
    bottom: closed,
    side: closed,
  });
  slides = await program.page.evaluate(
    async (bytes) => {
      const { id: noteId } = await window.api.lectureNotes.create({
        title: 'Physics',
        lecture_date: '2026-03-02',
      });
      await window.api.lectureNotes.create({ title: 'Other', lecture_date: '2026-03-02' });
      // The function runs in the page and sees no variables of the test, so the PDF is handed over
      // as a plain array of numbers and becomes bytes again here.
      const fileData = new Uint8Array(bytes);
      const saved = await window.api.noteComponents.saveSlidesFile({
        noteId,
        fileName: 'Forces.pdf',
        fileData,
      });
      // Thrown in the page, it rejects the `evaluate` outside and so fails `beforeAll`, before a
      // test could run without `slides`.
      if (!saved.success) throw new Error(saved.error);
      return { noteId, id: saved.component.id, filePath: saved.filePath };
    },
    [...makePdf(['Gravity', 'Friction', 'Inertia'])],
  );
});

const pages = () => program.page.locator('.pdfViewer .page');
const note = (name: string) => program.page.getByRole('treeitem', { name, exact: true });
const tool = (name: string) => program.page.getByRole('button', { name, exact: true });

/**
 * Comes back once the first page is drawn and the pen can be reached. A test that needs the pages
 * loaded anew opens `Other` first, since the note may already be the open one.
 */
async function openSlides(): Promise<void> {
  await note('Physics').click();
  await pages().first().locator('canvas').first().waitFor();
  await program.page.locator('.orvo-pdf-area').hover();
  await tool('Draw (P)').waitFor();
}

/** Takes it in the hand; the toolkit needs a moment for that. */
async function take(name: 'Draw (P)' | 'Text (T)'): Promise<void> {
  await tool(name).click();
  const state = name === 'Draw (P)' ? 'inkEditing' : 'freetextEditing';
  await program.page.locator(`.annotationEditorLayer.${state}`).first().waitFor({ state: 'attached' });
}

/** A place on the first page, in the PDF's own points from its top left corner. */
async function place(x: number, y: number): Promise<[number, number]> {
  const box = await boxOf(pages().first());
  // Takes the page as 595 by 842 points. Shown 1190 pixels wide and 1684 high, it has the place
  // 320, 60 at 640 pixels to the right of its corner and 120 below. The box is measured at every
  // call, as the page may have moved or changed its size.
  return [box.x + (x / 595) * box.width, box.y + (y / 842) * box.height];
}
async function boxOf(element: Locator) {
  const box = await element.boundingBox();
  if (!box) throw new Error('It is not on the screen');
  return box;
}

/**
 * Both ends are in points, as for `place`. The pen has to be in the hand already, so `take` comes
 * first. The ten steps give the page moves between the two ends, as a hand does.
 */
async function drawLine(from: [number, number], to: [number, number]): Promise<void> {
  const { mouse } = program.page;
  await mouse.move(...(await place(...from)));
  await mouse.down();
  await mouse.move(...(await place(...to)), { steps: 10 });
  await mouse.up();
}

/**
 * Needs the text tool in the hand. The keys wait for the caret, or the first letters would be
 * lost. The box stays open afterwards, with the caret in it.
 */
async function write(x: number, y: number, text: string): Promise<void> {
  const { page } = program;
  await page.mouse.click(...(await place(x, y)));
  await hasCaret();
  await page.keyboard.type(text);
}

/** The toolkit takes the caret out of a text for a moment when it makes or moves the box: it is there once it stays. */
const hasCaret = () =>
  program.page.waitForFunction(async () => {
    const isThere = () => document.activeElement?.matches('.freeTextEditor .internal');
    if (!isThere()) return false;
    // One look could fall into the moment before the caret is taken away; only a caret found
    // twice, 50 milliseconds apart, counts.
    await new Promise((resolve) => setTimeout(resolve, 50));
    return isThere();
  });

/** What another program draws at a part of the first page: how many of its points aren't white. */
function inkAt(left: number, top: number, width: number, height: number, file = slides.filePath): number {
  // The next save may come at any moment.
  const copy = path.join(program.session.folder, 'copy.pdf');
  copyFileSync(file, copy);
  const part = ['-x', left, '-y', top, '-W', width, '-H', height].map(String);
  // Node ends a child that writes more than `maxBuffer`; 2 ** 26 bytes are 64 MiB, far more than
  // these small parts need.
  const options = { maxBuffer: 2 ** 26 };
  // At 72 dots an inch one pixel is one point, so the part is given in the same numbers as `place`
  // takes. Without a name for the output the picture goes to standard output, and `-gray` makes it
  // one byte a pixel.
  const picture = execFileSync(
    'pdftoppm',
    ['-r', '72', '-f', '1', '-l', '1', '-gray', ...part, copy],
    options,
  );
  // The picture begins with a short header, so its pixels are the last bytes: 12,000 of them for a
  // part of 200 by 60. White is 255; only what is darker than 200 counts, which leaves out the
  // faintest edges of a line.
  return picture.subarray(-width * height).filter((light) => light < 200).length;
}

/** Another PDF of the same note; answers its id. */
function addHeat(): Promise<string> {
  // The tests that call this delete the PDF again at their end, so that the note goes back to its
  // one PDF for those that follow.
  return program.page.evaluate(
    async ([noteId, bytes]) => {
      const fileData = new Uint8Array(bytes);
      const saved = await window.api.noteComponents.saveSlidesFile({
        noteId,
        fileName: 'Heat.pdf',
        fileData,
      });
      return saved.success ? saved.component.id : '';
    },
    [slides.noteId, [...makePdf(['Heat'])]] as const,
  );
}

test('what is drawn and written on a page is in the file a moment later, for other programs too', async () => {
  // The slides came from elsewhere, as another device's do: the sidebar marks their note all the same.
  await note('Physics').locator('.lucide-presentation').waitFor();
  const { page } = program;
  await openSlides();
  // Both parts are blank to begin with, so ink that is found there later comes from this test.
  expect([inkAt(300, 50, 200, 60), inkAt(100, 180, 300, 60)]).toEqual([0, 0]);

  await take('Draw (P)');
  await drawLine([320, 60], [480, 100]);
  await soon(() => expect(inkAt(300, 50, 200, 60)).toBeGreaterThan(50));
  // The pen is still in the hand, and goes on beside and over what was saved.
  await drawLine([320, 100], [480, 60]);
  // Now both strokes are counted, each about 165 points long, hence a higher bound than the 50 for
  // the first alone.
  await soon(() => expect(inkAt(300, 50, 200, 60)).toBeGreaterThan(250));

  await take('Text (T)');
  await write(110, 200, 'Remember this');
  await page.keyboard.press('Control+Shift+Period');
  await page.waitForTimeout(50);
  // A crash would take what isn't in the file.
  await soon(() => expect(inkAt(100, 180, 300, 60)).toBeGreaterThan(50));
  // The words were found in the file while their box was still open. `Escape` is for that box, so
  // the caret has to be back in it first.
  await hasCaret();
  await page.keyboard.press('Escape');

  // Put away, the tool leaves the annotations as parts of the page; a click on a text opens it again.
  await tool('Cursor (V)').click();
  await page.locator('.freeTextAnnotation').click();
  await page.locator('.freeTextEditor.selectedEditor').waitFor();
  // The old words alone have this much ink. Only a count more than 20 above it shows that ` and
  // that` has reached the file as well.
  const before = inkAt(100, 180, 300, 60);
  await page.locator('.freeTextEditor.selectedEditor').dblclick();
  await hasCaret();
  await page.keyboard.press('End');
  await page.keyboard.type(' and that');
  await soon(() => expect(inkAt(100, 180, 300, 60)).toBeGreaterThan(before + 20));
  await hasCaret();

  // Erased, it is gone for good.
  for (const key of ['Control+a', 'Delete', 'Escape']) await page.keyboard.press(key);
  await soon(() => expect(inkAt(100, 180, 300, 60)).toBe(0));
  // Also for whoever looks into the file.
  expect(readFileSync(slides.filePath).includes('Remember')).toBe(false);
});

test('a drawing that the disk refuses is offered to be saved again, and shown until then', async () => {
  const { page } = program;
  const folder = path.dirname(slides.filePath);
  await note('Other').click();
  await openSlides();
  await take('Draw (P)');
  // The path that the program saves to is gone, while the PDF itself stays whole under the other
  // name.
  renameSync(folder, `${folder}-gone`);
  await drawLine([300, 230], [500, 250]);
  await page.getByRole('button', { name: 'Save failed' }).waitFor();
  await note('Other').click();
  await page.getByText('Failed to save annotations').waitFor();
  await openSlides();
  // The file holds the two strokes of the first test, so a third drawing can only be the one that
  // was not saved.
  await page.locator('.inkAnnotation').nth(2).waitFor({ state: 'attached' });

  renameSync(`${folder}-gone`, folder);
  // The folder is back but the part is still blank: what was shown a moment ago did not come from
  // the file.
  expect(inkAt(290, 225, 220, 30)).toBe(0);
  await page.getByRole('button', { name: 'Try again' }).click();
  await soon(() => expect(inkAt(290, 225, 220, 30)).toBeGreaterThan(50));
});

test('a drawing that could not be saved is there after a look at the other PDF of the note', async () => {
  const { page } = program;
  const folder = path.dirname(slides.filePath);
  const other = await addHeat();
  const lookAtTheOther = async () => {
    await tool('Heat').click();
    // `Heat` has one page and `Forces` three. So `Heat` is open once there is no second page, and
    // `Forces` is back once there is a third.
    await pages().nth(1).waitFor({ state: 'detached' });
    // The notice of a failed save may lie over it.
    await tool('Forces').press('Enter');
    await pages().nth(2).waitFor();
  };
  await tool('Forces').click();
  await pages().nth(2).waitFor();
  const drawings = page.locator('.inkAnnotation');
  await drawings.first().waitFor({ state: 'attached' });
  // `count()` doesn't wait, hence the wait for a first drawing above. As `nth` begins at 0,
  // `nth(before)` is the first drawing beyond those that were there: with three of them, the
  // fourth.
  const before = await drawings.count();
  await page.locator('.orvo-pdf-area').hover();
  await take('Draw (P)');
  renameSync(folder, `${folder}-gone`);
  await drawLine([300, 330], [500, 350]);
  await tool('Save failed').waitFor();
  await lookAtTheOther();
  await drawings.nth(before).waitFor({ state: 'attached' });

  renameSync(`${folder}-gone`, folder);
  await tool('Save failed').click();
  await tool('Saved').waitFor();
  // Looked at without `soon`: a button that says `Saved` has to mean that the file is written.
  expect(inkAt(290, 325, 220, 30)).toBeGreaterThan(50);
  await lookAtTheOther();
  await drawings.nth(before).waitFor({ state: 'attached' });
  await page.evaluate((id) => window.api.noteComponents.delete(id), other);
});

test('the pen that is put away stays away, also where something was drawn before', async () => {
  const { page } = program;
  // Each way of putting the pen away gets a round and a line of its own, at 430 and at 450 points
  // from the top.
  for (const [way, y] of [
    ['button', 430],
    ['key', 450],
  ] as const) {
    await note('Other').click();
    await openSlides();
    await page.locator('.inkAnnotation').first().waitFor({ state: 'attached' });
    await take('Draw (P)');
    await drawLine([300, y], [500, y + 5]);
    if (way === 'key') await page.keyboard.press('v');
    else await tool('Cursor (V)').click();
    // The pages are shown anew after a save, and the pen could come back with them. So the tool is
    // looked at only after the save.
    await tool('Saved').waitFor();
    // The way stands on both sides so that a failure tells which round it was.
    expect([way, await tool('Cursor (V)').getAttribute('aria-pressed')]).toEqual([way, 'true']);
  }
  // In a menu the same letters look for its entries.
  await note('Other').press('Shift+F10');
  await page.getByRole('menu').waitFor();
  // `p` is also the key of the pen. If it got through the menu, the cursor would no longer be the
  // pressed tool below.
  await page.keyboard.press('p');
  await page.keyboard.press('Escape');
  expect(await tool('Cursor (V)').getAttribute('aria-pressed')).toBe('true');
});

test('a PDF that is chosen while another is shown anew after its save is seen at once', async () => {
  const { page } = program;
  const other = await addHeat();
  await note('Other').click();
  await openSlides();
  await tool('Heat').waitFor();
  await tool('Forces').press('Enter');
  await pages().nth(2).waitFor();
  await take('Draw (P)');
  await drawLine([300, 430], [500, 450]);
  // Until the saved pages are drawn a picture of the old ones stands before them.
  const covered = page.evaluate(async () => {
    // All of this runs in the page and looks at every frame, because the picture could be gone
    // again before a step sent from the test arrives.
    const picture = () => document.querySelector('.orvo-pdf-curtain');
    const heat = [...document.querySelectorAll('button')].find(({ textContent }) => textContent === 'Heat');
    // Names what it waited for when it gives up after ten seconds, so that a failure tells whether
    // the picture or the other PDF was missing.
    const until = async (what: string, isSo: () => boolean) => {
      const end = Date.now() + 10_000;
      while (!isSo()) {
        if (Date.now() > end) throw new Error(`${what} never came`);
        await new Promise(requestAnimationFrame);
      }
    };
    await until('The picture', () => picture() !== null);
    heat?.click();
    await until('Heat', () => document.querySelector('.pdfViewer .textLayer')?.textContent === 'Heat');
    // True would mean that the picture of the old pages still lies over the PDF that was just
    // chosen.
    return picture() !== null;
  });
  // Comes after the watch has begun and before its answer is awaited; in another order the picture
  // could be missed, or waited for in vain.
  await tool('Cursor (V)').click();
  expect(await covered).toBe(false);
  await page.evaluate((id) => window.api.noteComponents.delete(id), other);
});

/** Another note with a PDF of so many pages; answers its id once it is open. */
async function openNew(title: string, pageCount: number): Promise<string> {
  const id = await program.page.evaluate(
    async ([name, bytes]) => {
      const { id: noteId } = await window.api.lectureNotes.create({
        title: name,
        lecture_date: '2026-03-02',
      });
      const fileData = new Uint8Array(bytes);
      await window.api.noteComponents.saveSlidesFile({ noteId, fileName: `${name}.pdf`, fileData });
      return noteId;
    },
    [title, [...makePdf(Array(pageCount).fill(title))]] as const,
  );
  await note(title).click();
  // The title is written on every page, so finding it on the first tells the new PDF from the one
  // that was open before.
  await pages().first().getByText(title).waitFor();
  return id;
}

test('the small pages beside a long PDF begin at the one that is open', async () => {
  await openNew('Long', 60);
  await program.page.getByRole('textbox', { name: 'Slides' }).fill('50');
  await program.page.keyboard.press('Enter');
  await tool('Thumbnail view (G)').click();
  await soon(async () => {
    const column = await boxOf(tool('50').locator('..'));
    // The parent of the button is taken as the column. The small page has to lie in it from its
    // top edge to its bottom edge; the fiftieth of 60 would be out of sight in a column that began
    // at the first.
    const { y, height } = await boxOf(tool('50'));
    expect(y >= column.y && y + height <= column.y + column.height).toBe(true);
  });
  await tool('Thumbnail view (G)').click();
});

test('a drawing of a moment ago goes into the trash with its note', async () => {
  const { page } = program;
  const id = await openNew('Old', 1);
  await page.locator('.orvo-pdf-area').hover();
  await take('Draw (P)');
  await drawLine([300, 150], [500, 180]);
  // Nothing waits for `Saved`, so the stroke may still be on its way when the note is deleted.
  await note('Old').press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await note('Old').waitFor({ state: 'detached' });
  // Asks the restored note for the path of its PDF and doesn't count on an earlier one. This is
  // what `inkAt` takes a `file` for.
  const file = await page.evaluate(async (deletedId) => {
    const { noteId } = await window.api.noteTrash.restore(deletedId);
    const components = await window.api.noteComponents.getByNoteId(noteId);
    return components.find(({ component_type }) => component_type === 'slides')?.file?.file_path ?? '';
  }, id);
  expect(inkAt(290, 145, 220, 40, file)).toBeGreaterThan(50);
  expect(await page.getByText('Failed to save annotations').count()).toBe(0);
});

test('leaving a note a moment after the last stroke keeps it, and so does the end of the program', async () => {
  const { page } = program;
  await note('Other').click();
  await openSlides();
  await take('Draw (P)');
  await drawLine([300, 150], [500, 180]);
  await note('Other').click();
  await soon(() => expect(inkAt(290, 145, 220, 40)).toBeGreaterThan(50));

  await openSlides();
  await take('Text (T)');
  await write(350, 220, 'Last words');
  // As the toolkit does it for a moment, which no event tells.
  await page.evaluate(() => {
    const box = document.activeElement as HTMLElement;
    // A capturing listener on the window comes before those of the elements, so `focusout` gets to
    // none of them: the box loses the caret and the page isn't told in the usual way.
    window.addEventListener('focusout', (event) => event.stopImmediatePropagation(), { capture: true });
    box.blur();
    box.dispatchEvent(new FocusEvent('blur'));
  });
  // Read after the typing and before the end, so a file that differs afterwards was written while
  // the program was ending.
  const before = readFileSync(slides.filePath);
  expect(await program.quit()).toBe(0);
  expect(readFileSync(slides.filePath).equals(before)).toBe(false);
  expect(inkAt(340, 200, 200, 40)).toBeGreaterThan(50);
});
