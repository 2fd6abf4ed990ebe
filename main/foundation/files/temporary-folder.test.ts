/*
 * Plays a killed run by laying a folder beside this run's own, then checks that the clearing tells
 * them apart by the name of the run.
 */
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { locateUserData } from '../process/user-data.ts';
import { makeTemporaryFolder, removeForsakenFolders } from './temporary-folder.ts';

test('what a killed run has left goes, and what this one works with stays', async () => {
  const userData = mkdtempSync(path.join(tmpdir(), 'orvo-temporary-'));
  locateUserData(() => userData);
  // Nothing has made `temporary` yet; a missing folder must count as empty and not throw.
  await removeForsakenFolders();
  const left = path.join(userData, 'temporary', 'killed', 'youtube-audio-1');
  mkdirSync(left, { recursive: true });
  writeFileSync(path.join(left, 'film.m4a'), 'sound');
  const own = await makeTemporaryFolder('share');
  await removeForsakenFolders();
  expect([existsSync(path.dirname(left)), existsSync(own)]).toEqual([false, true]);
  rmSync(userData, { recursive: true });
});
