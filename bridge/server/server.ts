import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { type Door, openDoor, PAGE_HOST, PAGE_ORIGIN } from './door.ts';
import type { OpenPages } from './events.ts';
import { refuse, sendInterfaceFile } from './files.ts';
import { Seat } from './seat.ts';

/** Serves files of the user under one path: recordings, images. Only Orvo's own pages get that far. */
export type FileRoute = (
  request: IncomingMessage,
  response: ServerResponse,
  url: URL,
) => void | Promise<void>;

/** Pages that aren't Orvo's own, on a host of theirs. What belongs to windows never answers there. */
export interface Site {
  answer(request: IncomingMessage, response: ServerResponse, url: URL): void | Promise<void>;
  /** Null refuses a page that has no key, or a wrong one. */
  admit(key: string): ((connection: WebSocket) => void) | null;
}

export interface Admission {
  readonly sender: Seat;
  /** Put into the page by the core, and into no other. */
  readonly token: string;
  /** Ends the page's connection and everything that its token opened. */
  dismiss(): void;
}

export interface BridgeServer {
  readonly port: number;
  readonly pages: OpenPages;
  /** Prepares the place of one window; a second document in the same window takes it over. */
  admit(options?: { isMain?: boolean }): Admission;
  /** `prefix` begins and ends with a slash. */
  serveFiles(prefix: string, route: FileRoute): () => void;
  serveSite(host: string, site: Site): () => void;
  close(): void;
}

/** A browser on this machine sends a whole request within milliseconds. */
const REQUEST_TIMEOUT_MS = 15_000;

export async function startBridgeServer({
  interfaceFolder,
  door,
  framedSites = [],
  requestTimeoutMs = REQUEST_TIMEOUT_MS,
}: {
  interfaceFolder: string;
  /** Its own one when none is given. */
  door?: Door;
  /** Origins whose pages may be shown inside Orvo's own. */
  framedSites?: readonly string[];
  requestTimeoutMs?: number;
}): Promise<BridgeServer> {
  const seats = new Map<string, Seat>();
  const routes = new Map<string, FileRoute>();
  const sites = new Map<string, Site>();
  const entrance = door ?? (await openDoor());
  const ownCookie = `${entrance.cookie.name}=${entrance.cookie.value}`;
  let nextId = 1;
  /**
   * The browser's first page loads while the core still starts. With its document there too early, it would miss what the
   * core puts into it when it makes the window; that may take long, while a dialog asks something.
   */
  const firstSeat = Promise.withResolvers<void>();

  function isOwnRequest(request: IncomingMessage): boolean {
    const { host, origin } = request.headers;
    const site = request.headers['sec-fetch-site'];
    // A page that merely resolves to this port names itself as the host, and a foreign one gives its origin.
    return (
      host === PAGE_HOST &&
      (origin === undefined || origin === PAGE_ORIGIN) &&
      (site === undefined || site === 'same-origin' || site === 'none')
    );
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const site = sites.get(request.headers.host ?? '');
    if (site)
      return site.answer(request, response, new URL(request.url ?? '/', `http://${request.headers.host}`));
    if (!isOwnRequest(request)) return refuse(response, 403);
    const url = new URL(request.url ?? '/', PAGE_ORIGIN);
    // The browser asks for its first page before the core can give it the cookie. That page is an empty frame:
    // what fills it, scripts included, is for those who have the cookie.
    const isFrame = url.pathname === '/';
    const isKnown = request.headers.cookie?.split(/; */).includes(ownCookie);
    if (!isFrame && !isKnown) return refuse(response, 403);
    if (isFrame) await firstSeat.promise;

    for (const [prefix, route] of routes) {
      if (url.pathname.startsWith(prefix)) return route(request, response, url);
    }
    if (request.method !== 'GET' && request.method !== 'HEAD') return refuse(response, 405);
    await sendInterfaceFile(interfaceFolder, url.pathname, response, framedSites);
  }

  const timeouts = {
    headersTimeout: requestTimeoutMs,
    requestTimeout: requestTimeoutMs,
    connectionsCheckingInterval: requestTimeoutMs / 3,
  };
  const server = createServer(timeouts, (request, response) => {
    answer(request, response).catch((error) => {
      console.error('[Bridge] Request failed:', error);
      if (response.headersSent) response.destroy();
      else refuse(response, 500);
    });
  });

  const sockets = new WebSocketServer({
    noServer: true,
    perMessageDeflate: false,
    // Messages come in frames of half a megabyte, whatever their size.
    maxPayload: 512 * 1024 * 1024,
  });
  server.on('upgrade', (request: IncomingMessage, socket: Socket, head: Buffer) => {
    const token = request.headers['sec-websocket-protocol'] ?? '';
    const seat = seats.get(token);
    const { host = '', origin } = request.headers;
    const connect = origin === `http://${host}` ? sites.get(host)?.admit(token) : null;
    if (connect) return sockets.handleUpgrade(request, socket, head, connect);
    if (!seat || origin !== PAGE_ORIGIN || !isOwnRequest(request)) {
      socket.on('error', () => {});
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, (connection) => seat.connect(connection));
  });

  // The door listens in its place; without the event it would let half a request wait for ever.
  server.emit('listening');
  entrance.answer((socket) => server.emit('connection', socket));

  return {
    port: entrance.port,
    pages: {
      all: () => [...seats.values()].filter((seat) => seat.isConnected()),
      main: () => [...seats.values()].findLast((seat) => seat.isMain) ?? null,
    },
    admit({ isMain = false } = {}) {
      const token = randomBytes(32).toString('base64url');
      const seat = new Seat(nextId++, isMain);
      seats.set(token, seat);
      firstSeat.resolve();
      return {
        sender: seat,
        token,
        dismiss() {
          seats.delete(token);
          seat.destroy();
        },
      };
    },
    serveFiles(prefix, route) {
      routes.set(prefix, route);
      return () => routes.delete(prefix);
    },
    serveSite(host, site) {
      sites.set(host, site);
      return () => sites.delete(host);
    },
    close() {
      for (const seat of seats.values()) seat.destroy();
      seats.clear();
      server.close();
      entrance.close();
    },
  };
}
