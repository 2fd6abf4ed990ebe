/*
 * Tests the announcement service against a test cloud over real requests and sockets. The cloud
 * and the program are shared by all tests, while each test gets a new service with very short
 * delays. One pretended page collects in `events` whatever is broadcast to the windows.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { NotificationService } from './notification-service.ts';

/** The machine may be busy with other tests. */
const soon = <T>(check: () => T) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

let cloud: Cloud;
let orvo: TestProgram;
let service: NotificationService;
let events: [name: string, payload: unknown][];

beforeAll(async () => {
  cloud = await startCloud();
  // Gives the program the cloud's settings, so the service finds its addresses there.
  orvo = createTestProgram(cloud.settings);
  const page: Sender = {
    id: 1,
    isDestroyed: () => false,
    send: (name, payload) => events.push([name, payload]),
  };
  connectPages({ all: () => [page], main: () => page });
});
beforeEach(() => {
  events = [];
  // Both reconnect delays are multiples of 7 and the 500 is not, which lets `waits` below pick the
  // reconnect timers out of all others.
  service = new NotificationService({ initialMs: 7, maximumMs: 28, acceptMs: 500 });
});
// Otherwise its socket would still be listening during the next test.
afterEach(() => service.disconnectWebSocket());
afterAll(async () => {
  connectPages(null);
  orvo.remove();
  await cloud.stop();
});

test('lists the announcements of a platform, and opens single ones', async () => {
  const { published } = cloud.announcements;
  for (const [id, platforms] of Object.entries({ a: ['linux'], b: ['darwin'], c: ['linux', 'darwin'] })) {
    published.set(id, { id, platforms });
  }
  expect(await service.fetchNotifications('ko', 'linux')).toEqual({
    ok: true,
    docs: [published.get('a'), published.get('c')],
    totalDocs: 2,
    page: 1,
  });
  expect(decodeURIComponent(cloud.requests.at(-1)?.path ?? '')).toBe(
    '/content/announcements?depth=0&locale=ko&where[platforms.name][equals]=linux&page=1&limit=20',
  );
  expect(await service.fetchNotificationDetail('b', 'en')).toEqual(published.get('b'));
  // Encoded, the id stays a single step of the path and does not lead to announcement `a`.
  expect(await service.fetchNotificationDetail('../a', 'en')).toBeNull();

  // A lost connection, a page that isn't JSON, JSON without a list and an error status all give
  // the same answer.
  for (const trouble of [
    'drop',
    () => new Response('<html>'),
    () => Response.json({ errors: [] }),
    () => new Response('', { status: 500 }),
  ] as const) {
    cloud.disturb('/content/announcements', trouble);
    expect(await service.fetchNotifications('ko', 'linux')).toEqual({
      ok: false,
      reason: 'network_unavailable',
    });
  }
});

test('new announcements reach the windows, and only they', async () => {
  service.connectWebSocket();
  // A second call while a socket exists changes nothing: one listener is expected.
  service.connectWebSocket();
  await soon(() => expect(cloud.announcements.listeners.size).toBe(1));
  expect(cloud.announcements.shards.at(-1)).toMatch(/^[0-3]$/);
  // None of these may be passed on. They travel on the same socket before the valid one, so once
  // that has arrived, they have been dealt with.
  for (const message of ['not JSON', 'null', { type: 'ping', data: {} }, { type: 'update' }]) {
    cloud.announcements.tell(message);
  }
  cloud.announcements.tell({ type: 'update', data: { id: 'a-ko' } });
  await soon(() => expect(events).toEqual([['notifications:published', { id: 'a-ko' }]]));
});

test('a lost connection comes back, later each time until it holds', async () => {
  const timers = vi.spyOn(globalThis, 'setTimeout');
  const waits = () => timers.mock.calls.map(([, wait]) => wait).filter((wait) => wait && wait % 7 === 0);
  const drop = () => {
    for (const socket of cloud.announcements.listeners) socket.terminate();
  };
  // A socket left from the test before would be counted as this one's.
  await soon(() => expect(cloud.announcements.listeners.size).toBe(0));
  cloud.disturb('/content/live', 'drop', 4);
  service.connectWebSocket();
  await soon(() => expect(cloud.announcements.listeners.size).toBe(1));
  // Each wait doubles up to the maximum of 28; the fifth connection holds.
  expect(waits()).toEqual([7, 14, 28, 28]);
  expect(events).toEqual(Array(4).fill(['notifications:reconnected', undefined]));

  // The next server takes the connection and never answers.
  cloud.disturb('/content/live', 'stall');
  drop();
  // The connection that held had set the delay back to 7. The next one is given up after 500 ms
  // without an answer, and 14 follows.
  await soon(() => expect(waits()).toEqual([7, 14, 28, 28, 7, 14]));
  await soon(() => expect(cloud.announcements.listeners.size).toBe(1));
  timers.mockRestore();
});

test('a connection that is ended on purpose stays so, even while it waits to come back', async () => {
  const patient = new NotificationService({ initialMs: 210, maximumMs: 210 });
  const timers = vi.spyOn(globalThis, 'setTimeout');
  cloud.disturb('/content/live', 'drop');
  patient.connectWebSocket();
  // The connection must be lost and the retry waiting before it is ended.
  await soon(() => expect(timers.mock.calls.some(([, wait]) => wait === 210)).toBe(true));
  timers.mockRestore();
  patient.disconnectWebSocket();
  // However busy the machine is, the earlier of two timers runs first.
  await new Promise((resolve) => setTimeout(resolve, 250));
  // A retry would have broadcast `notifications:reconnected` after 210 ms.
  expect(events).toEqual([]);
});
