import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type Hands, startHands } from '#tests/hands.ts';
import { withProgram } from '#tests/with-program.ts';

const program = withProgram();
let hands: Hands;

beforeAll(async () => {
  hands = await startHands();
});
afterAll(() => hands?.leave());

test('a right click on text offers to cut, copy and paste it', async () => {
  const { page } = program;
  // Two fields that stand above all else, wherever the window is.
  const [x, y] = await page.evaluate(() => {
    for (const [top, text] of [
      [0, 'lecture'],
      [40, ''],
    ] as const) {
      const field = document.createElement('input');
      field.value = text;
      field.style.cssText = `position: fixed; z-index: 99999; left: 0; top: ${top}px; width: 300px; height: 40px`;
      document.body.append(field);
    }
    return [screenX + (outerWidth - innerWidth), screenY + (outerHeight - innerHeight)];
  });
  const texts = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('body > input')].map((field) => (field as HTMLInputElement).value),
    );
  const choose = async (top: number, ...keys: string[]) => {
    await hands.click(x + 20, y + top, 3);
    await menuIsOpen();
    await hands.type(...keys);
  };
  // The menu stands beside the page's body; keys reach it once the window has the keyboard.
  const menuIsOpen = async () => {
    await page.waitForFunction(() => document.hasFocus() && document.querySelector('html > [popover]'));
    await sleep(200);
  };
  const select = () =>
    page.evaluate(() => document.querySelector<HTMLInputElement>('body > input')?.select());

  // The program's own fields take the focus as they appear; the window has to be at rest.
  await hands.click(x + 20, y + 20);
  await sleep(1000);
  await select();
  await choose(20, 'ArrowDown', 'Enter');
  await vi.waitFor(async () => expect(await texts()).toEqual(['', '']));
  // Without a selection there is only pasting and selecting.
  await choose(60, 'ArrowDown', 'Enter');
  await vi.waitFor(async () => expect(await texts()).toEqual(['', 'lecture']));

  // The keyboard has a way to the menu as well.
  await hands.type('Shift+F10');
  await menuIsOpen();
  await hands.type('ArrowUp', 'Enter');
  const selected = () => page.evaluate(() => String(getSelection()));
  await vi.waitFor(async () => expect(await selected()).toBe('lecture'));
});
