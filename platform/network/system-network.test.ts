import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { type AddressInfo, connect } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { makeCertificate } from '#tests/services/certificate.ts';
import { joinSystemNetwork } from './system-network.ts';

const environment = { ...process.env };
const servers: Server[] = [];
const tunnels: (string | undefined)[] = [];
let folder: string;

async function listen(server: Server): Promise<number> {
  servers.push(server);
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  return (server.address() as AddressInfo).port;
}

beforeAll(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-proxy-'));
  const { file, key, cert } = makeCertificate(folder, 'DNS:service.test');
  const service = createSecureServer({ key, cert }, (_request, reply) => reply.end('secure'));
  new WebSocketServer({ server: service }).on('connection', (socket) => socket.send('open'));
  const port = await listen(service);
  // Like most companies' proxies: secure connections are passed on unread, and there is no other way out.
  const proxy = createServer((_request, reply) => reply.writeHead(405).end());
  proxy.on('connect', ({ url }, socket) => {
    tunnels.push(url);
    const outside = connect(port, '127.0.0.1', () => socket.write('HTTP/1.1 200 OK\r\n\r\n'));
    outside.on('error', () => socket.destroy()).pipe(socket);
    socket.on('error', () => outside.destroy()).pipe(outside);
  });
  process.env.https_proxy = `http://127.0.0.1:${await listen(proxy)}`;
  process.env.SSL_CERT_FILE = file;
  await joinSystemNetwork();
});
afterAll(() => {
  process.env = environment;
  for (const server of servers) {
    server.closeAllConnections();
    server.close();
  }
  rmSync(folder, { recursive: true });
});

test('secure requests and sockets go through a proxy that only passes connections on', async () => {
  expect(await (await fetch('https://service.test/')).text()).toBe('secure');
  const socket = new WebSocket('wss://service.test/');
  const [{ data }] = await once(socket, 'message');
  expect(data).toBe('open');
  socket.close();
  expect(tunnels).toEqual(['service.test:443', 'service.test:443']);
});
