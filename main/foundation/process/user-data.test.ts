/*
 * Checks which folder `configureUserDataPath` picks, creates and closes, with a temporary home in
 * place of the user's. Each case hands in its own environment, so the variables of the process
 * running the tests don't matter. Folders are compared relative to `.config` in that home.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { configureUserDataPath } from './user-data.ts';

let home: string;
beforeAll(() => {
  home = mkdtempSync(path.join(tmpdir(), 'orvo-home-'));
});
afterAll(() => rmSync(home, { recursive: true }));

function foldersWith(environment: NodeJS.ProcessEnv): { userData: string; sessionData: string } {
  const program = createProcess({ HOME: home });
  configureUserDataPath(program, environment);
  expect(existsSync(program.userData())).toBe(true);
  const inHome = (folder: string) => path.relative(path.join(home, '.config'), folder);
  return { userData: inHome(program.userData()), sessionData: inHome(program.sessionData()) };
}

test('a checkout keeps its notes apart, by profile, unless it is told to use the real ones', () => {
  const both = (folder: string) => ({ userData: folder, sessionData: folder });
  expect(foldersWith({})).toEqual(both('orvo-dev/default'));
  expect(foldersWith({ ORVO_DEV_PROFILE: ' sync.test-1 ' })).toEqual(both('orvo-dev/sync.test-1'));
  // A blank profile counts as none after trimming, so it doesn't clash with the production switch.
  expect(foldersWith({ ORVO_DEV_PROFILE: ' ', ORVO_USE_PROD_PROFILE: 'true' })).toEqual(both('orvo'));
});

test('a folder that was there before is closed to other users', () => {
  const folder = path.join(home, '.config/orvo-dev/old');
  mkdirSync(folder, { recursive: true });
  // Set separately because the mode given to `mkdirSync` is cut by the umask. 0o755 & 0o077 is
  // 0o055, not zero, so the folder gets closed to 0o700.
  chmodSync(folder, 0o755);
  foldersWith({ ORVO_DEV_PROFILE: 'old' });
  expect(statSync(folder).mode & 0o777).toBe(0o700);
});

test('a profile can’t name a folder elsewhere', () => {
  // The name is checked before a folder is made; `é` fails because `\w` without the `u` and `i`
  // flags matches ASCII only.
  for (const name of ['..', '.', 'a/b', '../x', 'a b', 'é']) {
    expect(() => foldersWith({ ORVO_DEV_PROFILE: name })).toThrow(
      'ORVO_DEV_PROFILE may only contain letters, numbers, dots, underscores, and hyphens, and cannot be "." or "..".',
    );
  }
  expect(() => foldersWith({ ORVO_DEV_PROFILE: 'a', ORVO_USE_PROD_PROFILE: 'true' })).toThrow(
    'ORVO_USE_PROD_PROFILE=true cannot be combined with ORVO_DEV_PROFILE.',
  );
});
