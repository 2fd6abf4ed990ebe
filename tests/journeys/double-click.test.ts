/*
 * Checks that the second press of a slow double click does no harm to what the first one has
 * opened. The presses are sent singly, with a wait for the dialog between them, first for the
 * settings and then for an automation saved beforehand. The last part double-clicks without that
 * wait and counts the notes.
 */
import { expect, test } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram({ cloud: true });

test('who opens everything by a double click finds it open, and makes one note', async () => {
  const { page } = program;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first();
  const dialog = (name: string) => page.getByRole('dialog', { name, exact: true });
  /** As a hand does it: the second press comes when what the first one has opened is there. */
  const doubleClick = async (name: string, opened: string) => {
    // Measured before the first press, as the dialog may cover the button afterwards. A box at 100
    // that is 40 wide is pressed at 120.
    const { x, y, width, height } = (await button(name).boundingBox()) ?? expect.fail(`No button ${name}`);
    await page.mouse.move(x + width / 2, y + height / 2);
    await page.mouse.down({ clickCount: 1 });
    await page.mouse.up({ clickCount: 1 });
    await dialog(opened).waitFor();
    // The count of 2 makes the browser treat this as the second half of a double click, though
    // something else may lie under the pointer by now.
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  };
  await program.signIn();
  await page.evaluate(() =>
    window.api.automations.save({
      name: 'Ask',
      trigger: 'summary.saved',
      enabled: true,
      program: {
        steps: [
          {
            kind: 'ai',
            id: 's1',
            label: 'Ask',
            gives: 'questions',
            instruction: 'List them',
            output: 'list',
          },
        ],
      },
    }),
  );

  await doubleClick('Settings', 'Settings');
  await page.getByRole('button', { name: 'Automations', exact: true }).click();
  // It grows out of the button, on a busy computer for long.
  const browser = await page.context().newCDPSession(page);
  await browser.send('Animation.enable');
  // At a tenth of the speed an animation of 200 ms lasts 2 s, so the presses that follow fall into
  // it.
  await browser.send('Animation.setPlaybackRate', { playbackRate: 0.1 });
  await doubleClick('Ask', 'Ask');
  // This click lands beside the dialog while it is still growing, and must not close it.
  await page.mouse.click(5, 5);
  await browser.send('Animation.setPlaybackRate', { playbackRate: 1 });
  await page.waitForFunction(() => !document.documentElement.matches(':active-view-transition'));
  // isVisible doesn't wait, so a dialog that closes late would still pass without this pause.
  await page.waitForTimeout(500);
  expect(await dialog('Ask').isVisible()).toBe(true);

  // One click beside it closes it as ever.
  await page.mouse.click(5, 5);
  await dialog('Ask').waitFor({ state: 'detached' });
  await page.keyboard.press('Escape');
  await dialog('Settings').waitFor({ state: 'detached' });

  await button('New note').dblclick({ delay: 100 });
  // count doesn't wait either: a second note gets a second to turn up before the notes are
  // counted.
  await page.waitForTimeout(1000);
  expect(await page.getByRole('treeitem', { name: 'New note' }).count()).toBe(1);
});
