import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeCertificate } from '#tests/services/certificate.ts';
import { type ServiceServer, startServiceServer, streamOf } from '#tests/services/server.ts';
import { NetworkFetchTimeoutError, networkFetch } from './network-fetch.ts';

let server: ServiceServer;
let folder: string;
let certificate: ReturnType<typeof makeCertificate>;
const environment = { ...process.env };

beforeAll(async () => {
  server = await startServiceServer();
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-network-'));
  certificate = makeCertificate(folder, 'IP:127.0.0.1');
  // As on a company's machine: a proxy on the way, and a certificate that only this system trusts.
  process.env.http_proxy = server.url;
  process.env.SSL_CERT_FILE = certificate.file;
});
afterAll(async () => {
  process.env = environment;
  await server.stop();
  rmSync(folder, { recursive: true, force: true });
});

test('sends bodies as they come, without cookies, and hands over replies as they come', async () => {
  server.on('POST', '/echo', (request) => new Response(request.body, { headers: { 'set-cookie': 'a=1' } }));
  async function* pieces() {
    yield 'first, ';
    await sleep(20);
    yield 'second';
  }
  for (const timeoutMs of [undefined, 0]) {
    const reply = await networkFetch(
      `${server.url}/echo`,
      { method: 'POST', body: streamOf(pieces()), credentials: 'include' },
      { timeoutMs },
    );
    expect(await reply.text()).toBe('first, second');
  }
  expect(server.received('POST', '/echo').some(({ headers }) => headers.has('cookie'))).toBe(false);
});

test('gives up after its time, but on a reply that has begun only when asked to', async () => {
  server.on('GET', '/slow-body', () => {
    async function* pieces() {
      yield 'begun ';
      await sleep(900);
      yield 'and ended';
    }
    return new Response(streamOf(pieces()));
  });
  server.disturb('/silent', 'stall', 2);

  const failure = networkFetch(`${server.url}/silent`, {}, { timeoutMs: 40 });
  await expect(failure).rejects.toThrow(NetworkFetchTimeoutError);
  await expect(failure).rejects.toMatchObject({ timeoutMs: 40 });
  const reply = await networkFetch(`${server.url}/slow-body`, {}, { timeoutMs: 800 });
  expect(await reply.text()).toBe('begun and ended');

  server.on('GET', '/whole', () => new Response('short'));
  const whole = () => networkFetch(`${server.url}/whole`, {}, { timeoutMs: 300, includesBody: true });
  expect(await (await whole()).text()).toBe('short');
  server.disturb('/whole', 'freeze');
  const frozen = await whole();
  await expect(frozen.text()).rejects.toThrow(NetworkFetchTimeoutError);
});

test('ends with the caller’s signal: before, while waiting, and in the middle of the body', async () => {
  server.on('GET', '/endless', () => {
    async function* pieces() {
      for (;;) {
        yield 'more ';
        await sleep(10);
      }
    }
    return new Response(streamOf(pieces()));
  });
  const count = server.requests.length;
  await expect(networkFetch(server.url, { signal: AbortSignal.abort() })).rejects.toThrow(
    expect.objectContaining({ name: 'AbortError' }),
  );
  expect(server.requests).toHaveLength(count);

  const caller = new AbortController();
  server.disturb('/silent', 'stall');
  const waiting = networkFetch(new Request(`${server.url}/silent`, { signal: caller.signal }));
  const reply = await networkFetch(`${server.url}/endless`, { signal: caller.signal });
  const body = reply.text();
  caller.abort();
  for (const ended of [waiting, body]) await expect(ended).rejects.toMatchObject({ name: 'AbortError' });
});

test('goes through the system’s proxy, but not to this machine, and trusts what the system trusts', async () => {
  server.on('GET', '/through', (request) => new Response(request.headers.get('host')));
  const reply = await networkFetch('http://somewhere.test/through');
  expect(await reply.text()).toBe('somewhere.test');
  expect(server.received('GET', 'http://somewhere.test/through')).toHaveLength(1);

  // Secure addresses have a proxy of their own, or none: nobody knows this host.
  const direct = await networkFetch('https://somewhere.test').catch((error) => error);
  expect(direct.cause).toMatchObject({ syscall: 'getaddrinfo' });

  const secure = createServer(certificate, (_request, answer) => answer.end('trusted'));
  secure.listen(0, '127.0.0.1');
  await once(secure, 'listening');
  const { port } = secure.address() as AddressInfo;
  expect(await (await networkFetch(`https://127.0.0.1:${port}`)).text()).toBe('trusted');
  secure.closeAllConnections();
  secure.close();
});
