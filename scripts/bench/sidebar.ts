/*
 * Finds the longest frame while a list of ten thousand notes is scrolled with the wheel, beside
 * the longest one while the window rests. After the library and the program are ready,
 * measureScrolling alternates a second of rest with sixty turns of the wheel, seven times, and
 * prints the medians. scrolledBy proves in each run that the wheel moved something.
 */
import type { Page } from 'playwright-core';
import { type Program, startProgram } from '../../tests/program.ts';
import { longestFrame } from '../frame-times.ts';
import { makeLibrary } from '../library.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const RUNS = 7;
const WHEEL_TURNS = 60;
/** As a quick hand turns the wheel: every row is another one in each frame. */
const PIXELS_A_TURN = 600;

/** How the sidebar scrolls with many notes. */
export const measure: Benchmark = async ({ session, print }) => {
  await makeLibrary(session, 'scrolling', NOTES);
  const program = await startProgram(session, { env: { ORVO_DEV_PROFILE: 'scrolling' } });
  await program.page.getByRole('treeitem').first().waitFor();
  await measureScrolling(program, print);
  await program.quit();
};

async function measureScrolling({ page }: Program, print: Parameters<Benchmark>[0]['print']): Promise<void> {
  // The wheel acts on what lies under the pointer, so it has to be over the list first.
  await page.mouse.move(120, 300);
  const atRest: number[] = [];
  const scrolling: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    atRest.push(await longestFrame(page, () => page.waitForTimeout(1000)));
    const scroll = async () => {
      for (let turn = 0; turn < WHEEL_TURNS; turn++) {
        // Even runs go down and odd ones back up, each by up to 60 × 600 = 36 000 pixels.
        await page.mouse.wheel(0, run % 2 ? -PIXELS_A_TURN : PIXELS_A_TURN);
        await page.waitForTimeout(12);
      }
    };
    const before = await scrolledBy(page);
    scrolling.push(await longestFrame(page, scroll));
    // A list that stands still draws no new rows, and its short frames would look like a good
    // result.
    if ((await scrolledBy(page)) === before) throw new Error('The tree did not scroll');
  }
  print({
    name: 'Scrolling the list of notes',
    means: `The longest time for which the picture stands still, with ${NOTES} notes`,
    value: median(scrolling),
    unit: 'ms',
    beside: { what: 'while nothing happens', value: median(atRest) },
    atMost: 50,
  });
}

function scrolledBy(page: Page): Promise<number> {
  return page
    .getByRole('tree')
    .first()
    .evaluate((tree) => {
      // Either the tree or an element around it may be the one that scrolls; the sum changes in
      // both cases.
      let sum = 0;
      for (let element: Element | null = tree; element; element = element.parentElement)
        sum += element.scrollTop;
      return sum;
    });
}
