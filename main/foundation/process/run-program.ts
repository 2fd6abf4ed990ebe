import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { withTimeLimit } from '../time-limit.ts';
import { signalProcessGroup, terminateProcessTree } from './process-tree.ts';

export interface RunOptions {
  env?: NodeJS.ProcessEnv;
  cwd?: string;
  /** The program is ended then, with what it has started. */
  timeoutMs?: number;
  /** And when it prints more than this, or complains more. */
  maxOutputBytes?: number;
  /** And with this. */
  signal?: AbortSignal | undefined;
}

export interface ProgramResult {
  exitCode: number;
  stdout: string;
  stderr: string;
}

/** It was ended before it was done: what it does elsewhere may have happened all the same. */
export class ProgramStoppedError extends Error {
  override readonly name = 'ProgramStoppedError';
  readonly reason: 'timeout' | 'output';

  constructor(reason: ProgramStoppedError['reason'], message: string) {
    super(message);
    this.reason = reason;
  }
}

/** What it has started may keep its output open for good. */
const OUTPUT_END_MS = 200;
/** Who has been asked to end and is still there then, is ended by force. */
const FORCE_MS = 2000;

/**
 * Runs a program of the user's to its end and answers what it has printed; fails when the program does. It has no terminal,
 * and nobody to ask: in a session of its own it can't take the terminal that Orvo was started from.
 */
export async function runProgram(
  program: string,
  args: readonly string[],
  options?: RunOptions,
): Promise<string> {
  const { exitCode, stdout, stderr } = await runToExit(program, args, options);
  if (exitCode !== 0) throw new Error(stderr.trim() || `${program} failed (code ${exitCode})`);
  return stdout;
}

/** The same for programs whose failures have something to say. */
export async function runToExit(
  program: string,
  args: readonly string[],
  { env, cwd, timeoutMs, maxOutputBytes = Number.POSITIVE_INFINITY, signal }: RunOptions = {},
): Promise<ProgramResult> {
  signal?.throwIfAborted();
  const child = spawn(program, args, {
    ...(env && { env }),
    ...(cwd !== undefined && { cwd }),
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: process.platform !== 'win32',
    windowsHide: true,
  });
  let failure: unknown;
  const stop = (reason: unknown) => {
    if (failure !== undefined) return;
    failure = reason;
    endByAllMeans(child);
  };
  const tooMuch = () =>
    stop(new ProgramStoppedError('output', `${program} printed more than ${maxOutputBytes} bytes`));
  const [stdout, stderr] = [child.stdout, child.stderr].map((stream) =>
    collect(stream, maxOutputBytes, tooMuch),
  ) as [() => string, () => string];
  const closed = once(child, 'close').catch(() => {});
  const onAbort = () => stop(signal?.reason);
  signal?.addEventListener('abort', onAbort);
  const timer =
    timeoutMs &&
    setTimeout(
      () => stop(new ProgramStoppedError('timeout', `${program} took longer than ${timeoutMs} ms`)),
      timeoutMs,
    );
  try {
    const [exitCode, endedBy] = await once(child, 'exit');
    if (failure === undefined) await withTimeLimit(closed, OUTPUT_END_MS);
    if (failure !== undefined) throw failure;
    if (exitCode === null) throw new Error(`${program} was ended by ${endedBy}`);
    return { exitCode, stdout: stdout(), stderr: stderr() };
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener('abort', onAbort);
    child.stdout.destroy();
    child.stderr.destroy();
  }
}

function collect(stream: Readable, maxBytes: number, onTooMuch: () => void): () => string {
  const chunks: Buffer[] = [];
  let size = 0;
  stream.on('data', (chunk: Buffer) => {
    size += chunk.length;
    if (size > maxBytes) onTooMuch();
    else chunks.push(chunk);
  });
  return () => Buffer.concat(chunks).toString();
}

function endByAllMeans(child: ChildProcess): void {
  terminateProcessTree(child);
  signalProcessGroup(child, 'SIGTERM');
  setTimeout(() => signalProcessGroup(child, 'SIGKILL'), FORCE_MS);
}
