import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream as NodeStream } from 'node:stream/web';
import { type WebSocket, WebSocketServer } from 'ws';

export interface ReceivedRequest {
  method: string;
  /** With the query. */
  path: string;
  headers: Headers;
  body: Buffer;
  json<T>(): T;
}

type PathParameters = Readonly<Record<string, string | undefined>>;
type Route = (request: Request, parameters: PathParameters) => Response | Promise<Response>;

/**
 * What can go wrong on the way: `stall` never answers, `drop` closes the connection without an answer. `cut` and
 * `freeze` send the head and half of the body of the right answer, and then close the connection or fall silent. A
 * function answers in place of the service.
 */
export type Trouble = 'stall' | 'drop' | 'cut' | 'freeze' | (() => Response);

export interface ServiceServer {
  /** "http://127.0.0.1:PORT", without a slash at the end. */
  readonly url: string;
  readonly port: number;
  /** Everything that arrived, oldest first. */
  readonly requests: ReceivedRequest[];
  received(method: string, path: string): ReceivedRequest[];
  /** `on('GET', '/api/notes/:id', (request, { id }) => Response.json(…))`; the latest route of a path counts. */
  on(method: string, path: string, route: Route): void;
  /** The next `times` requests of a path meet this trouble. */
  disturb(path: string, trouble: Trouble, times?: number): void;
  /** Ends all trouble of a path. */
  calm(path: string): void;
  /** Accepts WebSockets at a path; the connected ones are in the answer, which stays up to date. */
  sockets(path: string, onConnection?: (socket: WebSocket, query: URLSearchParams) => void): Set<WebSocket>;
  stop(): Promise<void>;
}

/** A real server on a free port of this machine, for what tests need of a service on the internet. */
export async function startServiceServer(
  /** Headers of every reply of the service itself, by path pattern. */
  usualHeaders: Readonly<Record<string, Readonly<Record<string, string>>>> = {},
  /** Any free one, unless somebody has to find it again. */
  wantedPort = 0,
): Promise<ServiceServer> {
  const requests: ReceivedRequest[] = [];
  const routes: { method: string; pattern: URLPattern; route: Route }[] = [];
  const troubles: { path: string; trouble: Trouble }[] = [];
  const channels = new Map<string, WebSocketServer>();

  const server = createServer((incoming, outgoing) => {
    answer(incoming, outgoing).catch(() => outgoing.destroy());
  });

  async function answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const { method = 'GET', url: path = '/' } = incoming;
    const address = new URL(path, 'http://service');
    const headers = new Headers();
    for (const [name, value] of Object.entries(incoming.headersDistinct)) {
      for (const one of value ?? []) headers.append(name, one);
    }
    const body = await buffer(incoming);
    requests.push({ method, path, headers, body, json: () => JSON.parse(body.toString()) });

    const trouble = takeTrouble(address.pathname);
    if (trouble === 'stall') return;
    if (trouble === 'drop') return void incoming.socket.destroy();
    if (typeof trouble === 'function') return send(trouble(), outgoing);

    const found = routes.findLast(
      (one) => one.method === method && one.pattern.test({ pathname: address.pathname }),
    );
    if (!found) return send(new Response('No such route', { status: 404 }), outgoing);
    const request = new Request(address, { method, headers, ...(body.length > 0 && { body }) });
    const parameters = found.pattern.exec({ pathname: address.pathname })?.pathname.groups ?? {};
    const reply = await found.route(request, parameters);
    for (const [pattern, usual] of Object.entries(usualHeaders)) {
      if (!new URLPattern({ pathname: pattern }).test({ pathname: address.pathname })) continue;
      for (const [name, value] of Object.entries(usual)) reply.headers.set(name, value);
    }
    await send(reply, outgoing, trouble);
  }

  function takeTrouble(pathname: string): Trouble | undefined {
    const index = troubles.findIndex(({ path }) => path === pathname);
    return index < 0 ? undefined : troubles.splice(index, 1)[0]?.trouble;
  }

  server.on('upgrade', (request, socket, head) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://service');
    const channel = channels.get(pathname);
    const trouble = takeTrouble(pathname);
    // Nobody looks after a connection that was to become a socket, so it is ended here when the other side goes.
    if (trouble === 'stall') return void socket.on('end', () => socket.destroy()).resume();
    if (!channel || trouble) return socket.destroy();
    channel.handleUpgrade(request, socket, head, (connection) => {
      channel.emit('connection', connection, searchParams);
    });
  });

  server.listen(wantedPort, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;

  return {
    url: `http://127.0.0.1:${port}`,
    port,
    requests,
    received: (method, path) =>
      requests.filter((one) => one.method === method && one.path.split('?', 1)[0] === path),
    on(method, path, route) {
      routes.push({ method, pattern: new URLPattern({ pathname: path }), route });
    },
    disturb(path, trouble, times = 1) {
      for (let count = 0; count < times; count++) troubles.push({ path, trouble });
    },
    calm(path) {
      troubles.splice(0, troubles.length, ...troubles.filter((one) => one.path !== path));
    },
    sockets(path, onConnection) {
      const channel = new WebSocketServer({ noServer: true });
      if (onConnection) channel.on('connection', onConnection);
      channels.set(path, channel);
      return channel.clients;
    },
    async stop() {
      for (const channel of channels.values()) for (const socket of channel.clients) socket.terminate();
      server.close();
      server.closeAllConnections();
      await once(server, 'close');
    },
  };
}

async function send(reply: Response, outgoing: ServerResponse, trouble?: 'cut' | 'freeze'): Promise<void> {
  const headers = [...reply.headers].flat();
  if (trouble) {
    const whole = Buffer.from(await reply.arrayBuffer());
    outgoing.writeHead(reply.status, [...headers, 'content-length', String(Math.max(whole.length, 2))]);
    outgoing.write(whole.subarray(0, whole.length / 2), () => {
      if (trouble === 'cut') outgoing.destroy();
    });
    return;
  }
  outgoing.writeHead(reply.status, reply.statusText, headers);
  if (!reply.body) return void outgoing.end();
  // A body that fails cuts the connection.
  await pipeline(Readable.fromWeb(reply.body as NodeStream), outgoing);
}

/** A body that comes piece by piece. */
export function streamOf(pieces: AsyncIterable<string>): ReadableStream<Uint8Array> {
  return Readable.toWeb(Readable.from(pieces, { objectMode: false })) as ReadableStream<Uint8Array>;
}
