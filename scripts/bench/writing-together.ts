/*
 * Measures typing in two windows that have the same note of 2000 blocks open, and how long a
 * letter takes to reach the other window. Each window gets its cursor in a line of its own and an
 * observer on the line of the other. Both then type 100 letters at once, and the n-th key press in
 * one is paired with the n-th letter seen in the other. Afterwards both type into bare fields,
 * again at once, so the comparison is made under the same double load.
 */
import type { Page } from 'playwright-core';
import { startProgram } from '../../tests/program.ts';
import { addBareField, timeKeys } from '../key-times.ts';
import { type Benchmark, median, percentile } from './benchmark.ts';
import { addNote } from './writing.ts';

const BLOCKS = 2000;
const LETTERS = Array.from({ length: 100 }, () => 'n');

/** Two windows write in one long note at the same time, each in a line of its own. */
export const measure: Benchmark = async ({ session, print }) => {
  const program = await startProgram(session, { entry: 'scripts/two-windows.ts' });
  const notes = () => program.pages().filter((page) => page.url().startsWith('http://orvo.localhost'));
  while (notes().length < 2) await new Promise((resolve) => setTimeout(resolve, 100));
  await addNote(program.page, 'Together', BLOCKS);
  const pages = notes();
  for (const [index, page] of pages.entries()) {
    // Only one window can have the desktop's focus, and both shall write.
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('Emulation.setFocusEmulationEnabled', { enabled: true });
    await page.getByRole('treeitem', { name: 'Together', exact: true }).click();
    await page
      .locator('[data-slate-editor] [data-slate-node="element"]')
      .nth(index + 1)
      .click();
    await page.keyboard.press('End');
    // Window 0 writes in element 1 and watches element 2; window 1 does the reverse. The End key
    // is pressed before this call, so it isn't recorded as a typed letter.
    await watchLetters(page, 2 - index);
  }
  const write = async () => (await Promise.all(pages.map((page) => timeKeys(page, LETTERS)))).flat();
  const keys = await write();
  // Has to come before the typing in the bare fields, since the key listeners stay on and would
  // add those presses to `typed`.
  const [one, other] = (await Promise.all(pages.map(takeLetters))) as [Letters, Letters];
  // A letter that the other window hasn't shown by now counts as an infinite delay, so it pushes
  // the figures up instead of dropping out or turning them into NaN.
  const delays = [
    ...one.typed.map((time, index) => (other.seen[index] ?? Number.POSITIVE_INFINITY) - time),
    ...other.typed.map((time, index) => (one.seen[index] ?? Number.POSITIVE_INFINITY) - time),
  ];

  for (const page of pages) {
    await addBareField(page);
    await page.locator('#bare-field').click();
  }
  const fields = await write();
  print({
    name: 'Typing while another one types',
    means: `From a key press until its letter is drawn, with two windows in the same ${BLOCKS} paragraphs`,
    value: median(keys),
    unit: 'ms',
    beside: { what: 'a bare text field in each', value: median(fields) },
    atMost: 16,
  });
  print({
    name: '  until the other one sees it',
    means: 'From that key press until the letter is drawn in the other window',
    value: median(delays),
    unit: 'ms',
    atMost: 100,
  });
  print({
    name: '  the slowest letters',
    means: 'One letter in twenty takes this long or longer',
    value: percentile(delays, 0.95),
    unit: 'ms',
  });
  await program.quit();
};

/** By the clock that both windows share. */
interface Letters {
  typed: number[];
  /** Those of the other window. */
  seen: number[];
}

function watchLetters(page: Page, theirLine: number): Promise<void> {
  return page.evaluate((index) => {
    const letters: Letters = { typed: [], seen: [] };
    // Event stamps and `performance.now()` count from each window's own start. Adding `timeOrigin`
    // makes them comparable: a press at 1000 + 50 and a sight at 1020 + 45 are 15 ms apart.
    const now = (time = performance.now()) => performance.timeOrigin + time;
    addEventListener('keydown', ({ timeStamp }) => letters.typed.push(now(timeStamp)), true);
    const line = () =>
      document.querySelectorAll('[data-slate-editor] [data-slate-node="element"]')[index]?.textContent ?? '';
    const before = line().length;
    new MutationObserver(() => {
      // One callback may cover several letters. If the line has grown by three and one time is
      // stored, two more are added with the same time, so that positions still match the key
      // presses.
      while (letters.seen.length < line().length - before) letters.seen.push(now());
    }).observe(document.querySelector('[data-slate-editor]') as Element, {
      childList: true,
      characterData: true,
      subtree: true,
    });
    Object.assign(window, { letters });
  }, theirLine);
}

const takeLetters = (page: Page) =>
  page.evaluate(() => {
    const { letters } = window as unknown as { letters: Letters };
    return { typed: [...letters.typed], seen: [...letters.seen] };
  });
