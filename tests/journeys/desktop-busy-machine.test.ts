import { afterAll, beforeAll, expect, test } from 'vitest';
import { type DesktopWithPages, startDesktopWithPages } from '#tests/desktop-with-pages.ts';

let running: DesktopWithPages;

beforeAll(async () => {
  running = await startDesktopWithPages({ '/': '<p>A page' }, { busyMs: 4000 });
});
afterAll(() => running?.stop());

test('windows of every kind come, also when the first one was seen and typed into before us', async () => {
  const untrusted = { partition: 'first', allowedOrigins: ['http://site.localhost'] };
  const [isolated, hidden, seeThrough, plain] = await Promise.all([
    running.open({ url: 'http://site.localhost/', isolation: untrusted }),
    running.open({ hidden: true }),
    running.open({ transparent: true, frameless: true, alwaysOnTop: 'status' }),
    running.open(),
  ]);
  const windows = [isolated, hidden, seeThrough, plain];
  expect(windows.map((window) => window.isVisible())).toEqual([true, false, true, true]);
  for (const window of windows) expect(await window.run('document.body.innerText')).toBe('A page');
  // The page that was asked for first doesn't get the browser's first window, which may reach the core.
  const answer = "fetch('http://orvo.localhost/').then(() => 'reached', () => 'refused')";
  expect(await Promise.all([isolated, plain].map((window) => window.run(answer)))).toEqual([
    'refused',
    'reached',
  ]);
  await hidden.show();
  expect(hidden.isVisible()).toBe(true);
});
