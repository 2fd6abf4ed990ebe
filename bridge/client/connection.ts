import { Exchange, type Packet } from '#bridge/contract/exchange.ts';
import {
  type ClientMessage,
  type Failure,
  framesOf,
  MessageReader,
  type ServerMessage,
} from '#bridge/contract/wire.ts';

/** What every call and every event of a window goes through. */
export interface Connection {
  invoke(name: string, args: unknown[]): Promise<unknown>;
  listen(event: string, listener: (payload: unknown) => void): () => void;
}

interface Call {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The core keeps what it has sent until it hears that it arrived; mostly the next call says so. */
const RECEIPT_PAUSE_MS = 1000;
/** Between tries to connect again; the first comes at once. */
const LONGEST_PAUSE_MS = 2000;

/** The core's own message, as it was thrown there. */
function errorOf({ name, message, code }: Failure): Error {
  const error = new Error(message);
  error.name = name;
  return code === undefined ? error : Object.assign(error, { code });
}

/**
 * Speaks with the core, and opens another socket whenever the one in use breaks. Calls wait meanwhile; those that the core
 * already had are not run again, and neither their answers nor events are lost.
 */
export function connect(open: () => WebSocket, first = open()): Connection {
  const page = crypto.randomUUID();
  const exchange = new Exchange<ClientMessage, ServerMessage>();
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let socket = first;
  let lastCall = 0;
  let pause = 0;
  let willSendReceipt = false;

  function send(packet: Packet<ClientMessage | string>): void {
    for (const frame of framesOf(packet)) socket.send(frame as Uint8Array<ArrayBuffer>);
  }

  function sendWaiting(): void {
    if (socket.readyState !== WebSocket.OPEN) return;
    for (let packet = exchange.next(); packet; packet = exchange.next()) {
      try {
        send(packet);
      } catch (error) {
        // Something in the arguments can't cross.
        const [number, , message] = packet;
        exchange.forget(number);
        if (message) settle(message[0], (call) => call.reject(error as Error));
      }
    }
  }

  function settle(number: number, end: (call: Call) => void): void {
    const call = calls.get(number);
    calls.delete(number);
    if (call) end(call);
  }

  function receive(message: ServerMessage): void {
    if (message.kind === 'event') tell(message.event, message.payload);
    else if (message.kind === 'answer') settle(message.call, (call) => call.resolve(message.result));
    else settle(message.call, (call) => call.reject(errorOf(message.failure)));
  }

  function tell(event: string, payload: unknown): void {
    // A listener may remove itself while it runs.
    for (const listener of [...(listeners.get(event) ?? [])]) {
      try {
        listener(payload);
      } catch (error) {
        // The others shall hear the event all the same, and the page's error handlers this failure.
        reportError(error);
      }
    }
  }

  function sendReceipt(): void {
    willSendReceipt = false;
    const receipt = socket.readyState === WebSocket.OPEN ? exchange.receipt() : null;
    if (receipt) send(receipt);
  }

  function speakOver(next: WebSocket): void {
    socket = next;
    const reader = new MessageReader();
    const begin = () => {
      // The core tells by it whether the window's page is still the same.
      send([0, 0, page]);
      exchange.startAgain();
      sendWaiting();
    };
    next.binaryType = 'arraybuffer';
    if (next.readyState === WebSocket.OPEN) begin();
    else next.addEventListener('open', begin);
    next.addEventListener('message', ({ data }: MessageEvent<ArrayBuffer>) => {
      const result = reader.read(new Uint8Array(data));
      if (!result) return;
      pause = 0;
      const message = exchange.take(result.message as Packet<ServerMessage>);
      if (!message) return;
      if (!willSendReceipt) setTimeout(sendReceipt, RECEIPT_PAUSE_MS);
      willSendReceipt = true;
      receive(message);
    });
    const renew = () => {
      setTimeout(() => speakOver(open()), pause);
      pause = Math.min(LONGEST_PAUSE_MS, 2 * pause + 50);
    };
    // The page's first socket is older than this program, and may have ended before anybody listened.
    if (next.readyState === WebSocket.CLOSED) renew();
    else next.addEventListener('close', renew);
  }
  speakOver(first);

  return {
    invoke(name, args) {
      return new Promise((resolve, reject) => {
        const call = ++lastCall;
        calls.set(call, { resolve, reject });
        exchange.add([call, name, args]);
        sendWaiting();
      });
    },
    listen(event, listener) {
      const all = listeners.get(event) ?? new Set();
      listeners.set(event, all);
      // The same function may listen twice; each has its own end.
      const own = (payload: unknown) => listener(payload);
      all.add(own);
      return () => all.delete(own);
    },
  };
}
