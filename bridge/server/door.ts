import { randomBytes } from 'node:crypto';
import { type AddressInfo, createServer, type Socket } from 'node:net';

/** The browser maps this name to the loopback port, so pages keep their storage whatever port is free. */
export const PAGE_HOST = 'orvo.localhost';
export const PAGE_ORIGIN = `http://${PAGE_HOST}`;

/** Where connections of windows arrive. They wait until somebody answers them. */
export interface Door {
  readonly port: number;
  /** Whoever has it comes from one of Orvo's own pages. The core puts it into the browser as a cookie. */
  readonly cookie: { origin: string; name: string; value: string };
  answer(onConnection: (socket: Socket) => void): void;
  /** Ends every connection as well. */
  close(): void;
}

/**
 * Takes a free port of the loopback address. The browser has to be told the port when it starts, and starting it is
 * urgent; the web server takes longer to load than the browser needs for its first question.
 */
export async function openDoor(): Promise<Door> {
  const sockets = new Set<Socket>();
  let answer: ((socket: Socket) => void) | null = null;
  const server = createServer({ allowHalfOpen: true, noDelay: true }, (socket) => {
    sockets.add(socket);
    socket.on('close', () => sockets.delete(socket));
    answer?.(socket);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(0, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    cookie: { origin: PAGE_ORIGIN, name: 'orvo', value: randomBytes(32).toString('base64url') },
    answer(onConnection) {
      answer = onConnection;
      for (const socket of sockets) onConnection(socket);
    },
    close() {
      server.close();
      for (const socket of sockets) socket.destroy();
    },
  };
}
