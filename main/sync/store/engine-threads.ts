import path from 'node:path';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';
import type { WorkerOpener } from '@powersync/node';

/** One that writes, one that reads. */
const THREADS = 2;

export interface EngineThreads {
  readonly open: WorkerOpener;
  /** Ends those that nobody has taken. */
  stop(): void;
}

/** The threads of a store load while this one still loads the engine: half of an opening would be spent on waiting. */
export function startEngineThreads(): EngineThreads {
  const engine = path.dirname(fileURLToPath(import.meta.resolve('@powersync/node')));
  const script = path.join(engine, 'db', 'DefaultWorker.js');
  const ready = Array.from({ length: THREADS }, () => new Worker(script));
  return {
    open: (...args) => ready.shift() ?? new Worker(...args),
    stop() {
      for (const thread of ready.splice(0)) void thread.terminate();
    },
  };
}
