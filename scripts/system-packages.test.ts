/*
 * Runs the package check in a Node process of its own, whose PATH holds one temporary folder of
 * stub commands, so programs installed on the machine can't change the answer. The test then reads
 * stdout for the result and stderr for what is named as absent.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

/** What the start says on a Linux that isn't Debian and has these commands only. */
function lookAround(commands: string[]) {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-system-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  // The stubs are never meant to do anything; mode 0o755 makes them executable, as a command on
  // PATH has to be.
  for (const name of commands) writeFileSync(path.join(folder, name), '#!/bin/sh\n', { mode: 0o755 });
  const file = path.join(import.meta.dirname, 'system-packages.mjs');
  const look = `const { installSystemPackages: install, programPackages } = await import(${JSON.stringify(file)});
    console.log(install(programPackages) ?? 'It starts');`;
  // An absolute path to Node, since the child's PATH wouldn't find it.
  const { stdout, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', look], {
    env: { PATH: folder },
    encoding: 'utf8',
  });
  return { stdout, stderr };
}

test('outside Debian Orvo starts with what it can’t do without, and names the rest', () => {
  const needed = ['google-chrome', 'parec', 'pactl', 'ffmpeg'];
  const { stdout, stderr } = lookAround(needed);
  expect(stdout).toBe('It starts\n');
  expect(stderr).toContain('zenity (file and message dialogs)');
  expect(stderr).not.toContain('chromium (');

  // Without ffmpeg, the last of the four, stdout names it.
  expect(lookAround(needed.slice(0, 3)).stdout).toContain('ffmpeg (audio and video files)');
});
