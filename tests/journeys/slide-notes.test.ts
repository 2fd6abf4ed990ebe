/*
 * Uses a lecture note with slides as its owner would, through the page of the running program: a
 * PDF is uploaded, memos, comments and drawings are made, and the same things are looked for
 * afterwards. What is stored is read through `window.api`, which `memosOfNote` does for the memos.
 * The tests share one program and lean on their order: the second and third go on with the note,
 * memos and comment of the first, and the last two with the note that the fourth leaves open.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { PNG } from 'pngjs';
import { expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { dropFiles } from '#tests/drop-files.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });

const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const openNote = () => program.page.getByRole('treeitem', { name: 'Plants' }).click();
/**
 * Matches every editor that is visible. While there are two, Playwright refuses to act on the
 * locator as it is, so such tests pick one with `first()` or `last()`.
 */
const text = () => program.page.locator('[data-slate-editor]:visible');
const comment = () => program.page.getByRole('textbox', { name: 'Comment' });
const pageOfPdf = (page: number) => program.page.locator(`.page[data-page-number="${page}"]`);
/**
 * Runs inside the page, so it can use `window.api` but nothing of this module. It looks at the
 * first note of `getAll`, which has to be the one under test.
 */
const memosOfNote = () =>
  program.page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    return (await window.api.noteComponents.getByNoteId(note?.id ?? ''))
      .filter(({ component_type }) => component_type === 'slide_memo')
      .map(({ title }) => title);
  });

test('what is written about the slides of a lecture stands there again the next day', async () => {
  const file = path.join(program.session.folder, 'Plants.pdf');
  writeFileSync(file, makePdf(['The leaf', 'The roots', 'The light']));
  await button('Upload PDF').click();
  await dropFiles(program.page.getByText('Drop a PDF here'), [file]);

  await button('Slide memos').click();
  await text().click();
  await program.page.keyboard.type('Ask about pores');
  // Sooner than the memo saves itself.
  await button('Next slide').click();
  // Without this wait the next words could still go into the memo of slide 1.
  await program.page.getByText('Memo for slide 2').waitFor();
  await text().click();
  await program.page.keyboard.type('Only water');
  await button('Add tab').last().click();
  await program.page.getByRole('menuitem', { name: 'Slide memos' }).click();

  await pageOfPdf(2).hover();
  await button('Comment (C)').click();
  await pageOfPdf(2).click({ position: { x: 60, y: 60 } });
  // At once, while it is still being stored.
  await program.page.keyboard.type('Is this in the exam?');
  // Nothing waits between the last key and the end, so the comment has to be stored by then or on
  // the way out.
  await program.quit();

  await program.start();
  await openNote();
  // The tab was moved to the panel at the side, and the PDF left on its second page.
  await program.page.getByText('Memo for slide 2').waitFor();
  await text().getByText('Only water').waitFor();
  await button('Previous slide').click();
  await text().getByText('Ask about pores').waitFor();
  // Two memos for three slides: nothing was written about the third, so nothing is stored for it.
  expect(await memosOfNote()).toEqual(['Slide 1', 'Slide 2']);

  await pageOfPdf(2).getByRole('button', { name: 'Comment' }).click();
  expect(await comment().inputValue()).toBe('Is this in the exam?');
  await button('View all comments').click();
  await program.page.keyboard.press('Escape');
  await program.page.getByRole('button', { name: 'p.2 Is this in the exam?' }).click();
  // Polled, since scrolling takes time. A top edge less than 200 pixels down means that the second
  // page has come up into view.
  await expect
    .poll(() => pageOfPdf(2).evaluate((page) => page.getBoundingClientRect().top))
    .toBeLessThan(200);
});

test('a comment that could not be stored is told of at the end of the program, and stored once it can be', async () => {
  // A second connection to the database that the running program uses. The trigger refuses new
  // rows in `note_components` but not changes to old ones, so the comment of the test before stays
  // as it is.
  const data = new DatabaseSync(path.join(program.userData, 'data', 'database', 'lecture_notes.db'));
  data.exec(
    "CREATE TRIGGER refuse BEFORE INSERT ON note_components BEGIN SELECT RAISE(ABORT, 'Not now'); END",
  );
  await pageOfPdf(2).hover();
  await button('Comment (C)').click();
  // 60 pixels below the first comment, so that the press doesn't land on that one.
  await pageOfPdf(2).click({ position: { x: 60, y: 120 } });
  await program.page.keyboard.type('And this?');
  await program.page.getByText("Couldn't save your changes.").waitFor();
  // Answers with what could not be stored: the note's title and the text while the trigger stands,
  // an empty list once nothing is left over.
  const leave = () => program.page.evaluate('window.orvoFlushPendingSaves()');
  expect(await leave()).toEqual([{ title: 'Plants', markdown: 'And this?' }]);
  data.exec('DROP TRIGGER refuse');
  data.close();
  expect(await leave()).toEqual([]);
  const stored = await program.page.evaluate(async () => {
    const [note] = await window.api.lectureNotes.getAll();
    return (await window.api.noteComponents.getByType(note?.id ?? '', 'slide_comment')).map(
      ({ content_text }) => content_text,
    );
  });
  // Exactly two: if the failed attempt and the later one had both left a row, there would be a
  // third.
  expect(stored).toEqual(['Is this in the exam?', 'And this?']);
  await program.page.keyboard.press('Escape');
});

test('a memo that was typed a moment ago moves into the note with the others', async () => {
  await button('Slide memos').click();
  await text().getByText('Only water').click();
  // The click puts the caret somewhere in the words; `End` takes it behind them.
  await program.page.keyboard.press('End');
  await program.page.keyboard.type(' and salts');
  // Follows the typing at once. A move that took the text as last stored would lose ` and salts`.
  await button('Delete slide: Plants').click();
  await button('Move to note memo').click();
  await expect.poll(memosOfNote).toEqual([]);
  // In the note's memo, and no longer in the slide's.
  await text().first().getByText('Only water and salts').waitFor();
  await expect.poll(() => text().last().getByText('Only water').count()).toBe(0);
});

test('whoever writes while slides are added to the note goes on writing', async () => {
  const { page } = program;
  await button('New note').first().click();
  await page.getByPlaceholder('New note').waitFor();
  await page.keyboard.type('Seeds');
  await page.keyboard.press('Enter');
  await page.keyboard.type('Before');
  const file = path.join(program.session.folder, 'Seeds.pdf');
  writeFileSync(file, makePdf(['The seed']));
  program.session.chooseFiles(file);
  await button('Convert to slide note').click();
  // The numbers 0 to 59, each after a space, are 170 characters; at 15 milliseconds each the
  // typing lasts at least two and a half seconds, while the PDF is being converted. As every
  // number differs, a lost or misplaced piece shows in the comparison.
  const words = Array.from({ length: 60 }, (_, count) => ` ${count}`).join('');
  await page.keyboard.type(words, { delay: 15 });
  // Once the slide is drawn the note has its new shape, and ` and after` shows that the caret came
  // through the change.
  await pageOfPdf(1).locator('canvas').first().waitFor();
  await page.keyboard.type(' and after');
  await expect.poll(() => text().first().innerText()).toBe(`Before${words} and after`);
});

test('after writing or drawing on a slide, the next words go where the user presses', async () => {
  const { page } = program;
  const memo = text().first();
  const title = page.getByPlaceholder('New note').first();
  const slide = await pageOfPdf(1).boundingBox();
  if (!slide) throw new Error('The slide is not on the screen');
  // Measured once: the presses and strokes below count on the slide staying where it is.
  const [left, top] = [slide.x + 80, slide.y + 80];
  // The empty page below its text belongs to the memo.
  const pressBelowMemo = async () => {
    const lines = await memo.boundingBox();
    if (lines) await page.mouse.click(lines.x + 40, lines.y + lines.height + 10);
  };

  await pageOfPdf(1).hover();
  await button('Text (T)').click();
  await page.locator('.annotationEditorLayer.freetextEditing').first().waitFor({ state: 'attached' });
  await page.mouse.click(left, top);
  await page.locator('.freeTextEditor .internal:focus').waitFor();
  await page.keyboard.type('On the slide');
  await pressBelowMemo();
  // The letters are also the keys of tools, as `Cursor (V)` and `Comment (C)` say. `Backspace`
  // takes the `x` away, so ` vc` at the end of the memo shows that all of these keys went to the
  // text and none to the slide.
  await page.keyboard.type(' vcx');
  await page.keyboard.press('Backspace');
  await expect.poll(() => memo.innerText()).toMatch(/ and after vc$/);
  expect(await page.locator('.freeTextEditor').innerText()).toBe('On the slide');

  await button('Draw (P)').click();
  await page.locator('.annotationEditorLayer.inkEditing').first().waitFor({ state: 'attached' });
  // `from` shifts the start to the right and down alike; `x` and `y` are the end on the screen.
  // With 20 the stroke begins at `left + 20`, `top + 60`.
  const draw = async (from: number, x: number, y: number) => {
    await page.mouse.move(left + from, top + 40 + from);
    await page.mouse.down();
    await page.mouse.move(x, y, { steps: 10 });
    await page.mouse.up();
  };
  // It ends on the toolbar over the slide.
  const tool = await button('Text (T)').boundingBox();
  await draw(0, (tool?.x ?? 0) + 10, (tool?.y ?? 0) + 10);
  await title.click();
  await page.keyboard.press('End');
  await page.keyboard.type(' vt');
  expect(await title.inputValue()).toBe('Seeds vt');
  // The next line begins inside the frame of the last one, and doesn't move it.
  const first = await page.locator('.inkEditor').boundingBox();
  await draw(20, left + 60, top + 100);
  await title.click();
  await expect.poll(() => page.locator('.inkEditor').count()).toBe(2);
  expect(await page.locator('.inkEditor').first().boundingBox()).toEqual(first);
  await button('Cursor (V)').click();
});

test('a picture that is dropped into the text stands there, and not on the slides as well', async () => {
  const picture = path.join(program.session.folder, 'board.png');
  writeFileSync(picture, PNG.sync.write(new PNG({ width: 30, height: 20 })));
  await dropFiles(text().first().getByText('Before'), [picture]);
  await text().first().locator('img').waitFor();
  // The helper's refusal is the proof that the slide takes no files; the count below shows that
  // the drop into the text left no picture there either.
  await expect(dropFiles(pageOfPdf(1), [picture])).rejects.toThrow('Nobody takes files there');
  expect(await program.page.locator('.stampEditor').count()).toBe(0);
});
