import path from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { createUuidV7 } from '#main/sync/row-id.ts';
import { type Program, startProgram } from '../../tests/program.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { type Benchmark, median } from './benchmark.ts';

const NOTES = 10_000;
const RUNS = 5;
const WHEEL_TURNS = 150;
/** As a quick hand turns the wheel: every row is another one in each frame. */
const PIXELS_A_TURN = 600;

/** The sidebar with many notes: how soon it is drawn, and how it scrolls. */
export const measure: Benchmark = async ({ session, print }) => {
  // The first start makes the database.
  const first = await startProgram(session);
  const database = path.join(first.userData, 'data', 'database', 'lecture_notes.db');
  await first.quit();
  fill(database);

  const { timeToWindow, startChromium, stop } = await watchFirstWindow(session);
  const trees: number[] = [];
  const empty: number[] = [];
  for (let run = 0; run <= RUNS; run++) {
    const chromium = await timeToWindow(startChromium);
    await end(chromium.child);
    const startedAt = Date.now();
    const program = await startProgram(session);
    const drawnAt = await treeDrawnAt(program);
    if (run === RUNS) await measureScrolling(program, print);
    await program.quit();
    // Both make their profiles and fill their caches in the first run.
    if (run === 0) continue;
    empty.push(chromium.time);
    trees.push(drawnAt - startedAt);
  }
  stop();
  print(`Start to the drawn tree of ${NOTES} notes`, median(trees), 'ms');
  print('  beside an empty Chromium window (1.6 or less)', median(trees) / median(empty), '×');
};

/** By the system's clock. */
async function treeDrawnAt({ page }: Program): Promise<number> {
  const mark = await page.waitForFunction(() => {
    const [drawn] = performance.getEntriesByName('notes-drawn');
    return drawn && performance.timeOrigin + drawn.startTime;
  });
  return (await mark.jsonValue()) as number;
}

async function measureScrolling({ page }: Program, print: Parameters<Benchmark>[0]['print']): Promise<void> {
  const longestFrames = async (act: () => Promise<void>) => {
    await page.evaluate(() => {
      const frames: number[] = [];
      let last = performance.now();
      const next = (now: number) => {
        frames.push(now - last);
        last = now;
        requestAnimationFrame(next);
      };
      requestAnimationFrame(next);
      Object.assign(window, { frames });
    });
    await act();
    return page.evaluate(() => Math.max(...(window as unknown as { frames: number[] }).frames.slice(1)));
  };
  await page.mouse.move(120, 300);
  const atRest = await longestFrames(() => page.waitForTimeout(2000));
  const scrolling = await longestFrames(async () => {
    for (let turn = 0; turn < WHEEL_TURNS; turn++) {
      await page.mouse.wheel(0, PIXELS_A_TURN);
      await page.waitForTimeout(12);
    }
  });
  print(`Longest frame while the tree of ${NOTES} notes scrolls (50 or less)`, scrolling, 'ms');
  print('  while nothing happens', atRest, 'ms');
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
