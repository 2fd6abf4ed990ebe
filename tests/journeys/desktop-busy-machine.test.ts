/*
 * Opens several windows at once while the machine is under strain and checks that they all come up
 * with the right page. One test runs with a busy desktop, the other with this process held on a
 * single processor. The desktop that a test starts is kept in a shared variable, so that the hook
 * after the test can stop it.
 */
import { execFileSync } from 'node:child_process';
import { availableParallelism } from 'node:os';
import { afterEach, expect, test } from 'vitest';
import { type DesktopWithPages, startDesktopWithPages } from '#tests/desktop-with-pages.ts';

let running: DesktopWithPages;

afterEach(() => running?.stop());

/**
 * The address and the allowed origin are the same for all callers, so windows made with this
 * differ in their partition alone.
 */
const untrusted = (partition: string) => ({
  url: 'http://site.localhost/',
  isolation: { partition, allowedOrigins: ['http://site.localhost'] },
});

test.each(['meanwhile', 'after'] as const)(
  'windows of every kind come, also when the first one was seen before us, and typed into %s',
  async (typing) => {
    running = await startDesktopWithPages({ '/': '<p>A page' }, { busy: { ms: 3000, typing } });
    const [isolated, hidden, seeThrough, plain] = await Promise.all([
      running.open(untrusted('first')),
      running.open({ hidden: true }),
      running.open({ transparent: true, frameless: true, alwaysOnTop: 'status' }),
      running.open(),
    ]);
    const windows = [isolated, hidden, seeThrough, plain];
    // The second window was asked for as hidden, and loading its page must not bring it up.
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
  },
);

test('pages come on a single slow processor, each in a profile that is made for it', async () => {
  const pin = (processors: string) =>
    execFileSync('taskset', ['--all-tasks', '--cpu-list', '--pid', processors, String(process.pid)]);
  // Pinned before the desktop starts, because child processes inherit the processors of their
  // parent. The remainder gives a valid number: process 4321 on 8 processors goes to number 1.
  pin(String(process.pid % availableParallelism()));
  try {
    running = await startDesktopWithPages({ '/': '<p>A page' });
    const names = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'];
    // All eight are asked for before one is awaited, so their profiles are made at the same time
    // on that one processor.
    const windows = await Promise.all(names.map((name) => running.open(untrusted(name))));
    expect(await Promise.all(windows.map((window) => window.run('document.body.innerText')))).toEqual(
      names.map(() => 'A page'),
    );
  } finally {
    pin(`0-${availableParallelism() - 1}`);
  }
});
