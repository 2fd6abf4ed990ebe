import { readFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import { end, watchFirstWindow } from '../first-window.ts';
import { type Benchmark, median } from './benchmark.ts';

const RUNS = 7;
const SETTLE_MS = 5000;

/** Start to first drawn window, beside an empty Chromium window; then what the core weighs when nothing happens. */
export const measure: Benchmark = async ({ session, print }) => {
  const { timeToWindow, startOrvo, startChromium, stop } = await watchFirstWindow(session);

  const orvo: number[] = [];
  const chromium: number[] = [];
  for (let index = 0; index <= RUNS; index++) {
    const one = await timeToWindow(startChromium);
    await end(one.child);
    const other = await timeToWindow(startOrvo);
    await end(other.child);
    // Both make their profiles and fill their caches in the first run.
    if (index === 0) continue;
    chromium.push(one.time);
    orvo.push(other.time);
  }
  print('Start to first drawn window', median(orvo), 'ms');
  print('An empty Chromium window, in the same run', median(chromium), 'ms');
  print('Ratio of the two (1.3 or less)', median(orvo) / median(chromium), '×');

  const { child } = await timeToWindow(startOrvo);
  await sleep(SETTLE_MS);
  print('Idle memory of the core', ownMemory(child.pid as number) / 1024, 'MB');
  await end(child);
  stop();
};

/** In kB: what the process has in memory, of which it shares nearly nothing. */
function ownMemory(pid: number): number {
  return Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]);
}
