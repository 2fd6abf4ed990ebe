import { readFileSync } from 'node:fs';
import { memoryOf, processTree } from '../process-tree.ts';

/** In MB: the core, its browser with all windows, the speech helper, and everything else that it has started. */
export function memoryByPart(core: number) {
  const parts = { core: 0, browser: 0, speech: 0, others: 0 };
  for (const pid of processTree(core)) {
    const command = commandOf(pid);
    const part =
      pid === core
        ? 'core'
        : command.includes('chrom')
          ? 'browser'
          : command.includes('workers/speech')
            ? 'speech'
            : 'others';
    parts[part] += memoryOf([pid]);
  }
  return Object.fromEntries(Object.entries(parts).map(([part, size]) => [part, Math.round(size)]));
}

function commandOf(pid: number): string {
  try {
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8');
  } catch {
    return ''; // It has just ended.
  }
}
