/*
 * Runs the store's smoke script in a process of its own, once with the real resources and once
 * with a folder that doesn't exist, and compares output, exit status and leftovers.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';

const root = path.resolve(import.meta.dirname, '../../..');

test.each([
  ['as it is', path.join(root, 'resources'), 0, 'opened successfully'],
  ['without the engine’s extension', '/nowhere/resources', 1, 'Failed:'],
])('the self-check of a package, %s', (_case, resources, status, said) => {
  const temporary = mkdtempSync(path.join(tmpdir(), 'orvo-smoke-test-'));
  try {
    const script = path.join(root, 'workers', 'powersync-store-smoke.ts');
    const result = spawnSync(process.execPath, [script, resources], {
      env: { ...process.env, TMPDIR: temporary },
      encoding: 'utf8',
      timeout: 25_000,
    });
    expect(result.stdout + result.stderr).toContain(said);
    expect(result.status).toBe(status);
    // TMPDIR points the child at this folder, so anything it leaves there fails the test, after a
    // failed opening too.
    expect(readdirSync(temporary)).toEqual([]);
  } finally {
    rmSync(temporary, { recursive: true, force: true });
  }
});
