/*
 * Starts real copies of a small program that compete for one single-instance lock, and judges them
 * by the lines they append to a shared notes file and by their exit codes. The file's order shows
 * who ran first, who received whose arguments and when a clean-up ended, so tests poll it before
 * taking the next step. Only the last test calls `createProcess` inside the test run itself, with
 * made-up environments and no lock.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProcess } from './process.ts';

let folder: string;
const children: ChildProcess[] = [];
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'orvo-process-'));
});
afterEach(() => {
  // SIGKILL, because a program started with `slow` catches SIGTERM and holds on; left alone, a
  // winner would live until its 30-second timer ends.
  for (const child of children.splice(0)) child.kill('SIGKILL');
  rmSync(folder, { recursive: true, force: true });
});

/** Holds the lock, and writes down all that happens to it. */
const PROGRAM = `
import { appendFileSync } from 'node:fs';
import { createProcess } from ${JSON.stringify(new URL('./process.ts', import.meta.url).href)};
const program = createProcess();
const note = (line) => appendFileSync(process.env.NOTES, line + '\\n');
if (!(await program.takeSingleInstanceLock())) program.exit(0);
const [, , name, plan] = process.argv;
program.onBeforeQuit((event) => {
  if (plan !== 'slow') return;
  event.hold();
  setTimeout(() => { note(name + ' cleaned up'); program.exit(3); }, 500);
});
note(name + ' runs');
program.onSecondInstance((line, place) => note([name, 'got', ...line.slice(2), 'from', place].join(' ')));
if (plan === 'restart') { program.relaunch(['again', 'end']); program.quit(); }
if (plan === 'ask') program.mayQuit(new Promise((decide) => setTimeout(() => { decide(true); program.quit(); }, 1500)));
if (plan === 'end') program.exit(0);
setTimeout(() => {}, 30_000);
`;

function start(...args: string[]): { child: ChildProcess; ended: Promise<number | null> } {
  const file = join(folder, 'program.mjs');
  writeFileSync(file, PROGRAM);
  const child = spawn(process.execPath, [file, ...args], {
    cwd: folder,
    stdio: 'inherit',
    // Longer than the address of a socket may be.
    env: { ...process.env, XDG_CONFIG_HOME: join(folder, 'long'.repeat(30)), NOTES: join(folder, 'notes') },
  });
  children.push(child);
  // Resolves with the exit code, or with null when a signal ended the program. Listening starts
  // right after the spawn, so a quick exit isn't missed.
  return { child, ended: new Promise((resolve) => child.once('exit', resolve)) };
}

function notes(): string[] {
  try {
    return readFileSync(join(folder, 'notes'), 'utf8').trim().split('\n');
  } catch {
    return [];
  }
}

test('one program runs; every later launch hands over its arguments and ends with 0', async () => {
  const names = ['a', 'b', 'c', 'd'];
  const launches = names.map((name) => start(name));
  await vi.waitFor(() => expect(notes()).toHaveLength(4));
  const [first] = notes();
  const winner = names.indexOf(first?.split(' ')[0] ?? '');
  // The losers arrive in any order, hence the sorting. If b wins, the lines are `b got a`, `b got
  // c` and `b got d`, each with the folder the launch came from.
  expect(notes().slice(1).toSorted()).toEqual(
    names.filter((_, index) => index !== winner).map((name) => `${names[winner]} got ${name} from ${folder}`),
  );
  const losers = launches.filter((_, index) => index !== winner);
  expect(await Promise.all(losers.map(({ ended }) => ended))).toEqual([0, 0, 0]);

  // A crash leaves the files behind, and they hold nobody up.
  launches[winner]?.child.kill('SIGKILL');
  // Until the winner is really gone, the next launch could still reach it and hand over its
  // arguments instead of running.
  await launches[winner]?.ended;
  start('after', 'slow');
  await vi.waitFor(() => expect(notes().at(-1)).toBe('after runs'));
  // The space and the question mark must arrive as one unchanged argument.
  expect(await start('orvo://note?id=1 2').ended).toBe(0);
  expect(notes().at(-1)).toBe(`after got orvo://note?id=1 2 from ${folder}`);
});

test('a lock that something else wrote into still lets one program run', async () => {
  const userData = join(folder, 'long'.repeat(30), 'orvo');
  mkdirSync(userData, { recursive: true });
  // The path must match the user data folder that `start` brings about through XDG_CONFIG_HOME, or
  // the programs would never meet this file.
  writeFileSync(join(userData, 'instance.lock'), 'not a lock '.repeat(1000));
  for (const name of ['a', 'b', 'c']) start(name);
  await vi.waitFor(() => expect(notes()).toHaveLength(3));
  expect(notes().filter((line) => line.endsWith('runs'))).toHaveLength(1);
});

test('a launch while it is asked whether to quit runs by itself after that', async () => {
  const first = start('first', 'ask');
  await vi.waitFor(() => expect(notes()).toEqual(['first runs']));
  // The first program has 1.5 seconds left to decide, and its launch handler waits for that
  // answer. A handover would show up as `first got second`.
  start('second');
  expect(await first.ended).toBe(0);
  await vi.waitFor(() => expect(notes()).toEqual(['first runs', 'second runs']));
});

test('a launch during the clean-up waits for it, then runs', async () => {
  const first = start('first', 'slow');
  // The program registers its quit listener, and with it the signal handlers, before it writes
  // this line. An earlier SIGTERM would end it without any clean-up.
  await vi.waitFor(() => expect(notes()).toEqual(['first runs']));
  first.child.kill('SIGTERM');
  await vi.waitFor(() => expect(first.child.killed).toBe(true));
  start('second');
  // The 3 comes from the listener's own `exit(3)` after 500 ms; a quit that nobody holds gives 0.
  expect(await first.ended).toBe(3);
  await vi.waitFor(() => expect(notes()).toEqual(['first runs', 'first cleaned up', 'second runs']));
});

test('a restart runs the same program with the new arguments', async () => {
  expect(await start('once', 'restart').ended).toBe(0);
  // `again` gets the plan `end` and exits by itself, which matters because it isn't among
  // `children` and `afterEach` can't kill it.
  await vi.waitFor(() => expect(notes()).toEqual(['once runs', 'again runs']));
});

test('languages and folders follow the environment', () => {
  // LC_ALL beats LANG, and under the C locale the LANGUAGE list doesn't count.
  const cases = [
    [{}, 'en-US', ['en-US']],
    [{ LANG: 'C.UTF-8', LANGUAGE: 'ko' }, 'en-US', ['en-US']],
    [{ LANG: 'ko_KR.UTF-8' }, 'ko-KR', ['ko-KR']],
    [{ LANG: 'de_DE', LC_ALL: 'zh_TW.UTF-8', LANGUAGE: 'zh_TW:ja:en_GB' }, 'zh-TW', ['zh-TW', 'ja', 'en-GB']],
    [{ LC_MESSAGES: 'sr_RS.UTF-8@latin' }, 'sr-Latn-RS', ['sr-Latn-RS']],
  ] as const;
  for (const [environment, locale, preferred] of cases) {
    const program = createProcess(environment);
    expect([program.locale(), program.preferredLanguages()]).toEqual([locale, preferred]);
  }

  mkdirSync(join(folder, '.config'));
  writeFileSync(
    join(folder, '.config/user-dirs.dirs'),
    '# own names\nXDG_DOWNLOAD_DIR="$HOME/받은 파일"\nXDG_DOCUMENTS_DIR="/data/docs"\n',
  );
  // The relative XDG_CONFIG_HOME is ignored, so the names come from `.config` in HOME. DESKTOP
  // isn't listed there and falls back to `Desktop`.
  const { paths } = createProcess({ HOME: folder, XDG_CONFIG_HOME: 'relative' });
  expect([paths.downloads, paths.documents, paths.desktop]).toEqual([
    join(folder, '받은 파일'),
    '/data/docs',
    join(folder, 'Desktop'),
  ]);
});
