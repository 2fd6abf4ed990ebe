import { once } from 'node:events';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Internet, startInternet } from '#tests/services/internet.ts';
import { joinSystemNetwork, leaveConnections } from './system-network.ts';

const environment = { ...process.env };
let internet: Internet;

beforeAll(async () => {
  internet = await startInternet('service.test');
  internet.server.on('GET', '/', () => new Response('secure'));
  internet.server.sockets('/', (socket) => socket.send('open'));
  // Has to come before joining, which reads the proxy and certificate settings from the
  // environment.
  Object.assign(process.env, internet.env);
  await joinSystemNetwork();
});
afterAll(async () => {
  process.env = environment;
  await internet.stop();
});

test('secure requests and sockets go through a proxy that only passes connections on', async () => {
  expect(await (await fetch('https://service.test/')).text()).toBe('secure');
  const socket = new WebSocket('wss://service.test/');
  const [{ data }] = await once(socket, 'message');
  expect(data).toBe('open');
  socket.close();
  // One tunnel for the request, one for the socket.
  expect(internet.wanted).toEqual(['service.test:443', 'service.test:443']);
});

test('what a long sleep has cut off fails at once, and the next request gets through', async () => {
  internet.server.disturb('/', 'freeze');
  const silent = await fetch('https://service.test/');
  // Must be under way before the connections are dropped, so that there is something to fail.
  const reading = silent.text();
  leaveConnections();
  await expect(reading).rejects.toThrow('terminated');
  expect(await (await fetch('https://service.test/')).text()).toBe('secure');
});
