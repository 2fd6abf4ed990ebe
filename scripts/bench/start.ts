import { setTimeout as sleep } from 'node:timers/promises';
import { joinCore } from '../core.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { makeLibrary } from '../library.ts';
import { memoryOf, processorTimeOf, processTree } from '../process-tree.ts';
import { type Benchmark, median } from './benchmark.ts';

const RUNS = 9;
const SIZES = [10_000, 100_000];
/** For as long the browser and the core still tidy up their memory after the start, which isn't idle yet. */
const SETTLE_MS = 45_000;
const IDLE_MS = 10_000;

/**
 * From `npm start` until the tree of notes is drawn, beside a bare Chromium until it has drawn one page with one script
 * from a server on this machine. Then what Orvo takes while nothing happens, its browser included.
 */
export const measure: Benchmark = async ({ session, print }) => {
  const { timeToTree, timeToPage, startOrvo, startChromium, stop } = await watchFirstWindow(session);
  // As a first start leaves it to the next ones.
  await joinCore();
  for (const notes of SIZES) await makeLibrary(session, `${notes}`, notes);

  const pages: number[] = [];
  const trees = new Map(SIZES.map((notes) => [notes, [] as number[]]));
  // In turns, since the machine may be busier at one time than at another.
  for (let run = 0; run <= RUNS; run++) {
    const page = await timeToPage(startChromium);
    await end(page.child);
    // All make their profiles and fill their caches in the first run.
    if (run > 0) pages.push(page.time);
    for (const [notes, times] of trees) {
      const tree = await timeToTree(startOrvo(`${notes}`));
      await end(tree.child);
      if (run > 0) times.push(tree.time);
    }
  }
  print('A bare Chromium, to the drawn page', median(pages), 'ms');
  for (const [notes, times] of trees) {
    const ratios = times.map((time, run) => time / (pages[run] as number));
    const target = notes === SIZES[0] ? ' (1.3 or less)' : '';
    print(`npm start to the drawn tree of ${notes} notes`, median(times), 'ms');
    print(`  beside the bare Chromium${target}`, median(ratios), '×');
    print('  in the calmest pair', Math.min(...ratios), '×');
  }

  const bare = await timeToPage(startChromium);
  await sleep(SETTLE_MS);
  print('Memory of a bare Chromium with one page', memoryOf(processTree(bare.child.pid as number)), 'MB');
  await end(bare.child);
  for (const notes of SIZES) {
    const { child } = await timeToTree(startOrvo(`${notes}`));
    await sleep(SETTLE_MS);
    const processes = processTree(child.pid as number);
    const before = processorTimeOf(processes);
    await sleep(IDLE_MS);
    const busy = processorTimeOf(processes) - before;
    print(`Memory of all processes while idle, ${notes} notes`, memoryOf(processes), 'MB');
    print('  processor time meanwhile', (busy / IDLE_MS) * 100, '%');
    await end(child);
  }
  stop();
};
