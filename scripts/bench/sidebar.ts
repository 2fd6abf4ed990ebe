import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Page } from 'playwright-core';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { type Program, startProgram } from '../../tests/program.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const RUNS = 7;
const WHEEL_TURNS = 60;
/** As a quick hand turns the wheel: every row is another one in each frame. */
const PIXELS_A_TURN = 600;

/** The sidebar with many notes: how soon it is drawn, and how it scrolls. */
export const measure: Benchmark = async ({ session, print }) => {
  // The first start makes the database.
  const first = await startProgram(session);
  const database = path.join(first.userData, 'data', 'database', 'lecture_notes.db');
  await first.quit();
  fill(database);

  const { timeToWindow, timeToTree, startChromium, startOrvo, stop } = await watchFirstWindow(session);
  const trees: number[] = [];
  const empty: number[] = [];
  for (let run = 0; run <= RUNS; run++) {
    const chromium = await timeToWindow(startChromium);
    await end(chromium.child);
    const orvo = await timeToTree(startOrvo);
    await end(orvo.child);
    // Both make their profiles and fill their caches in the first run.
    if (run === 0) continue;
    empty.push(chromium.time);
    trees.push(orvo.time);
  }
  stop();
  print(`Start to the drawn tree of ${NOTES} notes`, median(trees), 'ms');
  // Pairs, since the machine may be busier at one time than at another.
  const ratios = trees.map((tree, run) => tree / (empty[run] as number));
  print('  beside an empty Chromium window (1.6 or less)', median(ratios), '×');
  print('  in the calmest pair', Math.min(...ratios), '×');

  const program = await startProgram(session);
  await program.page.getByRole('treeitem').first().waitFor();
  await measureScrolling(program, print);
  await program.quit();
};

async function measureScrolling({ page }: Program, print: Parameters<Benchmark>[0]['print']): Promise<void> {
  const longestFrames = async (act: () => Promise<void>) => {
    await page.evaluate(() => {
      const frameTimes: number[] = [];
      let last = performance.now();
      const next = (now: number) => {
        frameTimes.push(now - last);
        last = now;
        requestAnimationFrame(next);
      };
      requestAnimationFrame(next);
      Object.assign(window, { frameTimes });
    });
    await act();
    const times = await page.evaluate(() => (window as unknown as { frameTimes: number[] }).frameTimes);
    return Math.max(...times.slice(1));
  };
  await page.mouse.move(120, 300);
  const atRest: number[] = [];
  const scrolling: number[] = [];
  for (let run = 0; run < RUNS; run++) {
    atRest.push(await longestFrames(() => page.waitForTimeout(1000)));
    const scroll = async () => {
      for (let turn = 0; turn < WHEEL_TURNS; turn++) {
        await page.mouse.wheel(0, run % 2 ? -PIXELS_A_TURN : PIXELS_A_TURN);
        await page.waitForTimeout(12);
      }
    };
    const before = await scrolledBy(page);
    scrolling.push(await longestFrames(scroll));
    if ((await scrolledBy(page)) === before) throw new Error('The tree did not scroll');
  }
  print(`Longest frame while the tree of ${NOTES} notes scrolls (50 or less)`, median(scrolling), 'ms');
  print('  in the calmest run', Math.min(...scrolling), 'ms');
  print('  while nothing happens', median(atRest), 'ms');
}

function scrolledBy(page: Page): Promise<number> {
  return page
    .getByRole('tree')
    .first()
    .evaluate((tree) => {
      let sum = 0;
      for (let element: Element | null = tree; element; element = element.parentElement)
        sum += element.scrollTop;
      return sum;
    });
}

function fill(file: string): void {
  const database = new DatabaseSync(file);
  const addFolder = database.prepare(
    "INSERT INTO folders (id, name, path, color_hue) VALUES (?, ?, '/', 250)",
  );
  const addNote = database.prepare(
    'INSERT INTO lecture_notes (id, folder_id, title, lecture_date) VALUES (?, ?, ?, ?)',
  );
  database.exec('BEGIN');
  let folderId = '';
  for (let note = 0; note < NOTES; note++) {
    if (note % 40 === 0) {
      folderId = createUuidV7();
      addFolder.run(folderId, `Course ${note / 40}`);
    }
    const day = new Date(Date.UTC(2026, 0, 1) - Math.floor(note / 8) * 86_400_000).toISOString().slice(0, 10);
    addNote.run(createUuidV7(), note % 4 === 0 ? folderId : null, `Lecture ${note} and what came of it`, day);
  }
  database.exec('COMMIT');
  database.close();
}
