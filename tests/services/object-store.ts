import { createHmac, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createReadStream, createWriteStream, mkdtempSync } from 'node:fs';
import { copyFile, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';
import { makeCertificate } from './certificate.ts';

/**
 * What can go wrong: `stall` takes or gives half of the object and then falls silent, `cut` closes the connection there.
 * `refuse` answers that the store is busy.
 */
export type TransferTrouble = 'stall' | 'cut' | 'refuse';

/** Good for one kind of transfer of one object, with exactly these headers. */
export interface TransferAddress {
  url: string;
  method: 'GET' | 'PUT';
  headers: Record<string, string>;
  expiresAt: Date;
}

export interface Transfer {
  readonly method: string;
  readonly key: string;
  /** So far. */
  bytes: number;
  isDone: boolean;
}

/**
 * Keeps files for the cloud. Nobody needs an account here: whoever holds an address may use it, for as long as it is
 * good. The files lie on disk, since recordings are large.
 */
export interface ObjectStore {
  /** Of everything that may be given to the store or had from it. */
  address(method: 'GET' | 'PUT', key: string, headers?: Record<string, string>): TransferAddress;
  /** What an address is for. */
  keyOf(url: string): string;
  /** How long addresses are good that are made from now on. */
  addressSeconds: number;
  /** All that were begun, oldest first. */
  readonly transfers: readonly Transfer[];
  keys(): string[];
  read(key: string): Promise<Buffer>;
  write(key: string, bytes: Uint8Array): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  lose(key: string): void;
  /** The next transfers of this kind meet the trouble. */
  disturb(method: 'GET' | 'PUT', trouble: TransferTrouble, times?: number): void;
  /**
   * Only of a store that is reached securely: what leads a program to it, in its environment. Everything else that isn't
   * on this machine is out of its reach then.
   */
  readonly environment: Readonly<Record<string, string>>;
  stop(): Promise<void>;
}

/** What every client sends of its own accord. Any other header has to be one that the address was made for. */
const USUAL_HEADERS =
  /^(host|connection|content-length|accept|accept-language|accept-encoding|user-agent|sec-fetch-mode|cache-control|pragma|range)$/;

export interface ObjectStoreOptions {
  /** Reached over https, by names of hosts below this domain. */
  secureDomain?: string;
}

export async function startObjectStore({ secureDomain }: ObjectStoreOptions = {}): Promise<ObjectStore> {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-objects-'));
  const secret = randomUUID();
  const objects = new Map<string, string>();
  const transfers: Transfer[] = [];
  const troubles: { method: string; trouble: TransferTrouble }[] = [];
  const servers: Server[] = [];

  const sign = (method: string, key: string, expires: string, headers: Record<string, string>) =>
    createHmac('sha256', secret)
      .update(JSON.stringify([method, key, expires, Object.entries(headers).sort()]))
      .digest('hex');

  async function answer(request: IncomingMessage, reply: ServerResponse): Promise<void> {
    const { method = 'GET', url = '/', headers } = request;
    const { searchParams } = new URL(url, origin);
    const key = keyOf(url);
    const expires = searchParams.get('expires') ?? '';
    const unusual = Object.entries(headers).filter(([name]) => !USUAL_HEADERS.test(name));
    const signature = sign(method, key, expires, Object.fromEntries(unusual) as Record<string, string>);
    if (signature !== searchParams.get('signature')) return refuse(reply, 403, 'SignatureDoesNotMatch');
    if (Number(expires) < Date.now()) return refuse(reply, 403, 'AccessDenied');
    if (method === 'PUT' && !headers['content-length']) return refuse(reply, 411, 'MissingContentLength');

    const file = objects.get(key);
    if (method === 'GET' && !file) return refuse(reply, 404, 'NoSuchKey');
    const index = troubles.findIndex((one) => one.method === method);
    const trouble = index < 0 ? undefined : troubles.splice(index, 1)[0]?.trouble;
    if (trouble === 'refuse') return refuse(reply, 503, 'SlowDown');
    const transfer: Transfer = { method, key, bytes: 0, isDone: false };
    transfers.push(transfer);
    if (method === 'PUT') await take(request, transfer, trouble);
    else await give(reply, transfer, file as string, trouble);
    transfer.isDone = true;
    reply.end();
  }

  async function take(request: IncomingMessage, transfer: Transfer, trouble?: TransferTrouble) {
    const file = path.join(folder, randomUUID());
    const size = Number(request.headers['content-length']);
    await pipeline(countPieces(request, transfer, { size, trouble }), createWriteStream(file));
    // Of an object that came only in part nothing is seen.
    if (transfer.bytes !== size) throw new Error('The object is not whole');
    const before = objects.get(transfer.key);
    objects.set(transfer.key, file);
    if (before) await rm(before);
  }

  async function give(reply: ServerResponse, transfer: Transfer, file: string, trouble?: TransferTrouble) {
    const { size } = await stat(file);
    reply.writeHead(200, { 'content-length': size, 'content-type': 'application/octet-stream' });
    await pipeline(countPieces(createReadStream(file), transfer, { size, trouble }), reply);
  }

  const keyOf = (url: string) => decodeURIComponent(new URL(url, origin).pathname.slice(1));

  const listener = (request: IncomingMessage, reply: ServerResponse) => {
    answer(request, reply).catch(() => reply.destroy());
  };
  const listen = async (server: Server) => {
    servers.push(server);
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    return (server.address() as AddressInfo).port;
  };

  let origin = 'http://127.0.0.1';
  let environment = {};
  if (secureDomain) {
    const host = `0a1b2c3d.${secureDomain}`;
    const { file, key, cert } = makeCertificate(folder, `DNS:${host}`);
    const port = await listen(createSecureServer({ key, cert }, listener));
    environment = { https_proxy: `http://127.0.0.1:${await listen(tunnelTo(port))}`, SSL_CERT_FILE: file };
    origin = `https://${host}`;
  } else {
    origin = `http://127.0.0.1:${await listen(createServer(listener))}`;
  }

  const fileOf = (key: string) => {
    const file = objects.get(key);
    if (!file) throw new Error(`No such object: ${key}`);
    return file;
  };
  const store: ObjectStore = {
    addressSeconds: 900,
    address(method, key, headers = {}) {
      const expiresAt = new Date(Date.now() + store.addressSeconds * 1000);
      const expires = String(expiresAt.getTime());
      const query = new URLSearchParams({ expires, signature: sign(method, key, expires, headers) });
      return { url: `${origin}/${encodeURIComponent(key)}?${query}`, method, headers, expiresAt };
    },
    keyOf,
    transfers,
    keys: () => [...objects.keys()],
    read: (key) => readFile(fileOf(key)),
    async write(key, bytes) {
      const file = path.join(folder, randomUUID());
      await writeFile(file, bytes);
      objects.set(key, file);
    },
    async copy(from, to) {
      const file = path.join(folder, randomUUID());
      await copyFile(fileOf(from), file);
      objects.set(to, file);
    },
    lose: (key) => void objects.delete(key),
    disturb(method, trouble, times = 1) {
      for (let count = 0; count < times; count++) troubles.push({ method, trouble });
    },
    environment,
    async stop() {
      for (const server of servers) {
        server.close();
        server.closeAllConnections();
      }
      await rm(folder, { recursive: true, force: true });
    },
  };
  return store;
}

/** The pieces of an object, until the trouble comes in the middle of it. */
async function* countPieces(
  pieces: AsyncIterable<Buffer>,
  transfer: Transfer,
  { size, trouble }: { size: number; trouble: TransferTrouble | undefined },
): AsyncGenerator<Buffer> {
  const end = trouble ? Math.floor(size / 2) : size;
  for await (const piece of pieces) {
    const part = piece.subarray(0, end - transfer.bytes);
    transfer.bytes += part.length;
    yield part;
    if (!trouble || transfer.bytes < end) continue;
    if (trouble === 'cut') throw new Error('Cut off');
    await new Promise(() => {});
  }
}

function refuse(reply: ServerResponse, status: number, code: string): void {
  const headers = { 'content-type': 'application/xml', connection: 'close' };
  reply.writeHead(status, headers).end(`<?xml version="1.0"?><Error><Code>${code}</Code></Error>`);
}

/** Like a company's proxy, but all ways end at one port of this machine. */
function tunnelTo(port: number): Server {
  const proxy = createServer((_request, reply) => reply.writeHead(405).end());
  return proxy.on('connect', (_request, socket) => {
    const inside = connect(port, '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'));
    inside.on('error', () => socket.destroy()).pipe(socket);
    socket.on('error', () => inside.destroy()).pipe(inside);
  });
}
