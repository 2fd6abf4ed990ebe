import { availableParallelism, loadavg } from 'node:os';

/** A model's threads wait for each other: with one more than there are free cores it all but stands still. */
export function spareThreads(): number {
  const cores = availableParallelism();
  return Math.max(1, Math.floor(Math.min(cores / 2, cores - (loadavg()[0] ?? 0))));
}
