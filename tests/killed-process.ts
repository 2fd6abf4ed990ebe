import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  accessSync,
  closeSync,
  constants,
  cpSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

export interface KilledRun {
  /** What the script had in its folder at that moment, at the same place. */
  readonly folder: string;
  /** What it had reported as done, one line each. */
  readonly reported: readonly string[];
  /** False when it had come to its end before. */
  readonly wasKilled: boolean;
}

const RUNS_AT_A_TIME = 4;

/**
 * Runs a script a few times and kills each run (SIGKILL) at another moment, to see what it leaves behind. On the way there it
 * stops the run again and again and copies its folder, which holds what a death at that moment would have left: starting
 * a process takes longer than all else.
 * The script gets its folder as argument and writes lines: `ready` starts the clock, every later one reports something done.
 */
export async function killAtManyMoments(
  script: string,
  options: {
    times: number;
    /** The moments are spread over this time after `ready`. */
    withinMs: number;
    /** As many as `times` where copies won't do, since the script finds its files by their inodes. */
    runs?: number;
    prepare?: (folder: string) => void | Promise<void>;
    check: (run: KilledRun) => void | Promise<void>;
  },
): Promise<void> {
  const { times, withinMs, runs = RUNS_AT_A_TIME, prepare, check } = options;
  // Each gets a slice of the time, and a random place in it.
  const moments = Array.from({ length: times }, (_, index) => ((index + Math.random()) / times) * withinMs);

  async function checkRun(ownMoments: number[]): Promise<void> {
    const place = mkdtempSync(join(memoryFolder(), 'orvo-killed-'));
    const copies = mkdtempSync(join(tmpdir(), 'orvo-killed-'));
    const folder = join(place, 'folder');
    try {
      mkdirSync(folder);
      await prepare?.(folder);
      for (const { moment, copy, ...found } of await runAndKill(script, place, copies, ownMoments)) {
        if (copy) {
          rmSync(folder, { recursive: true });
          cpSync(copy, folder, { recursive: true });
        }
        try {
          await check({ folder, ...found });
        } catch (error) {
          throw new Error(`Killed ${moment.toFixed(1)} ms after it was ready`, { cause: error });
        }
      }
    } finally {
      for (const own of [place, copies]) rmSync(own, { recursive: true, force: true });
    }
  }
  const waiting = Array.from({ length: runs }, (_, run) =>
    moments.filter((_, index) => index % runs === run),
  );
  async function workThroughRuns(): Promise<void> {
    for (let run = waiting.pop(); run; run = waiting.pop()) {
      await checkRun(run).catch((error) => {
        waiting.length = 0;
        throw error;
      });
    }
  }
  // The others end first, so that no process outlives a failure.
  const results = await Promise.allSettled(Array.from({ length: RUNS_AT_A_TIME }, workThroughRuns));
  const failure = results.find((result) => result.status === 'rejected');
  if (failure) throw failure.reason;
}

/** Without a copy it is the folder itself that counts. */
type Found = Omit<KilledRun, 'folder'> & { moment: number; copy: string | null };

/** Answers what was in the folder in `place` at each moment, and at last when it was really killed. */
async function runAndKill(
  script: string,
  place: string,
  copies: string,
  moments: number[],
): Promise<Found[]> {
  const folder = join(place, 'folder');
  // Unlike a pipe, a file says at each moment what has been written.
  const report = join(place, 'report');
  const output = openSync(report, 'w');
  // It dies with the tests, too: left alone it would write until the memory is full.
  const child = spawn('setpriv', ['--pdeathsig', 'KILL', process.execPath, script, folder], {
    stdio: ['ignore', output, 'pipe'],
    env: { ...process.env, NODE_COMPILE_CACHE: join(tmpdir(), 'orvo-tests-compiled') },
  });
  closeSync(output);
  const ended = once(child, 'close');
  let errors = '';
  child.stderr?.on('data', (data) => {
    errors += data;
  });
  const reported = () => readFileSync(report, 'utf8').split('\n').slice(0, -1);

  const found: Found[] = [];
  try {
    while (!reported().includes('ready') && child.exitCode === null) await sleep(5);
    let now = 0;
    for (const moment of moments) {
      await sleep(moment - now);
      now = moment;
      const isLast = moment === moments.at(-1);
      if (isLast) child.kill('SIGKILL');
      else await stop(child);
      if (isLast || child.exitCode !== null) await ended;
      const wasKilled = child.exitCode === null;
      const copy = moments.length > 1 ? join(copies, String(found.length)) : null;
      if (copy) cpSync(folder, copy, { recursive: true });
      found.push({ moment, copy, reported: reported().slice(1), wasKilled });
      if (!wasKilled) break;
      child.kill('SIGCONT');
    }
  } finally {
    child.kill('SIGKILL');
    await ended;
  }
  if (found.length === 0 || (child.exitCode ?? 0) !== 0) throw new Error(`The script failed:\n${errors}`);
  return found;
}

/** Holds all threads of a process where they are, unless it ends by itself. */
async function stop(child: ChildProcess): Promise<void> {
  child.kill('SIGSTOP');
  const threads = `/proc/${child.pid}/task`;
  const isStopped = (id: string) => readFileSync(join(threads, id, 'stat'), 'utf8').includes(') T ');
  while (child.exitCode === null) {
    try {
      if (readdirSync(threads).every(isStopped)) return;
    } catch {
      // One of them has just ended.
    }
    await sleep(1);
  }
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
