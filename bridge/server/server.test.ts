/*
 * Runs a bridge server on loopback sockets and talks to it through the client's own API, raw
 * sockets and plain HTTP requests. A call goes from a document's API over its WebSocket to a
 * handler registered here, and the handlers that serve most tests note their caller in one shared
 * list. Tests that count or compare callers replace that list first. Handlers, account runner and
 * connected pages are state of the imported modules, so they are set up once for all tests, and
 * whatever a test changes there it has to put back.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect as connectTo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { WebSocket as Socket } from 'ws';
import { type Api, createApi } from '#bridge/client/api.ts';
import { connect } from '#bridge/client/connection.ts';
import { type Caller, OutsideCallRefusedError, windowlessEvent } from './caller.ts';
import { type Door, openDoor, PAGE_HOST, PAGE_ORIGIN } from './door.ts';
import { connectPages, safeBroadcast, safeSend, sendToMainWindow } from './events.ts';
import { createIpcHandler, expectFailures, runOperation, setAccountRunner } from './registry.ts';
import { type Admission, type BridgeServer, startBridgeServer } from './server.ts';

/** Reading these settings takes a while, or fails. */
const SLOW = 'wiki';
const BROKEN = 'customPrompts';

let folder: string;
let door: Door;
let server: BridgeServer;
let callers: Caller[] = [];

beforeAll(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-bridge-'));
  mkdirSync(path.join(folder, 'assets'));
  writeFileSync(path.join(folder, 'index.html'), '<p>Orvo</p>');
  writeFileSync(path.join(folder, 'assets', 'main.js'), '1');
  door = await openDoor();
  server = await startBridgeServer({ interfaceFolder: folder, door });
  // Without this, broadcasts would reach no page and `sendToMainWindow` would return false.
  connectPages(server.pages);
  server.serveFiles('/media/', (_request, response) => void response.end('recording'));

  createIpcHandler('storage:get', (caller, namespace, key) => {
    callers.push(caller);
    // The delay follows from the key, so answers come back in another order than the calls: key 39
    // waits 19 ms, while key 40, asked just after it, waits 0.
    if (namespace === SLOW) return sleep(Number(key) % 20, key);
    if (namespace === BROKEN) throw Object.assign(new Error('Nope'), { code: 'E_NOPE' });
    return key;
  });
  // The answer is a mere boolean, so that a large value crosses in one direction only.
  createIpcHandler(
    'storage:set',
    (_caller, _namespace, _key, value) => (value as Uint8Array).length === 50e6,
  );
  // Made once in advance, so that filling it doesn't count as work of the core while a transfer is
  // measured.
  const audio = new Uint8Array(50e6).fill(7);
  createIpcHandler('storage:getAll', () => ({ take: audio }));
  createIpcHandler('noteComponents:getByNoteId', (caller, noteId) => {
    callers.push(caller);
    return [{ id: noteId }] as never;
  });
});

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

const ownHeaders = { host: PAGE_HOST, origin: PAGE_ORIGIN };

/**
 * The token travels as the WebSocket subprotocol. Headers given by the caller come last and so
 * replace the page's own host or origin, which lets a test change exactly one of them.
 */
function openSocket(token: string, headers: Record<string, string> = {}): Socket {
  const socket = new Socket(`ws://127.0.0.1:${server.port}/bridge`, token, {
    headers: { ...ownHeaders, ...headers },
  });
  // A page goes on trying to connect when the server has closed behind the last test.
  socket.on('error', () => {});
  return socket;
}

interface Document {
  api: Api;
  /** Its connection breaks. */
  break(): void;
  /** It makes way for the window's next document. */
  leave(): void;
}

function loadDocument(token: string): Document {
  let hasLeft = false;
  let socket: Socket;
  const open = () => {
    // The client tries to connect again after a close. A bare `EventTarget` never opens, so a
    // document that has left can't take the seat back from its successor, whose socket the seat
    // would terminate.
    if (hasLeft) return new EventTarget() as WebSocket;
    socket = openSocket(token);
    return socket as unknown as WebSocket;
  };
  return {
    api: createApi(connect(open)),
    // Ends the socket without a closing handshake. The server sees that as code 1006 and keeps the
    // page listening, so what is sent meanwhile waits for the next connection.
    break: () => socket.terminate(),
    leave() {
      hasLeft = true;
      // A regular closing code makes the seat stop listening, after which `safeSend` returns false
      // until another document greets.
      socket.close(1001);
    },
  };
}

/**
 * Every call admits a new window. Its token stays good for further documents of the same window,
 * until the admission is dismissed.
 */
function openPage(options?: { isMain?: boolean }): Document & { admission: Admission } {
  const admission = server.admit(options);
  return { admission, ...loadDocument(admission.token) };
}

function statusOf(pathname: string, headers: Record<string, string>): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port: server.port, path: pathname, headers }, (response) => {
      // The body has to be drained, or the response would never end and would hold its connection.
      response.resume();
      resolve(response.statusCode);
    })
      .on('error', reject)
      .end();
  });
}

test('whoever sends half a request, or none, is not waited for', async () => {
  // A server of its own, so that the short timeout doesn't touch the other tests.
  const impatient = await startBridgeServer({ interfaceFolder: folder, requestTimeoutMs: 300 });
  // Three ways to stall: no byte at all, a header cut off in the middle, and a body of which 4 of
  // the announced 9 bytes arrive.
  const ends = [
    '',
    'GET / HTTP/1.1\r\nHost: ',
    `POST / HTTP/1.1\r\nHost: ${PAGE_HOST}\r\nContent-Length: 9\r\n\r\nhalf`,
  ].map((half) => {
    const socket = connectTo({ host: '127.0.0.1', port: impatient.port });
    // Without `resume` nobody would read the socket, and its end might go unnoticed. A connection
    // that the server keeps open leaves the promise pending, and the test runs into its time
    // limit.
    socket.resume().write(half);
    return once(socket, 'close');
  });
  await Promise.all(ends);
  impatient.close();
});

test('calls answer the core’s own value or failure, each in the name of its window', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const [one, two] = [openPage(), openPage()];
  callers = [];
  expect(await one.api.storage.get('settings', 'theme')).toBe('theme');
  expect(await two.api.storage.get('settings', 'language')).toBe('language');
  expect(callers.map(({ sender }) => sender)).toEqual([one.admission.sender, two.admission.sender]);

  await expect(one.api.storage.get(BROKEN, '')).rejects.toMatchObject({ message: 'Nope', code: 'E_NOPE' });
  expect(log.mock.calls).toEqual([['[IPC Error] storage:get:', expect.any(Error)]]);
  // The same failure now counts as ordinary: it still reaches the page, but adds no second line to
  // the log. Calling `stop` takes the rule back, because it holds for every operation.
  const stop = expectFailures((error) => (error as Error).message === 'Nope');
  await expect(one.api.storage.get(BROKEN, '')).rejects.toThrow(/^Nope$/);
  stop();
  expect(log).toHaveBeenCalledTimes(1);
  await expect(one.api.storage.clear('settings')).rejects.toThrow('Unknown operation: storage:clear');
  // Nested groups of the API turn into a dotted operation name, as the expected message shows.
  const { plugins } = one.api as unknown as { plugins: { marketplace: { list(): Promise<unknown> } } };
  await expect(plugins.marketplace.list()).rejects.toThrow('Unknown operation: plugins:marketplace.list');
  log.mockRestore();
});

test('outside pages, other programs, plugin pages and stale tokens get nothing', async () => {
  const { admission } = openPage();
  const stale = server.admit();
  stale.dismiss();
  const port = `:${server.port}`;

  // Tells whether the server accepted the upgrade; a refused one shows up as an error of the
  // socket.
  const answers = async (token: string, headers: Record<string, string>) => {
    const socket = openSocket(token, headers);
    const opened = await new Promise((resolve) => {
      socket.on('open', () => resolve(true));
      socket.on('error', () => resolve(false));
    });
    socket.terminate();
    return opened;
  };
  // The same token with the page's own headers does open, so each refusal below comes from the one
  // thing its row changes.
  expect(await answers(admission.token, {})).toBe(true);
  const sockets: [string, string, Record<string, string>][] = [
    ['another program without a token', 'guess', {}],
    ['a closed window', stale.token, {}],
    ['an outside page', admission.token, { origin: 'https://example.com' }],
    ['a plugin page', admission.token, { origin: 'http://plugin.localhost' }],
    ['a page whose name was pointed here', admission.token, { host: `127.0.0.1${port}` }],
  ];
  // The description is compared along with the result, so that a failure names its case.
  for (const [who, token, headers] of sockets)
    expect([who, await answers(token, headers)]).toEqual([who, false]);

  const own = { host: PAGE_HOST, cookie: `${door.cookie.name}=${door.cookie.value}` };
  // One address for each way of serving: a page, since the path has no extension, a file of the
  // built interface, and a handler registered for a prefix.
  for (const address of ['/recording-chip', '/assets/main.js', '/media/1']) {
    expect(await statusOf(address, own)).toBe(200);
    const requests: Record<string, string>[] = [
      { host: PAGE_HOST },
      { ...own, cookie: 'orvo=guess' },
      { ...own, host: `localhost${port}` },
      { ...own, origin: 'http://plugin.localhost' },
      { ...own, 'sec-fetch-site': 'cross-site' },
    ];
    for (const headers of requests) expect(await statusOf(address, headers)).toBe(403);
  }
  // The frame of a page has nothing in it, but is still nobody else's to show.
  expect(await statusOf('/', { host: PAGE_HOST })).toBe(200);
  expect(await statusOf('/', { host: PAGE_HOST, 'sec-fetch-site': 'cross-site' })).toBe(403);
  // The ending matters: a path without an extension is answered with a page and would not show
  // that files beyond the folder stay out of reach.
  expect(await statusOf('/..%2f..%2fetc/passwd.txt', own)).toBe(404);
});

test('50 MB cross in one call while the core stays responsive', async () => {
  const { token } = server.admit();
  // The page runs in a thread of its own, because its work would otherwise count towards the
  // core's turns.
  const page = new Worker(path.join(import.meta.dirname, 'test-page.ts'), {
    workerData: { address: `ws://127.0.0.1:${server.port}/bridge`, token, headers: ownHeaders },
  });
  /** The longest that the core worked without a pause, in processor time: others on this machine don't count. */
  const longestTurn = async (direction: 'up' | 'down') => {
    let longest = 0;
    let last = process.threadCpuUsage();
    // Schedules itself again and again, so two runs lie one round of the event loop apart. The
    // processor time used between them is how long other work had to wait.
    const turn = () => {
      const now = process.threadCpuUsage();
      longest = Math.max(longest, now.user + now.system - last.user - last.system);
      last = now;
      next = setImmediate(turn);
    };
    let next = setImmediate(turn);
    page.postMessage(direction);
    const [isRight] = await once(page, 'message');
    clearImmediate(next);
    expect(isRight).toBe(true);
    // `threadCpuUsage` counts microseconds; the limit below is in milliseconds.
    return longest / 1000;
  };
  for (const direction of ['up', 'down'] as const) {
    // A garbage collection may fall into one of the tries.
    let best = Number.POSITIVE_INFINITY;
    // Stops at the first try that is good enough: after 50 ms and then 20 ms there is no third
    // one, and 20 counts.
    for (let tries = 0; tries < 5 && best > 34; tries++) best = Math.min(best, await longestTurn(direction));
    expect(best).toBeLessThan(34);
  }
  await page.terminate();
});

test('events reach the right windows in order, and never a page that is gone', async () => {
  const [main, other] = [openPage({ isMain: true }), openPage()];
  // An answered call proves that the page has greeted. Before that the seat isn't listening, and
  // events sent to it would be refused.
  await Promise.all([main, other].map(({ api }) => api.storage.get('settings', 'open')));
  const heard: [string, unknown][] = [];
  main.api.storage.onReset(({ namespace }) => heard.push(['main', namespace.length]));
  const stop = other.api.storage.onReset(({ namespace }) => heard.push(['other', namespace.length]));

  // This one needs many frames, and the short broadcast follows at once. The main window must
  // still hear them in the order of sending, hence the lengths 2,000,000 and 2 below.
  sendToMainWindow('storage:reset', { namespace: 'x'.repeat(2_000_000) });
  safeBroadcast('storage:reset', { namespace: 'ab' });
  await vi.waitFor(() => expect(heard.length).toBe(3));
  // Looks at the main window alone, since nothing fixes the order between two windows.
  expect(heard.filter(([who]) => who === 'main').map(([, length]) => length)).toEqual([2_000_000, 2]);
  stop();

  other.leave();
  // The close takes a moment to reach the server, so the refusal is waited for.
  await vi.waitFor(() =>
    expect(safeSend(other.admission.sender, 'storage:reset', { namespace: '' })).toBe(false),
  );
  // The window's next document takes its place, even where the last one went in the middle of a long message.
  const load = async () => {
    const loaded = loadDocument(other.admission.token);
    await loaded.api.storage.get('settings', 'open');
    return loaded;
  };
  const second = await load();
  // True only means that the event was queued. The document leaves while it is on its way, and its
  // successor must not get the rest of it.
  expect(safeSend(other.admission.sender, 'storage:reset', { namespace: 'x'.repeat(50_000_000) })).toBe(true);
  second.leave();
  const third = await load();
  const next = new Promise((resolve) => third.api.storage.onReset(resolve));
  safeSend(other.admission.sender, 'storage:reset', { namespace: 'next' });
  expect(await next).toEqual({ namespace: 'next' });
  other.admission.dismiss();
  expect(other.admission.sender.isDestroyed()).toBe(true);
  expect(safeSend(other.admission.sender, 'storage:reset', { namespace: '' })).toBe(false);
});

test('a connection may break at any time: each call runs once, and every answer and event arrives', async () => {
  const page = openPage();
  await page.api.storage.get('settings', 'open');
  callers = [];
  const heard: number[] = [];
  page.api.storage.onReset(({ namespace }) => heard.push(namespace.length));

  // Calls start about every 2 ms and the connection breaks every 7, so breaks fall between
  // messages as well as into the long ones. An event sent during a gap is still accepted, as the
  // seat goes on listening after a break.
  const breaking = setInterval(page.break, 7);
  const answers: Promise<unknown>[] = [];
  for (let turn = 1; turn <= 100; turn++) {
    answers.push(page.api.storage.get(SLOW, `${turn}`));
    // Some need several frames.
    expect(
      safeSend(page.admission.sender, 'storage:reset', {
        namespace: 'x'.repeat(turn % 10 ? turn : 1e6 + turn),
      }),
    ).toBe(true);
    await sleep(2);
  }
  clearInterval(breaking);
  const turns = Array.from({ length: 100 }, (_, index) => index + 1);
  // `Promise.all` keeps the order of the calls, whatever order the answers came in.
  expect(await Promise.all(answers)).toEqual(turns.map(String));
  // The handler notes each run, so a call that was sent again after a break and ran twice would
  // make this more than 100.
  expect(callers.length).toBe(100);
  // Every tenth event is a million characters longer. The remainder gives back its turn, 1,000,010
  // becoming 10, so the list must read 1 to 100 without a gap, a repeat or a swap.
  await vi.waitFor(() => expect(heard.map((length) => length % 1e6)).toEqual(turns));
});

test('a page whose first socket ended before its program ran opens another', async () => {
  const { token } = server.admit();
  const open = () => openSocket(token);
  const first = open();
  await once(first, 'open');
  first.terminate();
  await once(first, 'close');
  // The `close` event has already passed when the client gets this socket, so it can't wait for
  // that event and has to notice the state itself.
  const api = createApi(connect(open as unknown as () => WebSocket, first as unknown as WebSocket));
  expect(await api.storage.get('settings', 'late')).toBe('late');
});

test('account data can be asked for in a named account, and only its events are heard there', async () => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  const { api, admission } = openPage();
  const ran: unknown[] = [];
  // The runner sees the operation's own name, not that of the envelope, and undefined where a
  // window named no account.
  setAccountRunner((name, work, accountId) => {
    ran.push([name, accountId]);
    return work();
  });
  const account = api.forAccount('a1');
  expect(await account.noteComponents.getByNoteId('n1')).toEqual([{ id: 'n1' }]);
  await api.storage.get('settings', 'theme');
  expect(ran).toEqual([
    ['noteComponents:getByNoteId', 'a1'],
    ['storage:get', undefined],
  ]);
  setAccountRunner(null);

  // The first two rows get as far as the lookup of the operation. In the last two the envelope
  // itself is malformed, which is found before any handler is looked for.
  const refusals: [unknown, unknown, string][] = [
    ['storage:get', [], 'This operation does not support account routing'],
    ['lectureNotes:nothing', [], 'Unknown account operation'],
    ['lectureNotes:getAll', 'no list', 'Invalid account operation'],
    [7, [], 'Invalid account operation'],
  ];
  for (const [name, args, message] of refusals) {
    const call = runOperation(windowlessEvent('accounts:invoke'), 'accounts:invoke', ['a1', name, args]);
    await expect(call).rejects.toThrow(message);
  }

  const heard: unknown[] = [];
  account.desktopSync.onStoreChanged((payload) => heard.push(payload));
  const send = (payload: unknown) => safeSend(admission.sender, 'desktopSync:storeChanged', payload as never);
  // Only the last payload names this account. Events arrive in order, so once it is heard the four
  // before it have been dropped and aren't merely late.
  for (const payload of [null, 'text', {}, { accountId: 'a2' }, { accountId: 'a1', last: true }])
    send(payload);
  await vi.waitFor(() => expect(heard).toEqual([{ accountId: 'a1', last: true }]));
  log.mockRestore();
});

test('reads of one note in the same turn share a request, and no caller sees another’s changes', async () => {
  const { api } = openPage();
  callers = [];
  const [first, second] = await Promise.all([
    api.noteComponents.getByNoteId('n1'),
    api.noteComponents.getByNoteId('n1'),
  ]);
  // Both reads were answered by one request. Emptying the first list must leave the second with
  // its one entry, so they can't be the same array.
  first.length = 0;
  expect([callers.length, second.length]).toEqual([1, 1]);
  // Sharing ends with the turn: a later read has to ask the core again.
  await sleep(5);
  await api.noteComponents.getByNoteId('n1');
  expect(callers.length).toBe(2);
});

test('an operation that needs a window refuses a call from outside', () => {
  const { sender } = windowlessEvent('app:ready');
  expect(sender.isDestroyed()).toBe(true);
  expect(safeSend(sender, 'storage:reset', { namespace: '' })).toBe(false);
  expect(() => sender.id).toThrow(new OutsideCallRefusedError("app:ready works only in Orvo's window"));
});
