import { spawn } from 'node:child_process';
import path from 'node:path';
import { findJoinedCore } from './core.ts';
import { buildInterface } from './interface.ts';

/** By then the window has all that it needs. */
const JOIN_DELAY_MS = 3000;

// What Orvo starts itself keeps its own ways.
delete process.env.NODE_COMPILE_CACHE;
const joined = findJoinedCore();
const { start }: typeof import('#main/shell/process/entry-sequence.ts') = await import(
  joined ?? '#main/shell/process/entry-sequence.ts'
);
await start({ findInterface: buildInterface });

if (!joined) {
  // For the next start.
  setTimeout(() => {
    spawn(process.execPath, [path.join(import.meta.dirname, 'core.ts')], { stdio: 'ignore' }).unref();
  }, JOIN_DELAY_MS).unref();
}
