import { lstatSync, readdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** It may still write down what pages have stored. */
const PATIENCE_MS = 3000;
const LOOK_MS = 20;

/**
 * Waits for the end of a browser whose core was killed. One that was itself just starting notices late that it is alone;
 * meanwhile it would answer the next browser's start in its place, and both would end.
 */
export async function forsakenBrowserEnds(dataFolder: string): Promise<void> {
  // A browser that ended properly has taken its lock away, and nobody has to be looked for.
  if (!lstatSync(path.join(dataFolder, 'SingletonLock'), { throwIfNoEntry: false })) return;
  const begun = Date.now();
  for (let browsers = browsersOf(dataFolder); browsers.length > 0; browsers = browsersOf(dataFolder)) {
    const waitedMs = Date.now() - begun;
    // Nobody may end another user's, and Orvo must not wait for it without a window.
    if (waitedMs > 2 * PATIENCE_MS) return;
    if (waitedMs > PATIENCE_MS) for (const pid of browsers) end(pid);
    await sleep(LOOK_MS);
  }
  removeSocket(dataFolder);
}

/** It lies in a temporary folder of its own, which the next browser doesn't know of: one would be left by each crash. */
function removeSocket(dataFolder: string): void {
  try {
    const folder = path.dirname(readlinkSync(path.join(dataFolder, 'SingletonSocket')));
    if (/^\.?org\.chromium\./.test(path.basename(folder))) rmSync(folder, { recursive: true, force: true });
  } catch {
    // It had none yet.
  }
}

function browsersOf(dataFolder: string): number[] {
  // A browser that runs has put blanks between its arguments.
  const marks = ['\0', ' '].map((end) => `--user-data-dir=${dataFolder}${end}`);
  return readdirSync('/proc')
    .map(Number)
    .filter((pid) => {
      const command = pid ? readCommand(pid) : '';
      return marks.some((mark) => command.includes(mark)) && !command.includes('--type=');
    });
}

function readCommand(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    // It has just ended, or is another user's.
    return '';
  }
}

function end(pid: number): void {
  try {
    process.kill(pid, 'SIGKILL');
  } catch {
    // It has just ended by itself.
  }
}
