import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { withTimeLimit } from '../time-limit.ts';
import { terminateProcessTree } from './process-tree.ts';

export interface RunOptions {
  env?: NodeJS.ProcessEnv;
  /** The program is ended then, with what it has started. */
  timeoutMs?: number;
}

/** What it has started may keep its output open for good. */
const OUTPUT_END_MS = 200;

/**
 * Runs a program of the user's to its end and answers what it has printed. It has no terminal, and nobody to ask: in a
 * session of its own it can't take the terminal that Orvo was started from.
 */
export async function runProgram(
  program: string,
  args: readonly string[],
  { env, timeoutMs }: RunOptions = {},
): Promise<string> {
  const child = spawn(program, args, {
    ...(env && { env }),
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
  let output = '';
  let complaint = '';
  child.stdout.setEncoding('utf8').on('data', (text) => {
    output += text;
  });
  child.stderr.setEncoding('utf8').on('data', (text) => {
    complaint += text;
  });
  const closed = once(child, 'close').catch(() => {});
  let isLate = false;
  const timer =
    timeoutMs &&
    setTimeout(() => {
      isLate = true;
      terminateProcessTree(child);
    }, timeoutMs);
  try {
    const [code] = await once(child, 'exit');
    if (isLate) throw new Error(`${program} took longer than ${timeoutMs} ms`);
    await withTimeLimit(closed, OUTPUT_END_MS);
    if (code !== 0) throw new Error(complaint.trim() || `${program} failed (code ${code})`);
    return output;
  } finally {
    clearTimeout(timer);
    child.stdout.destroy();
    child.stderr.destroy();
  }
}
