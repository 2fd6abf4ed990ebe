import { type ChildProcess, execFileSync } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';

/** Ends a program together with everything that it has started, the youngest first: none finds its parent gone. */
export function terminateProcessTree(child: ChildProcess): void {
  try {
    if (child.pid !== undefined) terminateDescendants(child.pid);
  } catch (error) {
    console.warn('[Process] Only the program itself is ended:', (error as Error).message);
  }
  child.kill();
}

function terminateDescendants(pid: number): void {
  if (process.platform === 'win32') {
    const args = ['/pid', String(pid), '/t', '/f'];
    execFileSync('taskkill', args, { stdio: 'ignore', windowsHide: true });
    return;
  }
  const children = Map.groupBy(listProcesses(), ({ parent }) => parent);
  const terminateBelow = (parent: number): void => {
    for (const { pid } of children.get(parent) ?? []) {
      terminateBelow(pid);
      try {
        process.kill(pid, 'SIGTERM');
      } catch {
        // It has ended meanwhile.
      }
    }
  };
  terminateBelow(pid);
}

function listProcesses(): { pid: number; parent: number }[] {
  const list = execFileSync('ps', ['-axo', 'pid=,ppid='], {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  return list.split('\n').flatMap((line) => {
    const [, pid, parent] = /^\s*(\d+)\s+(\d+)\s*$/.exec(line) ?? [];
    return pid && parent ? [{ pid: Number(pid), parent: Number(parent) }] : [];
  });
}

/**
 * Reaches what a program has left behind, too: that is no longer below it, but still in its group. The program has to have
 * been started as the head of one (`detached`). False when none of them is left.
 */
export function signalProcessGroup({ pid }: ChildProcess, signal: NodeJS.Signals | 0): boolean {
  try {
    return pid !== undefined && process.platform !== 'win32' && process.kill(-pid, signal);
  } catch {
    return false;
  }
}

const LOOK_MS = 20;

/** Asks all of a program's group to end, and ends by force who is still there after this time. */
export async function endProcessGroup(child: ChildProcess, patienceMs: number): Promise<void> {
  if (process.platform === 'win32') {
    if (child.exitCode === null) terminateProcessTree(child);
    return;
  }
  const deadline = Date.now() + patienceMs;
  if (!signalProcessGroup(child, 'SIGTERM')) return;
  while (signalProcessGroup(child, 0)) {
    if (Date.now() > deadline) {
      signalProcessGroup(child, 'SIGKILL');
      return;
    }
    await sleep(LOOK_MS);
  }
}
