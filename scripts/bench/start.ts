import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import { type Benchmark, median } from './benchmark.ts';

const RUNS = 7;
const SETTLE_MS = 5000;

/** Start to first drawn window, beside an empty Chromium window; then what the core weighs when nothing happens. */
export const measure: Benchmark = async ({ session, print }) => {
  const x = await connectX11(session.display);

  /** The middle of the screen, where every window here opens; black as long as there is none. */
  async function isDrawn(): Promise<boolean> {
    const image = await x.ask<{ data: Buffer }>((answer) =>
      x.client.GetImage(2, x.root, 640, 300, 1, 1, 0xffffff, answer),
    );
    return image !== null && image.data.readUIntLE(0, 3) !== 0;
  }

  async function timeToWindow(start: () => ChildProcess): Promise<{ time: number; child: ChildProcess }> {
    while (await isDrawn()) await sleep(50);
    const started = performance.now();
    const child = start();
    while (!(await isDrawn())) {
      if (child.exitCode !== null) throw new Error(`${child.spawnfile} ended without a window`);
      await sleep(2);
    }
    return { time: performance.now() - started, child };
  }

  async function end(child: ChildProcess): Promise<void> {
    const ended = once(child, 'exit');
    child.kill();
    await ended;
  }

  const run = (command: string, args: string[]) => () =>
    spawn(command, args, { env: session.env, stdio: 'ignore' });
  const entry = path.resolve(import.meta.dirname, '../../main/entry.js');
  const startOrvo = run(process.execPath, ['--disable-warning=ExperimentalWarning', entry]);
  const startChromium = run(chromiumProgram(), [
    `--user-data-dir=${path.join(session.folder, 'empty-chromium')}`,
    '--app=data:text/html,',
    '--window-size=900,670',
    '--window-position=190,65',
    '--no-first-run',
    // As root Chromium needs the first, and the second hides the warning of it.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]);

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
  x.close();
};

/** Debian's `chromium` is a script that starts this program; its own time is nobody's window. */
function chromiumProgram(): string {
  const program = '/usr/lib/chromium/chromium';
  return existsSync(program) ? program : 'chromium';
}

/** In kB: what the process has in memory, of which it shares nearly nothing. */
function ownMemory(pid: number): number {
  return Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]);
}
