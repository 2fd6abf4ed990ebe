import type { ChildProcess } from 'node:child_process';
import { StringDecoder } from 'node:string_decoder';

/** What the app-server asks of Orvo, and tells it. */
export interface CodexListener {
  /** The answer's result; a failure refuses the request. */
  onRequest(method: string, params: unknown): Promise<unknown>;
  onNotification(method: string, params: unknown): void;
}

/** Why a request of the app-server was refused. */
export class CodexRefusal extends Error {
  readonly code: number;

  constructor(code: number, message: string) {
    super(message);
    this.code = code;
  }
}

interface Message {
  id?: number | string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message?: string } | null;
}

interface PendingRequest {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Ids go on over the restarts of the program, so that logs name each request once. */
let nextRequestId = 0;

/** Talks with one running app-server in JSON, a message a line. */
export class CodexMessageChannel {
  readonly #child: ChildProcess;
  readonly #listener: CodexListener;
  readonly #decoder = new StringDecoder('utf8');
  readonly #pending = new Map<number | string, PendingRequest>();
  #unfinishedLine = '';
  #isClosed = false;

  constructor(child: ChildProcess, listener: CodexListener) {
    this.#child = child;
    this.#listener = listener;
    child.stdout?.on('data', (chunk: Buffer) => this.#read(chunk));
    // Writing to a program that has just died: its end rejects what was asked.
    child.stdin?.on('error', () => {});
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  get isWaiting(): boolean {
    return this.#pending.size > 0;
  }

  /** Without a time limit: an answer, the end of the program or `close` settles it. */
  request<Result>(method: string, params: unknown): Promise<Result> {
    if (this.#isClosed) return Promise.reject(new Error('Codex app-server is not running'));
    const id = nextRequestId++;
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve: (result) => resolve(result as Result), reject });
      this.#write({ method, id, params });
    });
  }

  notify(method: string, params: unknown): void {
    this.#write({ method, params });
  }

  /** Whoever still waits for an answer gets this error. */
  close(error: Error): void {
    this.#isClosed = true;
    for (const { reject } of this.#pending.values()) reject(error);
    this.#pending.clear();
  }

  #write(message: object): void {
    if (!this.#isClosed) this.#child.stdin?.write(`${JSON.stringify(message)}\n`);
  }

  #read(chunk: Buffer): void {
    const lines = (this.#unfinishedLine + this.#decoder.write(chunk)).split('\n');
    this.#unfinishedLine = lines.pop() ?? '';
    for (const line of lines) {
      if (line.trim() !== '' && !this.#isClosed) this.#handle(line);
    }
  }

  #handle(line: string): void {
    const message = parse(line);
    if (!message) return;
    const { id, method, params, result, error } = message;
    if (id !== undefined && (result !== undefined || error)) {
      const request = this.#pending.get(id);
      this.#pending.delete(id);
      if (error) request?.reject(new Error(error.message || 'Codex request failed'));
      else request?.resolve(result);
    } else if (id !== undefined && method !== undefined) {
      void this.#answer(id, method, params);
    } else if (method !== undefined) {
      try {
        this.#listener.onNotification(method, params);
      } catch (error) {
        console.error(`[codex] ${method} could not be passed on:`, error);
      }
    }
  }

  async #answer(id: number | string, method: string, params: unknown): Promise<void> {
    try {
      this.#write({ id, result: await this.#listener.onRequest(method, params) });
    } catch (error) {
      const { code = -32603, message } = error as CodexRefusal;
      this.#write({ id, error: { code, message } });
    }
  }
}

function parse(line: string): Message | null {
  try {
    const message = JSON.parse(line);
    if (typeof message === 'object' && message !== null) return message;
  } catch {
    // Logged below.
  }
  console.warn('[codex] failed to parse message:', line.slice(0, 200));
  return null;
}
