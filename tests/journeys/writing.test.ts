/*
 * Drives the whole program from outside, with real keys and clicks, to show that written text
 * reaches the right note and survives quitting, closing, killing and a disk without room. The
 * tests share one `program` and one X11 connection, which serves to close the window. A restart
 * brings a new page, so the small helpers ask for `program.page` on each call, while a `page`
 * taken at the start of a test is good only until the program ends. What shows up with a delay is
 * checked through `soon`, which tries again until the expectation holds.
 */
import { execFileSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { closeAndAnswer } from '#tests/closing-question.ts';
import { startHands } from '#tests/hands.ts';
import { soon, withProgram } from '#tests/with-program.ts';

const program = withProgram();
let x: X11;

beforeAll(async () => {
  x = await connectX11();
});
// If connecting failed, `x` is still undefined here, and the question mark keeps a second error
// from hiding the first.
afterAll(() => x?.close());

/** Closes the window as a click on its cross does. Without a tray to live in, Orvo ends then. */
async function closeWindow(): Promise<void> {
  const [window = 0] = await x.numbers(x.root, '_NET_CLIENT_LIST');
  await x.askWindowManager(window, '_NET_CLOSE_WINDOW', []);
  // Waiting for the end matters as much as the code 0: the tests start the program again right
  // after this.
  expect(await program.ended).toBe(0);
}

/**
 * Without `exact`, "Closed" would also find "Closed at once", since names otherwise match by part.
 */
const row = (name: string) => program.page.getByRole('treeitem', { name, exact: true });
const title = () => program.page.getByRole('textbox', { name: 'Title' });
const body = () => program.page.locator('[data-slate-editor]');

/** The lines of the note as they are read on the screen. */
const lines = () =>
  body()
    .locator('[data-slate-node="element"]:not(:has([data-slate-node="element"]))')
    .evaluateAll((blocks) => blocks.map((block) => (block.textContent ?? '').replaceAll('\uFEFF', '')));
/**
 * An empty note is `['']`, not `[]`: its one block remains, and the invisible filler in it is
 * taken out.
 */
const expectLines = (expected: string[]) => soon(async () => expect(await lines()).toEqual(expected));

const isFocused = (field: Locator) => field.evaluate((element) => element === document.activeElement);
const focused = (field: Locator) => soon(async () => expect(await isFocused(field)).toBe(true));

/** Makes a note and leaves the caret in its body. */
async function newNote(name: string): Promise<void> {
  const { page } = program;
  await page.getByRole('button', { name: 'New note' }).first().click();
  // Keys go to whatever has the focus, so typing has to wait for the field; otherwise the first
  // letters could land elsewhere.
  await focused(title());
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
  await focused(body());
}

test('a first day by the keyboard: write, find, replace, undo, and read it all the next day', async () => {
  const { page } = program;
  await page.getByRole('heading', { name: 'Take your first note' }).waitFor();
  // Each try presses Tab once more, so the number of stops before the button doesn't matter.
  await soon(async () => {
    await page.keyboard.press('Tab');
    expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('New note');
  });
  await page.keyboard.press('Enter');
  await focused(title());
  await page.keyboard.type('Vectors');
  await page.keyboard.press('Enter');
  // The marks at the start of lines turn into formatting and vanish from the text. The second
  // Enter in a row ends the list and leaves no empty line behind, hence four lines in `written`.
  await page.keyboard.type('## Plan\n- read the book\nask about the exam\n\nThe rest is for the weekend.');
  const written = ['Plan', 'read the book', 'ask about the exam', 'The rest is for the weekend.'];
  await expectLines(written);
  expect(await body().locator('h2').count()).toBe(1);
  await row('Vectors').waitFor();

  await page.keyboard.press('Control+f');
  // Capitals show that case doesn't count: the four are "the book", "the exam", "The rest" and
  // "the weekend".
  await page.keyboard.type('THE');
  await page.getByText('1 of 4').waitFor();
  // Going back from the first match wraps around to the last one.
  await page.keyboard.press('Shift+Enter');
  await page.getByText('4 of 4').waitFor();
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await focused(page.getByPlaceholder('Replace with...'));
  await page.keyboard.type('a');
  // One Enter replaces all four, and the click on Undo below brings all four back at once.
  await page.keyboard.press('Enter');
  await expectLines(['Plan', 'read a book', 'ask about a exam', 'a rest is for a weekend.']);
  await page.getByRole('button', { name: 'Undo' }).click();
  await expectLines(written);

  // The caret goes to what was found, and writing goes on there.
  await page.keyboard.press('Escape');
  await focused(body());
  await page.keyboard.type('!');
  const improved = [...written.slice(0, 3), 'The rest is for the! weekend.'];
  await expectLines(improved);

  // Back to the empty note and forth again, step by step.
  await soon(async () => {
    // How many steps the history has is left open; each try takes one more until the text is
    // empty.
    await page.keyboard.press('Control+z');
    expect(await lines()).toEqual(['']);
  });
  await soon(async () => {
    await page.keyboard.press('Control+Shift+z');
    expect(await lines()).toEqual(improved);
  });

  // One key searches the notes and makes links of selected words, never both; and the text lets go of the keyboard.
  await page.keyboard.press('Control+k');
  await focused(page.getByPlaceholder('Search notes and actions...'));
  await page.keyboard.press('Escape');
  await focused(body());
  await page.keyboard.press('Control+End');
  // Now words are selected, while at the first Control+k there was only a caret. That alone
  // decides what the key does.
  await page.keyboard.press('Shift+Home');
  await page.keyboard.press('Control+k');
  await focused(page.getByPlaceholder('Paste link'));
  // This count doesn't wait, so it comes after the link field has the focus, when a wrongly opened
  // search would be there too.
  expect(await page.getByRole('dialog').count()).toBe(0);
  await page.keyboard.press('Escape');
  await focused(body());
  // The Escape before closed the link field; this one makes the next Tab leave the text.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Tab');
  await focused(page.getByRole('button', { name: 'Start recording' }));
  await page.keyboard.press('Shift+Tab');
  await focused(body());
  await page.keyboard.press('Shift+Tab');
  await focused(title());

  await program.quit();
  await program.start();
  await row('Vectors').click();
  await expectLines(improved);
});

test('what is typed while a new note is still being made is its title and text', async () => {
  const { page, pid } = program;
  await newNote('Open before');
  // With this process halted the note can't be finished, so the click and all the typing below
  // surely come before it.
  process.kill(pid, 'SIGSTOP');
  await page.getByRole('button', { name: 'New note' }).first().click();
  await page.keyboard.type('Early bird\n- the wor');
  process.kill(pid, 'SIGCONT');
  await soon(async () => expect(await title().inputValue()).toBe('Early bird'));
  await focused(body());
  // The last letter is typed only after the note is there. "the worm" proves that the caret stands
  // behind the early text.
  await page.keyboard.type('m');
  await expectLines(['the worm']);
  await row('Early bird').waitFor();
  await row('Open before').waitFor();
});

test('closing the window a moment after the last key loses nothing', async () => {
  const { page } = program;
  await newNote('Closed');
  await page.keyboard.type('The last word');
  // No pause before this: whatever is not yet saved has to be saved while closing.
  await closeWindow();
  await program.start();
  await row('Closed').click();
  await expectLines(['The last word']);

  await title().press('End');
  await program.page.keyboard.type(' at once');
  await closeWindow();
  await program.start();
  await row('Closed at once').waitFor();
});

test('a crash in the middle of typing costs a second of it at most', async () => {
  for (const field of ['title', 'body'] as const) {
    await newNote('');
    if (field === 'title') await title().focus();
    // Each entry holds the whole text so far and when it was typed: "0 ", then "0 1 ", then "0 1 2
    // ".
    const typed: { text: string; at: number }[] = [];
    let isRunning = true;
    const type = async () => {
      for (let text = ''; isRunning; ) {
        const next = `${typed.length} `;
        await program.page.keyboard.type(next);
        text += next;
        typed.push({ text, at: Date.now() });
      }
    };
    // The kill breaks off a key press in progress, and that error is expected.
    const typing = type().catch(() => {});
    await sleep(2500 + Math.random() * 1000);
    // Taken before the kill, so that the time the kill itself needs doesn't count as typing time.
    const killedAt = Date.now();
    await program.kill();
    isRunning = false;
    await typing;

    await program.start();
    // Asks the program for what it stored instead of reading the screen. The newest note is the
    // one whose id sorts last.
    const kept = await program.page.evaluate(async (what) => {
      const { lectureNotes, noteComponents } = window.api.forAccount(null);
      const newest = (await lectureNotes.getAll()).sort((a, b) => b.id.localeCompare(a.id))[0];
      if (what === 'title') return newest?.title;
      return JSON.stringify(await noteComponents.getByNoteId(newest?.id ?? ''));
    }, field);
    // If the kill came at 3000 ms, this is the last text typed before 2000 ms. Later text may be
    // there or not, hence `toContain` below.
    const safe = typed.findLast(({ at }) => at < killedAt - 1000)?.text;
    // Guards against a run in which hardly anything was typed, where the next check would prove
    // little.
    expect(safe?.length).toBeGreaterThan(10);
    expect(kept).toContain(safe?.trim());
  }
});

test('texts stay in their notes however quickly the user changes between them', async () => {
  const { page } = program;
  await newNote('Left');
  await newNote('Right');
  const expected = { Left: '', Right: '' };
  // Even rounds write to Left and odd ones to Right, so Left ends as "Left0 Left2 Left4 Left6
  // Left8 Left10 ", with the blank at its end.
  for (let round = 0; round < 12; round++) {
    const name = round % 2 ? 'Right' : 'Left';
    await row(name).click();
    await body().click();
    // The click puts the caret wherever it hits; only from the end do the pieces line up in order.
    await page.keyboard.press('Control+End');
    await page.keyboard.type(`${name}${round} `);
    expected[name] += `${name}${round} `;
  }
  for (const name of ['Left', 'Right'] as const) {
    await row(name).click();
    await expectLines([expected[name]]);
  }
  // So does what can be undone.
  for (const name of ['Left', 'Right'] as const) {
    await row(name).click();
    await body().click();
    // Each note must get back to empty by its own steps, after both were left and opened many
    // times.
    await soon(async () => {
      await page.keyboard.press('Control+z');
      expect(await lines()).toEqual(['']);
    });
  }
});

test('a text that cannot be saved is kept, through another note and a new page, until there is room', async () => {
  const { page, pid } = program;
  await newNote('Full');
  await page.keyboard.type('Saved');
  // Gives "Saved" time to be stored before files can no longer grow.
  await sleep(1000);
  // Only the soft limit changes. The hard one stays unlimited, so that the limit can be lifted
  // again later.
  const room = (limit: string) => execFileSync('prlimit', ['--pid', `${pid}`, `--fsize=${limit}:unlimited`]);
  room('0');
  // The dialogs must not take over that no file may grow: newer ones need some for their picture.
  const dialog = '#!/bin/sh\nulimit -S -f unlimited\nexec /usr/bin/zenity "$@"\n';
  program.session.install('zenity', dialog);
  await page.keyboard.type(' and not');
  const message = page.getByText("Couldn't save your changes.");
  await message.waitFor();
  // The first click leaves the note.
  for (const _ of [1, 2]) await row('Full').click();
  await expectLines(['Saved and not']);

  // Closing asks first, and Escape means going back.
  const hands = await startHands();
  await closeAndAnswer(x, hands, 'Escape');
  hands.leave();

  // The new page has nothing in its own memory, so the unsaved text must have been kept outside
  // it.
  await program.reload();
  await message.waitFor();
  await row('Full').click();
  await expectLines(['Saved and not']);
  room('unlimited');
  await message.waitFor({ state: 'detached' });
  // Killed rather than quit, so that nothing can be saved on the way out: the text must have been
  // stored by the time the message went.
  await program.kill();
  await program.start();
  await row('Full').click();
  await expectLines(['Saved and not']);
});
