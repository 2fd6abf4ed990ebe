import { type ChildProcessByStdio, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';
import { type JSONRPCMessage, type MCPTransport, validateJSONRPCMessage } from '@ai-sdk/mcp';
import { endProcessGroup } from '#main/foundation/process/process-tree.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import { COMPLAINTS_LENGTH, MAX_MESSAGE_BYTES, OUTPUT_END_MS, PROGRAM_END_MS } from '../constants.ts';

export interface ProgramLaunch {
  /** What it is called in errors: "MCP server", "MCP bundle". */
  readonly kind: string;
  readonly command: string;
  readonly args: readonly string[];
  /** All that it gets. */
  readonly env: Readonly<Record<string, string>>;
  readonly cwd?: string | undefined;
}

type Program = ChildProcessByStdio<Writable, Readable, Readable>;

const running = new Set<ProgramTransport>();

/** Before Orvo quits. */
export async function endAllPrograms(): Promise<void> {
  await Promise.all([...running].map((transport) => transport.close()));
}

/**
 * Speaks with a server that runs on this computer: a message is a line of JSON. Commands start others (`npx`, a shell), so
 * all of its process group ends with the connection.
 */
export class ProgramTransport implements MCPTransport {
  onmessage?: (message: JSONRPCMessage) => void;
  onerror?: (error: Error) => void;
  onclose?: () => void;
  /** Why it has ended by itself, in its own words. */
  failure: Error | undefined;

  readonly #launch: ProgramLaunch;
  #program: Program | undefined;
  #ending: Promise<void> | undefined;
  readonly #end = Promise.withResolvers<void>();
  /** It no longer reads what it is told. */
  #hasTurnedAway = false;
  /** Its last words, and what it has printed that is no message. */
  #complaints = '';

  constructor(launch: ProgramLaunch) {
    this.#launch = launch;
  }

  async start(): Promise<void> {
    if (this.#program) throw new Error(`${this.#launch.kind} transport already started`);
    const { command, args, env, cwd } = this.#launch;
    const program = spawn(command, args, {
      env: { ...env },
      ...(cwd && { cwd }),
      stdio: ['pipe', 'pipe', 'pipe'],
      // A group of its own, to be ended as a whole.
      detached: process.platform !== 'win32',
      windowsHide: true,
    });
    this.#program = program;
    if (program.pid) running.add(this);
    program.on('error', (error) => this.onerror?.(error));
    program.stdin.on('error', (error) => {
      this.#hasTurnedAway = true;
      this.onerror?.(error);
    });
    program.stdout.on(
      'data',
      readLines(
        (line) => this.#readLine(line),
        () => this.#refuseLine(),
      ),
    );
    program.stderr.setEncoding('utf8').on('data', (text: string) => this.#noteComplaint(text));
    // After the last of its output.
    program.on('close', (code, signal) => this.#ended(code, signal));
    try {
      await once(program, 'spawn');
    } catch (error) {
      throw startFailure(this.#launch, error as NodeJS.ErrnoException);
    }
  }

  async send(message: JSONRPCMessage): Promise<void> {
    const program = this.#program;
    if (!program || this.#ending) throw new Error(`${this.#launch.kind} transport is not connected`);
    await new Promise<void>((resolve, reject) => {
      program.stdin.write(`${JSON.stringify(message)}\n`, (error) => (error ? reject(error) : resolve()));
    });
  }

  /** Settles when nothing of it is left. */
  close(): Promise<void> {
    this.#ending ??= this.#endGroup();
    return this.#ending;
  }

  async #endGroup(): Promise<void> {
    const program = this.#program;
    if (!program?.pid) return;
    const hasExited = program.exitCode !== null || program.signalCode !== null;
    const exited = hasExited ? Promise.resolve() : once(program, 'exit').catch(() => {});
    program.stdin.end();
    await withTimeLimit(exited, PROGRAM_END_MS);
    await endProcessGroup(program, PROGRAM_END_MS);
    // Who has left the group may keep them open.
    await withTimeLimit(this.#end.promise, OUTPUT_END_MS);
    program.stdout.destroy();
    program.stderr.destroy();
    running.delete(this);
  }

  #readLine(line: string): void {
    const text = line.trim();
    if (text === '') return;
    let message: unknown;
    try {
      message = JSON.parse(text);
    } catch {
      this.#noteComplaint(`${text}\n`);
      const start = text.slice(0, 200);
      this.onerror?.(new Error(`${this.#launch.kind} wrote a non-protocol line to stdout: ${start}`));
      return;
    }
    try {
      this.onmessage?.(validateJSONRPCMessage(message));
    } catch (error) {
      this.onerror?.(error as Error);
    }
  }

  #noteComplaint(text: string): void {
    this.#complaints = (this.#complaints + text).slice(-COMPLAINTS_LENGTH);
  }

  #refuseLine(): void {
    this.failure = new Error(`${this.#launch.kind} wrote a message that is too long`);
    void this.close();
  }

  #ended(code: number | null, signal: NodeJS.Signals | null): void {
    if (!this.#ending || this.#hasTurnedAway) {
      const complaints = this.#complaints.trim();
      const end = `${this.#launch.kind} process exited with code ${code ?? signal}`;
      this.failure ??= new Error(complaints ? `${end}: ${complaints}` : end);
      if (code !== 0) this.onerror?.(this.failure);
    }
    this.#end.resolve();
    this.onclose?.();
    // What it has started may still be there.
    void this.close();
  }
}

/** Calls `onLine` for each whole line, and `onTooLong` once when one has no end. */
function readLines(onLine: (line: string) => void, onTooLong: () => void): (chunk: Buffer) => void {
  const decoder = new StringDecoder('utf8');
  let pieces: string[] = [];
  let length = 0;
  return (chunk) => {
    if (length > MAX_MESSAGE_BYTES) return;
    const [first = '', ...others] = decoder.write(chunk).split('\n');
    pieces.push(first);
    length += first.length;
    for (const next of others) {
      onLine(pieces.join(''));
      pieces = [next];
      length = next.length;
    }
    if (length > MAX_MESSAGE_BYTES) onTooLong();
  };
}

function startFailure({ command, cwd }: ProgramLaunch, error: NodeJS.ErrnoException): Error {
  if (error.code === 'ENOENT') {
    const where = cwd ? ` It was to start in ${cwd}: that folder may be missing, too.` : '';
    return new Error(`"${command}" was not found on this computer.${where}`, { cause: error });
  }
  if (error.code === 'EACCES')
    return new Error(`"${command}" is not a program that can be started.`, { cause: error });
  return error;
}
