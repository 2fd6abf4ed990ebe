import { globSync, readdirSync, readFileSync } from 'node:fs';

/** A process and all that it has started, helpers of helpers included. */
export function processTree(root: number): number[] {
  const parents = new Map<number, number>();
  for (const entry of readdirSync('/proc')) {
    const fields = statOf(Number(entry));
    if (fields) parents.set(Number(entry), Number(fields[1]));
  }
  const tree = [root];
  // Grows while it is walked.
  for (const pid of tree) for (const [child, parent] of parents) if (parent === pid) tree.push(child);
  return tree;
}

/**
 * In MB, what they have written themselves; what several of them share counts once. The program files that they have
 * mapped are left out: other programs may share these, so their part would tell how many browsers run on the machine.
 */
export function memoryOf(pids: readonly number[]): number {
  let kilobytes = 0;
  for (const pid of pids) {
    const memory = read(`/proc/${pid}/smaps_rollup`);
    for (const [, amount] of memory.matchAll(/^Pss_(?:Anon|Shmem):\s+(\d+)/gm)) kilobytes += Number(amount);
  }
  return kilobytes / 1024;
}

/**
 * From now on: answers how many milliseconds processors have worked for them since then, also for programs that they
 * started and that have ended.
 */
export function watchProcessorTime(pids: readonly number[]): () => number {
  const before = new Map(pids.map((pid) => [pid, timesOf(pid)]));
  return () => {
    let worked = 0;
    for (const [pid, { threads, ended }] of before) {
      const now = timesOf(pid);
      worked += now.ended - ended;
      for (const [thread, time] of now.threads) worked += time - (threads.get(thread) ?? 0);
      // Who started it counts all of its time among that of ended programs.
      if (now.threads.size === 0) for (const time of threads.values()) worked -= time;
    }
    return worked;
  };
}

/** Of each thread exactly: what the kernel tells of a whole process comes in steps of ten milliseconds. */
function timesOf(pid: number): { threads: Map<string, number>; ended: number } {
  const threads = new Map<string, number>();
  for (const file of globSync(`/proc/${pid}/task/*/schedstat`)) {
    threads.set(file, Number(read(file).split(' ')[0]) / 1e6);
  }
  const ended = statOf(pid)?.slice(13, 15).map(Number) ?? [];
  return { threads, ended: ended.reduce((sum, ticks) => sum + ticks * 10, 0) };
}

/** The fields behind the program's name, which may hold blanks itself; the first is the state. */
function statOf(pid: number): string[] | null {
  const stat = Number.isInteger(pid) ? read(`/proc/${pid}/stat`) : '';
  return stat ? stat.slice(stat.lastIndexOf(')') + 2).split(' ') : null;
}

function read(file: string): string {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return ''; // It has just ended.
  }
}
