/*
 * Opens pages in isolated windows and lets them try to get out: to the core, to other hosts, to
 * addresses of this machine and to the storage of others. Scripts run inside the page and report
 * "reached" or "refused", and the list of requests that arrived at the test server confirms it
 * from the other side. All tests share one desktop, so they use partitions of different names and
 * empty that list before they rely on it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import { type DesktopWithPages, next, startDesktopWithPages } from '#tests/desktop-with-pages.ts';

let running: DesktopWithPages;

beforeAll(async () => {
  running = await startDesktopWithPages({ '/': '<h1>A page</h1>' });
});
afterAll(async () => {
  await running?.stop();
});

/**
 * The name serves as both partition and host, and the page may reach that one origin only. Two
 * calls with the same name and permissions therefore share a partition under equal rules.
 */
const openIsolated = (
  name: string,
  permissions: ('microphone' | 'camera')[] = [],
): Promise<DesktopWindow> => {
  const origin = `http://${name}.localhost`;
  const isolation = { partition: name, allowedOrigins: [origin], permissions };
  return running.open({ url: `${origin}/`, hidden: true, isolation });
};

test('a page in an isolated window reaches neither the core nor the network nor other pages’ data', async () => {
  const core = await running.open({ globals: { key: 'secret' } });
  await core.run("void (localStorage.note = 'private')");
  const page = await openIsolated('plugin-a', ['microphone']);
  // Loading the pages has left requests here; from now on the list holds what the attempts below
  // cause.
  running.requests.length = 0;

  // Builds a script for each way out. With no-cors a fetch succeeds as soon as the server answers,
  // so "refused" can't come merely from a missing CORS header.
  const reach = {
    fetch: (url: string) => `fetch('${url}', { mode: 'no-cors' }).then(() => 'reached', () => 'refused')`,
    socket: (url: string) => `new Promise((resolve) => {
      const socket = new WebSocket('${url.replace('http', 'ws')}');
      socket.onopen = () => resolve('reached');
      socket.onerror = () => resolve('refused');
    })`,
    image: (url: string) => `new Promise((resolve) => {
      const image = new Image();
      image.onload = () => resolve('reached');
      image.onerror = () => resolve('refused');
      image.src = '${url}';
    })`,
    // A worker has a global scope and requests of its own, so a rule that covers just the document
    // would miss it.
    worker: (url: string) => `new Promise((resolve) => {
      const code = "fetch('${url}', { mode: 'no-cors' }).then(() => postMessage('reached'), () => postMessage('refused'))";
      new Worker(URL.createObjectURL(new Blob([code]))).onmessage = ({ data }) => resolve(data);
    })`,
  };
  // The core and another plugin by name, and then the test server directly by its IPv4 and IPv6
  // address.
  const outside = [
    'orvo.localhost',
    'plugin-b.localhost',
    `127.0.0.1:${running.port}`,
    `[::1]:${running.port}`,
  ];
  // The page's own host on another port is a different origin, and so it is refused as well.
  for (const host of [...outside, 'plugin-a.localhost:8080', 'orvo.example']) {
    for (const [way, script] of Object.entries(reach)) {
      expect(await page.run(script(`http://${host}/from-${way}`)), `${way} ${host}`).toBe('refused');
    }
  }
  // The counterpart: the same script gets through to the page's own origin, so the refusals above
  // don't come from a broken script.
  expect(await page.run(reach.fetch('/own'))).toBe('reached');
  // A page can be told "refused" although its request went out. That's why the server must have
  // seen none but those for the page's own host.
  expect(running.requests.filter((request) => !request.startsWith('plugin-a.localhost/'))).toEqual([]);

  // Peer connections would tell the machine's addresses and could carry anything anywhere.
  const candidates = `new Promise(async (resolve) => {
    const peer = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${running.port}' }] });
    peer.onicecandidate = ({ candidate }) => resolve(candidate?.candidate ?? 'none');
    peer.createDataChannel('any');
    await peer.setLocalDescription(await peer.createOffer());
  })`;
  // The browser ends its search with an empty candidate. As this is the first event to arrive, no
  // address was found before it.
  expect(await page.run(candidates)).toBe('none');
  const permission = (name: string) =>
    page.run(`navigator.permissions.query({ name: '${name}' }).then((it) => it.state)`);
  expect([await permission('microphone'), await permission('camera')]).toEqual(['granted', 'denied']);
  expect(await page.run('typeof key')).toBe('undefined');
});

test('partitions share no storage, and their rules stay', async () => {
  const [first, second] = [await openIsolated('plugin-c'), await openIsolated('plugin-c')];
  await first.run("void (localStorage.a = 'c')");
  expect(await second.run('localStorage.a')).toBe('c');
  // The origin is that of the first two windows, so it is the partition alone that keeps their
  // entry from this one.
  const isolation = { partition: 'plugin-d', allowedOrigins: ['http://plugin-c.localhost'] };
  const third = await running.open({ url: 'http://plugin-c.localhost/', hidden: true, isolation });
  expect(await third.run('localStorage.length')).toBe(0);
  // One origin more than the partition was opened with. Accepting it would widen the rules for a
  // partition that is already in use.
  const wider = {
    partition: 'plugin-c',
    allowedOrigins: ['http://plugin-c.localhost', 'http://orvo.localhost'],
  };
  await expect(running.open({ isolation: wider })).rejects.toThrow('other rules');
});

test('a page that may go anywhere still doesn’t reach this machine', async () => {
  const isolation = { partition: 'open', allowedOrigins: ['*'], userAgent: 'Reader' };
  const page = await running.open({ url: 'data:text/html,<p>A page', hidden: true, isolation });
  expect(await page.run('navigator.userAgent')).toBe('Reader');
  running.requests.length = 0;
  const answers: string[] = [];
  // There is no host of the last name; that it was looked for shows that nothing stood in its way.
  for (const host of ['orvo.localhost', `127.0.0.1:${running.port}`, 'orvo.invalid/?localhost']) {
    // Listens before loading, because the event may come before the load is rejected.
    const failed = next(page, 'loadFailed');
    await page
      .load(`http://${host}`)
      .catch((error: Error) => answers.push(error.message.replace(/.*ERR_/, '')));
    await failed;
  }
  // The last address has "localhost" just in its query, so a rule that searched the whole address
  // would block it wrongly.
  expect(answers).toEqual(['BLOCKED_BY_CLIENT', 'BLOCKED_BY_CLIENT', 'NAME_NOT_RESOLVED']);
  const frame = `new Promise((resolve) => {
    const frame = document.createElement('iframe');
    frame.onload = resolve;
    frame.src = 'http://orvo.localhost/';
    document.documentElement.append(frame);
  })`;
  const loaded = next(page, 'loaded');
  await page.load('data:text/html,<p>A page');
  await loaded;
  await page.run(`void ${frame}`);
  // It answers only when its fetch fails. Had the request succeeded, the script below would wait
  // until the test runs out of time.
  const worker = `new Worker('data:text/javascript,fetch("http://127.0.0.1:${running.port}/").catch(() => postMessage(1))')`;
  await page.run(`new Promise((resolve) => (${worker}.onmessage = () => resolve()))`);
  expect(running.requests).toEqual([]);
});
