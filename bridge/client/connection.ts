import type { ServerMessage } from '#bridge/contract/wire.ts';
import { type ClientMessage, type Failure, framesOf, MessageReader } from '#bridge/contract/wire.ts';

/** What every call and every event of a window goes through. */
export interface Connection {
  invoke(name: string, args: unknown[]): Promise<unknown>;
  listen(event: string, listener: (payload: unknown) => void): () => void;
}

interface Call {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** The core's own message, as it was thrown there. */
function errorOf({ name, message, code }: Failure): Error {
  const error = new Error(message);
  error.name = name;
  return code === undefined ? error : Object.assign(error, { code });
}

export function connect(socket: WebSocket): Connection {
  const calls = new Map<number, Call>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const reader = new MessageReader();
  /** Frames asked for before the connection stood. */
  let early: Uint8Array[] | null = socket.readyState === WebSocket.CONNECTING ? [] : null;
  let lastCall = 0;

  const send = (frame: Uint8Array) => socket.send(frame as Uint8Array<ArrayBuffer>);

  function receive(message: ServerMessage): void {
    if (message.kind === 'event') {
      // A listener may remove itself while it runs.
      for (const listener of [...(listeners.get(message.event) ?? [])]) {
        try {
          listener(message.payload);
        } catch (error) {
          // The others shall hear the event all the same, and the page's error handlers this failure.
          reportError(error);
        }
      }
      return;
    }
    const call = calls.get(message.call);
    calls.delete(message.call);
    if (message.kind === 'answer') call?.resolve(message.result);
    else call?.reject(errorOf(message.failure));
  }

  socket.binaryType = 'arraybuffer';
  socket.addEventListener('open', () => {
    for (const frame of early ?? []) send(frame);
    early = null;
  });
  socket.addEventListener('message', (event: MessageEvent<ArrayBuffer>) => {
    const result = reader.read(new Uint8Array(event.data));
    if (result) receive(result.message as ServerMessage);
  });
  socket.addEventListener('close', () => {
    for (const call of calls.values()) call.reject(new Error('The connection to Orvo has ended'));
    calls.clear();
  });

  return {
    invoke(name, args) {
      return new Promise((resolve, reject) => {
        if (socket.readyState > WebSocket.OPEN) throw new Error('The connection to Orvo has ended');
        const call = ++lastCall;
        const message: ClientMessage = [call, name, args];
        for (const frame of framesOf(message)) {
          if (early) early.push(frame.slice());
          else send(frame);
        }
        calls.set(call, { resolve, reject });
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
