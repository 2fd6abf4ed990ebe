/*
 * Works the two trees of the sidebar, folders and notes, with mouse and keyboard, and compares the
 * rows in the order they are drawn. The tests share one running program and build on each other:
 * the second expects the folders, the notes and the sorting by name that the first leaves behind,
 * so they must run in this order. Helpers act on the page, and `vi.waitFor` repeats the checks
 * until the tree has caught up.
 */
import type { Locator } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ isShared: true });

/** The home screen beside it shows the same notes. */
const sidebar = () => program.page.getByRole('complementary');
const row = (name: string) => program.page.getByRole('treeitem', { name, exact: true });
const tree = (name: 'Folders' | 'Notes') => program.page.getByRole('tree', { name, exact: true });

/**
 * `evaluateAll` doesn't wait for rows and gives an empty list when there are none, so `expectRows`
 * asks again until the names fit.
 */
const namesIn = (list: Locator) =>
  list.getByRole('treeitem').evaluateAll((rows) => rows.map((one) => one.getAttribute('aria-label')));
/**
 * Compares the whole list with its order, so a row too many fails as surely as one in the wrong
 * place.
 */
const expectRows = (name: 'Folders' | 'Notes', names: string[]) =>
  vi.waitFor(async () => expect(await namesIn(tree(name))).toEqual(names));

async function addFolder(name: string): Promise<void> {
  const { page } = program;
  await sidebar().getByRole('heading', { name: 'Folders' }).hover();
  await page.getByRole('button', { name: 'New folder' }).click();
  await page.getByPlaceholder('Folder name').fill(name);
  await page.keyboard.press('Enter');
  // The next step may start once the folder has its row, so two folders made in a row don't get in
  // each other's way.
  await row(name).waitFor();
}

/** As a hand does it: a press, a way, a release. */
async function drag(from: Locator, to: Locator): Promise<void> {
  const { mouse } = program.page;
  const centre = async (target: Locator) => {
    // An element that isn't visible has no box. Throwing here stops the drag before the mouse goes
    // to a wrong place.
    const box = await target.boundingBox();
    if (!box) throw new Error('Nothing to drag there');
    return [box.x + box.width / 2, box.y + box.height / 2] as const;
  };
  await mouse.move(...(await centre(from)));
  await mouse.down();
  const [x, y] = await centre(from);
  // A short first move, 8 across and 12 down, about 14 pixels in three steps, lets the program see
  // a drag before the pointer heads for its target.
  await mouse.move(x + 8, y + 12, { steps: 3 });
  // What takes the drop may have moved: a place for the top level appears while something is dragged.
  await mouse.move(...(await centre(to)), { steps: 8 });
  // The target is measured once more, since it can shift during the long move. The release then
  // happens over its present place.
  await mouse.move(...(await centre(to)));
  await mouse.up();
}

async function listByName(): Promise<void> {
  const { page } = program;
  await page.getByRole('button', { name: 'Hide notes' }).hover();
  await sidebar().getByRole('button', { name: 'List options' }).click();
  // Keys pressed before the menu is open would go to something else.
  await program.menuIsOpen();
  // These keys rely on the layout of the menu: up to the entry for sorting, right into its
  // submenu, and Enter on the entry reached there. The stored value below shows whether it was the
  // right one.
  for (const key of ['ArrowUp', 'ArrowRight', 'Enter']) await page.keyboard.press(key);
  const order = () => page.evaluate(() => localStorage.getItem('sidebar-sort-option'));
  await vi.waitFor(async () => expect(await order()).toBe('alphabetical'));
}

test('folders and notes are made, named, moved, listed, deleted and brought back', async () => {
  const { page } = program;

  await addFolder('Physics');
  await addFolder('Archive');
  // Made in the other order, so the folders are sorted by name and not by their age.
  await expectRows('Folders', ['Archive', 'Physics']);
  await page.evaluate(async () => {
    for (const [title, date] of [
      ['Week 2', '2026-03-02'],
      ['Week 10', '2026-03-09'],
      ['Apples', '2026-03-09'],
    ] as const) {
      const note = await window.api.lectureNotes.create({ title, lecture_date: date });
      await window.api.noteComponents.create({
        note_id: note.id,
        component_type: 'memo',
        title: 'memo',
        content_text: `What was said about ${title}`,
      });
    }
  });

  // By day at first, newest day first; then by name, numbers by their value.
  await expectRows('Notes', ['Apples', 'Week 10', 'Week 2']);
  await listByName();
  await expectRows('Notes', ['Apples', 'Week 2', 'Week 10']);

  // Renamed from the menu of its row.
  await row('Apples').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  // Letters typed before the field has the focus would be lost. They also have to replace the old
  // name, as the row must read 'Zebras' and not a mix of both.
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => document.activeElement?.tagName)).toBe('INPUT'),
  );
  await page.keyboard.type('Zebras');
  await page.keyboard.press('Enter');
  await expectRows('Notes', ['Week 2', 'Week 10', 'Zebras']);

  // Into a folder, and out again.
  await drag(row('Week 2'), row('Physics'));
  await expectRows('Notes', ['Week 10', 'Zebras']);
  // The arrow opens the folder. Its note then counts as a row of the folder tree, right after
  // 'Physics'.
  await row('Physics').press('ArrowRight');
  await expectRows('Folders', ['Archive', 'Physics', 'Week 2']);
  await drag(row('Week 2'), page.getByText('Drop here to move out of the folder'));
  await expectRows('Notes', ['Week 2', 'Week 10', 'Zebras']);

  // Deleted by key, and brought back from the settings.
  await row('Zebras').click();
  // Puts the keyboard on the row again after the click, so that Delete means the note and not its
  // text.
  await row('Zebras').focus();
  await page.keyboard.press('Delete');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expectRows('Notes', ['Week 2', 'Week 10']);
  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'About' }).click();
  await page.getByRole('button', { name: 'Show' }).click();
  await page.getByRole('listitem', { name: 'Zebras' }).getByRole('button', { name: 'Restore' }).click();
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
  await expectRows('Notes', ['Week 2', 'Week 10', 'Zebras']);
});

test('the keyboard reaches every row of a long tree', async () => {
  const { page } = program;
  await page.evaluate(async () => {
    const { id } = await window.api.folders.create({ name: 'Long' });
    const title = (index: number) => `Note ${index}`;
    // Far more rows than fit on the screen, so a part of the tree has to stay undrawn.
    for (let index = 1; index <= 150; index++) {
      await window.api.lectureNotes.create({
        title: title(index),
        lecture_date: '2026-01-01',
        folder_id: id,
      });
    }
  });
  await row('Long').focus();
  await page.keyboard.press('ArrowRight');
  await row('Note 1').waitFor();
  // Only what can be seen is drawn, but the way goes on.
  expect(await row('Note 150').count()).toBe(0);
  // End leaves the folder tree behind and goes to the last row of the notes, so both trees are one
  // way for the keyboard.
  await page.keyboard.press('End');
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Zebras'),
  );
  // From 'Zebras' the steps lead over 'Week 10' and 'Week 2' to 'Physics', back across the border
  // between the trees.
  for (let step = 0; step < 3; step++) await page.keyboard.press('ArrowUp');
  await vi.waitFor(async () =>
    expect(
      await page.evaluate(() => {
        const { ariaLabel, ariaLevel, ariaPosInSet, ariaSetSize } = document.activeElement as Element;
        // The position has to count the siblings and not the drawn rows: 'Physics' is third of
        // 'Archive', 'Long' and 'Physics', all on level 1, whatever the 150 notes in between.
        return [ariaLabel, ariaLevel, ariaPosInSet, ariaSetSize];
      }),
    ).toEqual(['Physics', '1', '3', '3']),
  );
  // One step up from 'Physics' is the last note in the open folder 'Long'. It wasn't drawn at
  // first, and Enter must still open it.
  await page.keyboard.press('ArrowUp');
  await page.keyboard.press('Enter');
  await vi.waitFor(async () => expect(await row('Note 150').getAttribute('aria-selected')).toBe('true'));
});

test('a name being typed outlives another one, and a dialog gives the keyboard back', async () => {
  const { page } = program;
  // Returns once the focused field holds the old name, so that what is typed next goes into the
  // right field.
  const rename = async (name: string) => {
    await row(name).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Rename' }).click();
    await vi.waitFor(async () =>
      expect(await page.evaluate(() => (document.activeElement as HTMLInputElement).value)).toBe(name),
    );
  };
  await page.evaluate(async () => {
    for (const title of ['First', 'Second']) {
      await window.api.lectureNotes.create({ title, lecture_date: '2026-06-01' });
    }
  });
  await rename('First');
  await page.keyboard.type('First of all');
  // 'First of all' was never confirmed with Enter. Starting to rename another row must keep it.
  await rename('Second');
  await row('First of all').waitFor();
  // Escape gives up the second rename and returns the focus to its row, which is why Delete then
  // asks about 'Second'.
  await page.keyboard.press('Escape');

  await page.keyboard.press('Delete');
  await page.getByRole('alertdialog').waitFor();
  await page.keyboard.press('Escape');
  await vi.waitFor(async () =>
    expect(await page.evaluate(() => document.activeElement?.getAttribute('aria-label'))).toBe('Second'),
  );
});
