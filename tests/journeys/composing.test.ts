/*
 * Checks that text written with an input method survives what happens around it: a change of
 * slide, edits from elsewhere, the end of the program and a field that opens under the cursor.
 * Compositions are sent over the browser's debugging protocol, where a syllable can be left open
 * for as long as a test needs. Each test writes a little, disturbs the open syllable and then
 * compares the text of the visible editor or focused field.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import type { CDPSession } from 'playwright-core';
import { expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { dropFiles } from '#tests/drop-files.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram();

const button = (name: string) => program.page.getByRole('button', { name, exact: true });
const body = () => program.page.locator('[data-slate-editor]:visible');
const expectText = (text: string) => soon(async () => expect((await body().innerText()).trim()).toBe(text));

/** Writes as an input method does: the last syllable of each text stays open until the next one begins. */
async function inputMethod() {
  // Playwright's own keyboard has no way to hold a composition open, so the protocol is used
  // directly. compose shows or replaces the open syllable with the cursor behind it, and commit
  // makes it final.
  const keyboard: CDPSession = await program.page.context().newCDPSession(program.page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  const commit = (text: string) => keyboard.send('Input.insertText', { text });
  return { keyboard, compose, commit };
}

async function newNote(title: string): Promise<void> {
  const { page } = program;
  await button('New note').first().click();
  await page.getByPlaceholder('New note').waitFor();
  await page.keyboard.type(`${title}\n`);
  // The line break after the title moves on to the text. Typing before the editor has the focus
  // would go astray.
  await page.locator('[data-slate-editor]:focus').waitFor();
}

test('a syllable that is being composed stays in the memo of its slide, and the next one goes to the next slide', async () => {
  const { page } = program;
  const file = path.join(program.session.folder, 'Plants.pdf');
  writeFileSync(file, makePdf(['The leaf', 'The roots', 'The light']));
  await button('Upload PDF').click();
  await dropFiles(page.getByText('Drop a PDF here'), [file]);
  await button('Slide memos').click();
  await body().click();
  const { compose, commit } = await inputMethod();
  const scrollTo = async (slide: number, by: number) => {
    await page.locator('.orvo-pdf-area').hover();
    await page.mouse.wheel(0, by);
    // The label changes with the slide, so waiting for it makes sure that the next syllable is
    // meant for the new memo.
    await page.getByText(`Memo for slide ${slide}`).waitFor();
  };
  await compose('나');
  await commit('나');
  await compose('무');
  // "무" is never committed. Scrolling away has to finish it in the memo of slide 1, and not carry
  // it to slide 2.
  await scrollTo(2, 700);
  await compose('뿌');
  await commit('뿌');
  await compose('리');
  await scrollTo(1, -3000);
  await expectText('나무');
  await scrollTo(2, 700);
  await expectText('뿌리');
});

test('syllables stay in their place while others write in the same paragraph', async () => {
  const { page } = program;
  await newNote('Song');
  const { compose, commit } = await inputMethod();
  // Writes in front of the stored text through the API, past the editor, and hands back the
  // version it has read. An error makes soon repeat the whole step with freshly read text.
  const writeBefore = (words: string) =>
    soon(() =>
      page.evaluate(async (added) => {
        const { lectureNotes, noteComponents } = window.api;
        const [note] = await lectureNotes.getAll();
        const [text] = await noteComponents.getByNoteId(note?.id ?? '');
        const { markdown, updated_hlc } = await noteComponents.getMarkdown(text?.id ?? '');
        // Typed text reaches the storage with a delay; until then there is nothing to write in
        // front of.
        if (!markdown.includes('Song')) throw new Error('It is not stored yet');
        await noteComponents.writeMarkdown(text?.id ?? '', `${added}${markdown}`, updated_hlc);
      }, words),
    );
  await page.keyboard.type('Song: ');
  const syllables = '동해물과';
  for (const [index, syllable] of [...syllables].entries()) {
    await compose(syllable);
    // More than what is composed, so that the text has places which the page doesn't.
    for (const _ of '12') await writeBefore(`${index}`);
    // The same syllable is composed once more after its place in the paragraph has moved, and must
    // replace the open one rather than appear twice.
    await compose(syllable);
    await commit(syllable);
  }
  // Each round puts its number in front twice: 00, then 1100, then 221100, then 33221100. The
  // syllables must still stand together behind "Song: ".
  await expectText(`33221100Song: ${syllables}`);
});

test('what is being composed is stored when Orvo ends', async () => {
  const { page } = program;
  await newNote('End');
  const { compose, commit } = await inputMethod();
  await commit('산');
  await compose('이');
  // The signal comes while "이" is still open, so the program has to store it on its way out.
  process.kill(program.pid, 'SIGTERM');
  await program.ended;
  await program.start();
  await program.page.getByRole('treeitem', { name: 'End' }).click();
  await expectText('산이');
  // The text was read in a new page, so it came from the storage and not from the old window.
  expect(page).not.toBe(program.page);
});

test('the input method writes on in the field that a typed sign opens', async () => {
  const { page } = program;
  await newNote('Signs');
  const { keyboard, compose, commit } = await inputMethod();
  const press = (key: string) => keyboard.send('Input.dispatchKeyEvent', { type: 'keyDown', text: key, key });
  const focused = (field: string) =>
    soon(async () => expect(await page.locator(`${field}:focus`).inputValue()).toBe('표식'));
  // Without waiting in between, as quick fingers do.
  await Promise.all([press('/'), compose('표')]);
  await commit('표');
  await compose('식');
  await commit('식');
  await focused('input');
  await page.keyboard.press('Escape');
  // Escape closes the field, and what was written there stays in the note behind its slash.
  await expectText('/표식');
  await newNote('Formula');
  // Two dollar signs open a formula, whose field is a textarea. The syllable that follows at once
  // must land in it.
  await Promise.all([press('$'), press('$'), compose('표')]);
  await commit('표');
  await compose('식');
  await commit('식');
  await focused('textarea');
});
