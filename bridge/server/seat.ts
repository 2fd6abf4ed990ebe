import type { WebSocket } from 'ws';
import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import {
  type ClientMessage,
  type Failure,
  framesOf,
  MessageReader,
  type ServerMessage,
} from '#bridge/contract/wire.ts';
import type { Sender } from './caller.ts';
import { runForPage } from './events.ts';
import { runOperation } from './registry.ts';

/** The core's end of one window's connection. It outlives the documents that the window loads. */
export class Seat implements Sender {
  readonly id: number;
  readonly isMain: boolean;
  #socket: WebSocket | null = null;
  #isDestroyed = false;
  #waiting: ServerMessage[] = [];
  #isSending = false;

  constructor(id: number, isMain: boolean) {
    this.id = id;
    this.isMain = isMain;
  }

  isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  isConnected(): boolean {
    return this.#socket !== null;
  }

  /** Throws while the window has no page that listens; `safeSend` answers that with false. */
  send<N extends EventName>(event: N, payload: EventPayload<N>): void {
    if (!this.#socket) throw new Error('The page is gone');
    this.#post({ kind: 'event', event, payload });
  }

  /** A reloaded page connects anew; whatever was meant for the old one is dropped with it. */
  connect(socket: WebSocket): void {
    this.#socket?.terminate();
    this.#socket = socket;
    this.#waiting = [];
    const reader = new MessageReader();
    socket.binaryType = 'nodebuffer';
    socket.on('message', (frame: Buffer) => {
      try {
        const result = reader.read(frame);
        if (result) return void this.#answer(socket, result.message as ClientMessage);
        // Node would read on as long as bytes arrive; other work gets its turn between two frames.
        socket.pause();
        setImmediate(() => socket.resume());
      } catch (error) {
        console.error('[Bridge] Unreadable message:', error);
        socket.terminate();
      }
    });
    socket.on('error', (error) => console.warn('[Bridge] Connection failed:', error.message));
    socket.on('close', () => {
      if (this.#socket === socket) this.#socket = null;
    });
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#socket?.terminate();
    this.#socket = null;
  }

  async #answer(socket: WebSocket, [call, operation, args]: ClientMessage): Promise<void> {
    let message: ServerMessage;
    try {
      const result = await runForPage(this, () => runOperation({ sender: this }, operation, args));
      message = { kind: 'answer', call, result };
    } catch (error) {
      message = { kind: 'failure', call, failure: failureOf(error) };
    }
    if (this.#socket === socket) this.#post(message);
  }

  /** One message after the other: a small event never overtakes the large one before it. */
  #post(message: ServerMessage): void {
    this.#waiting.push(message);
    if (!this.#isSending) void this.#sendWaiting();
  }

  async #sendWaiting(): Promise<void> {
    this.#isSending = true;
    for (let message = this.#waiting.shift(); message; message = this.#waiting.shift()) {
      const socket = this.#socket;
      if (!socket) continue;
      try {
        let isFirst = true;
        for (const frame of framesOf(message)) {
          // Waiting until a large frame has left lets other work in between, and keeps memory small.
          if (isFirst && frame.length < 64 * 1024) socket.send(frame);
          else await new Promise<void>((resolve) => socket.send(frame, () => resolve()));
          isFirst = false;
        }
      } catch (error) {
        console.error('[Bridge] Message could not be sent:', error);
        if (message.kind !== 'answer') continue;
        this.#waiting.unshift({ kind: 'failure', call: message.call, failure: failureOf(error) });
      }
    }
    this.#isSending = false;
  }
}

function failureOf(error: unknown): Failure {
  if (!(error instanceof Error)) return { name: 'Error', message: String(error) };
  const { code } = error as { code?: unknown };
  const hasCode = typeof code === 'string' || typeof code === 'number';
  return { name: error.name, message: error.message, ...(hasCode && { code }) };
}
