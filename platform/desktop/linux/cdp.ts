import type { Readable, Writable } from 'node:stream';
import type { Protocol } from 'devtools-protocol';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import type { Stop } from '#shared/emitter.ts';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Parameters<M extends keyof Commands> = Commands[M]['paramsType'];
type Payload<E extends keyof Events> = Events[E][0];

/** The window, page or browser that was asked is gone. */
export class TargetGoneError extends Error {
  override readonly name = 'TargetGoneError';
}

/** A conversation with the browser, or with one of its pages. */
export interface CdpSession {
  readonly id: string | undefined;
  send<M extends keyof Commands>(method: M, ...parameters: Parameters<M>): Promise<Commands[M]['returnType']>;
  /** Sends without waiting. A page that is gone needs nothing any more; other failures are logged. */
  tell<M extends keyof Commands>(method: M, ...parameters: Parameters<M>): void;
  on<E extends keyof Events>(event: E, listener: (payload: Payload<E>) => void): Stop;
}

interface Message {
  id?: number;
  method?: string;
  sessionId?: string;
  params?: unknown;
  result?: unknown;
  error?: { code: number; message: string };
}

interface Unanswered {
  method: string;
  sessionId: string | undefined;
  resolve: (result: unknown) => void;
  reject: (error: Error) => void;
}

/** The messages of the browser's pipe end with a zero byte. */
const END = 0;

/** The page went between two messages; only the first of these cases has a code of its own. */
const SESSION_NOT_FOUND = -32001;
const PAGE_WENT = /Target crashed|Inspected target navigated or closed|Not attached to an active page/;

export class Cdp {
  readonly browser: CdpSession;
  readonly #output: Writable;
  readonly #unanswered = new Map<number, Unanswered>();
  /** Listeners by session and event: `<session>/<event>`. */
  readonly #listeners = new Map<string, Set<(payload: never) => void>>();
  #lastId = 0;
  #closed = false;
  #rest: Buffer[] = [];

  constructor(input: Readable, output: Writable) {
    this.#output = output;
    this.browser = this.session(undefined);
    input.on('data', (chunk: Buffer) => this.#receive(chunk));
    input.on('close', () => this.close());
    // The browser ended while we were writing; `close` follows and rejects what waits.
    output.on('error', () => this.close());
    input.on('error', () => this.close());
  }

  session(id: string | undefined): CdpSession {
    return {
      id,
      send: (method, ...parameters) => this.#send(method, parameters[0], id),
      tell: (method, ...parameters) => {
        this.#send(method, parameters[0], id).catch((error: Error) => {
          if (!(error instanceof TargetGoneError)) console.warn('[Desktop]', error.message);
        });
      },
      on: (event, listener) => {
        const key = `${id ?? ''}/${event}`;
        const listeners = this.#listeners.get(key) ?? new Set();
        this.#listeners.set(key, listeners);
        listeners.add(listener);
        return () => {
          listeners.delete(listener);
          if (listeners.size === 0) this.#listeners.delete(key);
        };
      },
    };
  }

  /** Drops what a page's session still waits for and listens to, once the page is gone. */
  endSession(id: string): void {
    this.#rejectAll((one) => one.sessionId === id);
    for (const key of this.#listeners.keys()) if (key.startsWith(`${id}/`)) this.#listeners.delete(key);
  }

  /** Known some moments before the browser's process has ended. */
  get isClosed(): boolean {
    return this.#closed;
  }

  close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#rejectAll(() => true);
    this.#listeners.clear();
  }

  #rejectAll(which: (one: Unanswered) => boolean): void {
    for (const [id, one] of this.#unanswered) {
      if (!which(one)) continue;
      this.#unanswered.delete(id);
      one.reject(new TargetGoneError(`${one.method}: the page or the browser is gone`));
    }
  }

  #send<M extends keyof Commands>(
    method: M,
    params: Parameters<M>[0],
    sessionId: string | undefined,
  ): Promise<Commands[M]['returnType']> {
    if (this.#closed) return Promise.reject(new TargetGoneError(`${method}: the browser is gone`));
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#unanswered.set(id, { method, sessionId, resolve: resolve as (result: unknown) => void, reject });
      this.#output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  #receive(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(END); end !== -1; end = chunk.indexOf(END, start)) {
      this.#rest.push(chunk.subarray(start, end));
      const text = this.#rest.length === 1 ? this.#rest[0] : Buffer.concat(this.#rest);
      this.#rest = [];
      start = end + 1;
      this.#handle(JSON.parse(String(text)) as Message);
    }
    if (start < chunk.length) this.#rest.push(chunk.subarray(start));
  }

  #handle(message: Message): void {
    if (message.id === undefined) {
      const listeners = this.#listeners.get(`${message.sessionId ?? ''}/${message.method}`);
      for (const listener of [...(listeners ?? [])]) {
        try {
          listener(message.params as never);
        } catch (error) {
          console.error(`[Desktop] A listener of ${message.method} failed:`, error);
        }
      }
      return;
    }
    const one = this.#unanswered.get(message.id);
    if (!one) return;
    this.#unanswered.delete(message.id);
    if (!message.error) {
      one.resolve(message.result);
      return;
    }
    const text = `${one.method}: ${message.error.message}`;
    const isGone = message.error.code === SESSION_NOT_FOUND || PAGE_WENT.test(text);
    one.reject(isGone ? new TargetGoneError(text) : new Error(text));
  }
}

export type { Protocol };
