import { readFileSync } from 'node:fs';

export interface ProcessMetrics {
  pid: number;
  /** Working set. */
  memoryKb: number;
  /** Of one core, since the last look; 0 at the first. */
  cpuPercent: number;
}

/** The kernel counts in hundredths of a second on every machine that Orvo runs on. */
const TICKS_PER_SECOND = 100;

let lastLook = { time: 0, ticks: new Map<number, number>() };

/** This process and all that it started; empty where the system doesn't tell. */
export function readProcessMetrics(): ProcessMetrics[] {
  const now = performance.now();
  const seconds = (now - lastLook.time) / 1000;
  const ticks = new Map<number, number>();
  const metrics = family(process.pid).flatMap((pid) => {
    const status = read(`/proc/${pid}/status`);
    // The name before it may hold spaces and brackets.
    const fields = read(`/proc/${pid}/stat`)
      ?.replace(/^.*\) /s, '')
      .split(' ');
    const memoryKb = Number(/^VmRSS:\s+(\d+)/m.exec(status ?? '')?.[1] ?? 0);
    if (!fields || memoryKb === 0) return [];
    const used = Number(fields[11]) + Number(fields[12]);
    ticks.set(pid, used);
    const before = lastLook.ticks.get(pid);
    const cpuPercent = before === undefined ? 0 : (100 * (used - before)) / TICKS_PER_SECOND / seconds;
    return [{ pid, memoryKb, cpuPercent }];
  });
  lastLook = { time: now, ticks };
  return metrics;
}

function family(pid: number): number[] {
  const children = read(`/proc/${pid}/task/${pid}/children`)?.trim();
  return [pid, ...(children ? children.split(' ').flatMap((child) => family(Number(child))) : [])];
}

/** Processes come and go while they are looked at. */
function read(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return null;
  }
}
