import type { WebSocket } from 'ws';
import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import { Exchange, type Packet } from '#bridge/contract/exchange.ts';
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

/** How a connection ends that nobody has closed. */
const BROKEN = 1006;

/** The core's end of one window's connections. It outlives the documents that the window loads. */
export class Seat implements Sender {
  readonly id: number;
  readonly isMain: boolean;
  #socket: WebSocket | null = null;
  #isDestroyed = false;
  /** The document that has greeted last; it makes its own name up. */
  #page = '';
  #exchange = new Exchange<ServerMessage, ClientMessage>();
  /** It has greeted on the present socket: before, nobody would hear what is sent. */
  #hasGreeted = false;
  /** What it is told gets there, be it over its next connection. */
  #isListening = false;
  #isSending = false;

  constructor(id: number, isMain: boolean) {
    this.id = id;
    this.isMain = isMain;
  }

  isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  isConnected(): boolean {
    return this.#isListening;
  }

  /** Throws while the window has no page that listens; `safeSend` answers that with false. */
  send<N extends EventName>(event: N, payload: EventPayload<N>): void {
    if (!this.#isListening) throw new Error('The page is gone');
    this.#exchange.add({ kind: 'event', event, payload });
    this.#sendWaiting();
  }

  connect(socket: WebSocket): void {
    this.#socket?.terminate();
    this.#socket = socket;
    this.#hasGreeted = false;
    const reader = new MessageReader();
    socket.binaryType = 'nodebuffer';
    socket.on('message', (frame: Buffer) => {
      // All that one which was replaced still brings comes again over its successor.
      if (this.#socket !== socket) return;
      try {
        const result = reader.read(frame);
        if (result) {
          this.#receive(result.message as Packet<ClientMessage | string>);
        } else {
          // Node would read on as long as bytes arrive; other work gets its turn between two frames.
          socket.pause();
          setImmediate(() => socket.resume());
        }
      } catch (error) {
        console.error('[Bridge] Unreadable message:', error);
        socket.terminate();
      }
    });
    socket.on('error', (error) => console.warn('[Bridge] Connection failed:', error.message));
    socket.on('close', (code) => {
      if (this.#socket !== socket) return;
      this.#socket = null;
      if (code !== BROKEN) this.#isListening = false;
    });
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#isListening = false;
    this.#socket?.terminate();
    this.#socket = null;
  }

  #receive(packet: Packet<ClientMessage | string>): void {
    const [, , message] = packet;
    if (typeof message === 'string') {
      this.#beginWith(message);
      return;
    }
    const call = this.#exchange.take(packet as Packet<ClientMessage>);
    if (call) void this.#answer(this.#exchange, call);
  }

  /** A page that connects anew gets what it may have missed; what was meant for the one before it is dropped. */
  #beginWith(page: string): void {
    if (page !== this.#page) this.#exchange = new Exchange();
    this.#page = page;
    this.#hasGreeted = true;
    this.#isListening = true;
    this.#exchange.startAgain();
    this.#sendWaiting();
  }

  async #answer(
    exchange: Exchange<ServerMessage, ClientMessage>,
    [call, operation, args]: ClientMessage,
  ): Promise<void> {
    try {
      const result = await runForPage(this, () => runOperation({ sender: this }, operation, args));
      exchange.add({ kind: 'answer', call, result });
    } catch (error) {
      exchange.add({ kind: 'failure', call, failure: failureOf(error) });
    }
    this.#sendWaiting();
  }

  /** One message after the other: a small event never overtakes the large one before it. */
  async #sendWaiting(): Promise<void> {
    if (this.#isSending) return;
    this.#isSending = true;
    while (this.#socket && this.#hasGreeted) {
      const [socket, exchange] = [this.#socket, this.#exchange];
      const packet = exchange.next();
      if (!packet) break;
      try {
        let isFirst = true;
        for (const frame of framesOf(packet)) {
          // Waiting until a large frame has left lets other work in between, and keeps memory small.
          if (isFirst && frame.length < 64 * 1024) socket.send(frame);
          else await new Promise<void>((resolve) => socket.send(frame, () => resolve()));
          isFirst = false;
        }
      } catch (error) {
        console.error('[Bridge] Message could not be sent:', error);
        const [number, , message] = packet;
        exchange.forget(number);
        if (message?.kind === 'answer') {
          exchange.add({ kind: 'failure', call: message.call, failure: failureOf(error) });
        }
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
