import { readdirSync, readFileSync } from 'node:fs';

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

/** In milliseconds since each began, with the programs that they started and that have ended. */
export function processorTimeOf(pids: readonly number[]): number {
  const ticks = pids.flatMap((pid) => statOf(pid)?.slice(11, 15).map(Number) ?? []);
  // The kernel tells hundredths of a second.
  return ticks.reduce((sum, one) => sum + one, 0) * 10;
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
