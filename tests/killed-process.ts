import { spawn } from 'node:child_process';
import { accessSync, constants, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';

export interface KilledRun {
  /** Its own, empty at first. */
  readonly folder: string;
  /** What the script reported as done, one line each. */
  readonly reported: readonly string[];
  /** False when the script came to its end before it was killed. */
  readonly wasKilled: boolean;
}

/**
 * Runs a script many times and kills each run (SIGKILL) at another moment, to see what it leaves behind. The script
 * gets its folder as argument and writes lines: `ready` starts the clock, every later one reports something done.
 * Before `ready` it calls `flushCompileCache` of `node:module`, or each run compiles its sources anew.
 */
export async function killAtManyMoments(
  script: string,
  options: {
    times: number;
    /** The moments are spread over this time after `ready`. */
    withinMs: number;
    prepare?: (folder: string) => void | Promise<void>;
    check: (run: KilledRun) => void | Promise<void>;
  },
): Promise<void> {
  const { times, withinMs, prepare, check } = options;
  // Each run gets a slice of the time, and a random moment in it.
  const moments = Array.from({ length: times }, (_, index) => ((index + Math.random()) / times) * withinMs);

  async function workThroughMoments(): Promise<void> {
    for (let moment = moments.pop(); moment !== undefined; moment = moments.pop()) {
      const folder = mkdtempSync(join(memoryFolder(), 'orvo-killed-'));
      try {
        await prepare?.(folder);
        const run = await runAndKill(script, folder, moment);
        await check(run);
      } catch (error) {
        moments.length = 0;
        throw new Error(`Killed ${moment.toFixed(1)} ms after it was ready`, { cause: error });
      } finally {
        rmSync(folder, { recursive: true, force: true });
      }
    }
  }
  // The others end first, so that no process outlives a failure.
  const results = await Promise.allSettled([1, 2, 3, 4].map(workThroughMoments));
  const failure = results.find((result) => result.status === 'rejected');
  if (failure) throw failure.reason;
}

async function runAndKill(script: string, folder: string, moment: number): Promise<KilledRun> {
  // It dies with the tests, too: left alone it would write until the memory is full.
  const child = spawn('setpriv', ['--pdeathsig', 'KILL', process.execPath, script, folder], {
    stdio: ['ignore', 'pipe', 'pipe'],
    env: { ...process.env, NODE_COMPILE_CACHE: join(tmpdir(), 'orvo-tests-compiled') },
  });
  const ended = new Promise<NodeJS.Signals | null>((resolve, reject) => {
    child.once('error', reject);
    child.once('close', (_, signal) => resolve(signal));
  });
  let errors = '';
  child.stderr.on('data', (data) => {
    errors += data;
  });

  let isReady = false;
  const reported: string[] = [];
  for await (const line of createInterface({ input: child.stdout })) {
    if (isReady) {
      reported.push(line);
    } else if (line === 'ready') {
      isReady = true;
      void sleep(moment).then(() => child.kill('SIGKILL'));
    }
  }
  const signal = await ended;
  if (!isReady || (signal !== 'SIGKILL' && child.exitCode !== 0))
    throw new Error(`The script failed:\n${errors}`);
  return { folder, reported, wasKilled: signal === 'SIGKILL' };
}

/**
 * A killed process leaves the same files in memory as on a disk, and there nobody waits for the disk. (A power cut is
 * another matter, and can't be tried here.)
 */
export function memoryFolder(): string {
  try {
    accessSync('/dev/shm', constants.W_OK);
    return '/dev/shm';
  } catch {
    return tmpdir();
  }
}
