import { setTimeout as sleep } from 'node:timers/promises';
import { joinCore } from '../core.ts';
import { end, watchFirstWindow } from '../first-window.ts';
import { makeLibrary } from '../library.ts';
import { memoryOf, processTree, watchProcessorTime } from '../process-tree.ts';
import { type Benchmark, median, medianRatio } from './benchmark.ts';

const RUNS = 9;
const SIZES = [10_000, 100_000];
/** For as long the browser and the core still tidy up their memory after the start, which isn't idle yet. */
const SETTLE_MS = 45_000;
const IDLE_MS = 10_000;

/**
 * From `npm start` until the tree of notes is drawn, beside the `npm start` of a project that only has Node.js open one page
 * with one script. Then what Orvo takes while nothing happens, its browser included.
 */
export const measure: Benchmark = async ({ session, print }) => {
  const { timeToTree, timeToPage, startOrvo, startBareProject, startChromium, stop } =
    await watchFirstWindow(session);
  // As a first start leaves it to the next ones.
  await joinCore();
  for (const notes of SIZES) await makeLibrary(session, `${notes}`, notes);

  const pages: number[] = [];
  const trees = new Map(SIZES.map((notes) => [notes, [] as number[]]));
  // In turns, since the machine may be busier at one time than at another.
  for (let run = 0; run <= RUNS; run++) {
    const page = await timeToPage(startBareProject);
    await end(page.child);
    // All make their profiles and fill their caches in the first run.
    if (run > 0) pages.push(page.time);
    for (const [notes, times] of trees) {
      const tree = await timeToTree(startOrvo(`${notes}`));
      await end(tree.child);
      if (run > 0) times.push(tree.time);
    }
  }
  for (const [notes, times] of trees) {
    print({
      name: `Start with ${notes} notes`,
      means: 'From npm start until the notes are listed',
      value: median(times),
      unit: 'ms',
      beside: { what: 'npm, Node.js and a browser until it shows one page', value: median(pages) },
      times: medianRatio(times, pages),
      ...(notes === SIZES[0] && { atMostTimes: 1.3 }),
    });
  }

  const bare = await timeToPage(startChromium);
  await sleep(SETTLE_MS);
  const memoryOfPage = memoryOf(processTree(bare.child.pid as number));
  await end(bare.child);
  for (const notes of SIZES) {
    const { child } = await timeToTree(startOrvo(`${notes}`));
    await sleep(SETTLE_MS);
    const processes = processTree(child.pid as number);
    const timeSince = watchProcessorTime(processes);
    await sleep(IDLE_MS);
    const busy = timeSince();
    print({
      name: `Memory, ${notes} notes`,
      means: 'What Orvo needs while nobody uses it, with the browser that draws its window',
      value: memoryOf(processes),
      unit: 'MB',
      beside: { what: 'a bare browser with one page', value: memoryOfPage },
    });
    print({
      name: '  processor time',
      means: 'How busy that keeps one processor',
      value: (busy / IDLE_MS) * 100,
      unit: '%',
    });
    await end(child);
  }
  stop();
};
