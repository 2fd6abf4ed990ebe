/*
 * Plays the browsers with plain Node processes that carry a browser's arguments, and checks which
 * of them `forsakenBrowserEnds` waits for, kills or spares. The folder gets a lock before the
 * test, since without one the function returns at once.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { forsakenBrowserEnds } from './forsaken-browser.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo browser-'));
  symlinkSync('host-1', path.join(folder, 'SingletonLock'));
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Answers how it ended, once it has. */
async function startBrowser(dataFolder: string, milliseconds: number) {
  const wait = `console.log('Here'); setTimeout(() => {}, ${milliseconds})`;
  // What follows `--` is left to the script, yet stands in the command line by which browsers are
  // found.
  const child = spawn(process.execPath, ['-e', wait, '--', `--user-data-dir=${dataFolder}`, '--app=x']);
  const ended = new Promise((resolve) => child.once('exit', (code, signal) => resolve(signal ?? code)));
  await once(child.stdout, 'data');
  return { child, ended };
}

test('a browser without a core may finish, one that stays is ended, and others are left alone', async () => {
  const socketFolder = mkdtempSync(path.join(tmpdir(), 'org.chromium.Chromium.'));
  symlinkSync(path.join(socketFolder, 'SingletonSocket'), path.join(folder, 'SingletonSocket'));
  // Its folder's name only begins like the other's, which must not be enough.
  const other = await startBrowser(`${folder}-2`, 60_000);
  const lasting = await startBrowser(folder, 60_000);
  const quick = await startBrowser(folder, 100);
  await forsakenBrowserEnds(folder);
  // 100 ms lie within the patience of three seconds, a minute doesn't.
  expect(await Promise.all([quick.ended, lasting.ended])).toEqual([0, 'SIGKILL']);
  expect(other.child.exitCode ?? other.child.signalCode).toBeNull();
  expect(existsSync(socketFolder)).toBe(false);
  other.child.kill();
});
