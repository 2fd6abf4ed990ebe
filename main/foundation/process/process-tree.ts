import { type ChildProcess, execFileSync } from 'node:child_process';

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
