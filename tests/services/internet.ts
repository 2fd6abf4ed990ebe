import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import { type AddressInfo, connect, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createServer as createSecureServer } from 'node:tls';
import { makeCertificate } from './certificate.ts';
import { type ServiceServer, startServiceServer } from './server.ts';

/** All secure addresses of the given names lead to one server; its requests tell by their "host" whom they were for. */
export interface Internet {
  readonly server: ServiceServer;
  /** Who has these variables when it starts, is in it. */
  readonly env: { readonly https_proxy: string; readonly SSL_CERT_FILE: string };
  /** Everybody whom somebody wanted to reach, as "host:port". */
  readonly wanted: readonly string[];
  stop(): Promise<void>;
}

/** Like a company's network: secure connections are passed on unread by a proxy, and there is no other way out. */
export async function startInternet(...names: readonly string[]): Promise<Internet> {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-internet-'));
  const { file, key, cert } = makeCertificate(folder, names.map((name) => `DNS:${name}`).join(','));
  const server = await startServiceServer();
  const secure = createSecureServer({ key, cert }, (socket) => join(socket, server.port));
  const wanted: string[] = [];
  const proxy = createServer((_request, reply) => reply.writeHead(405).end());
  proxy.on('connect', ({ url = '' }, socket: Socket) => {
    wanted.push(url);
    socket.write('HTTP/1.1 200 OK\r\n\r\n');
    join(socket, portOf(secure));
  });
  for (const one of [secure, proxy]) {
    one.listen(0, '127.0.0.1');
    await once(one, 'listening');
  }
  return {
    server,
    env: { https_proxy: `http://127.0.0.1:${portOf(proxy)}`, SSL_CERT_FILE: file },
    wanted,
    async stop() {
      proxy.closeAllConnections();
      proxy.close();
      secure.close();
      await server.stop();
      rmSync(folder, { recursive: true });
    },
  };
}

const portOf = (server: Server) => (server.address() as AddressInfo).port;

function join(socket: Socket, port: number): void {
  const other = connect(port, '127.0.0.1');
  for (const [one, another] of [
    [socket, other],
    [other, socket],
  ] as const) {
    one.on('error', () => another.destroy()).on('close', () => another.destroy());
    one.pipe(another);
  }
}
