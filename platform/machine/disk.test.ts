/*
 * Syncs a real temporary folder that holds a subfolder, a read-only file, a dangling link and a
 * pipe; the test passes if that ends without an error.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { test } from 'vitest';
import { syncToDisk } from './disk.ts';

test('a folder is synced whatever lies in it', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-disk-'));
  try {
    mkdirSync(path.join(folder, 'inner'));
    // Can be synced only through a handle opened for reading.
    writeFileSync(path.join(folder, 'inner/read-only'), 'text', { mode: 0o400 });
    // Opening it would follow the link and fail.
    symlinkSync('nowhere', path.join(folder, 'link'));
    // Opened, it would wait for ever.
    execFileSync('mkfifo', [path.join(folder, 'pipe')]);
    await syncToDisk(folder);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
