/*
 * Checks the choice of browser and of its data folder against a throwaway tree of fake programs,
 * first with snaps alone, then with an ordinary browser beside them.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { chooseProgram, writableBrowserFolder } from './browser-program.ts';

test('a snap is taken only where there is no other browser, and gets a folder that it may write to', () => {
  const root = mkdtempSync(path.join(tmpdir(), 'orvo-browsers-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const [snaps, system] = ['snap/bin', 'usr/bin'].map((name) => {
    const folder = path.join(root, name);
    mkdirSync(folder, { recursive: true });
    return folder;
  }) as [string, string];
  writeFileSync(path.join(system, 'snap'), 'the program that starts all snaps');
  // The link resolves to `usr/bin/snap` under the root, and that base name marks it as a snap.
  symlinkSync('../../usr/bin/snap', path.join(snaps, 'chromium'));
  const script = path.join(system, 'chromium-browser');
  writeFileSync(script, '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');

  // Both candidates are snaps, so the first name in the list wins, though its folder comes second.
  const snap = chooseProgram([system, snaps]) ?? '';
  expect(snap).toBe(path.join(snaps, 'chromium'));
  expect(chooseProgram([system])).toBe(script);
  const wanted = '/home/mia/.config/orvo/browser';
  for (const one of [snap, script]) {
    const folder = writableBrowserFolder(wanted, one);
    // Separators turn into dashes, `/a/b` giving `orvo-a-b`, so the result is a single folder.
    expect(path.relative(path.join(homedir(), 'snap/chromium/common'), folder)).toMatch(/^orvo[^/]+$/);
  }

  const other = path.join(system, 'google-chrome');
  writeFileSync(other, '#!/bin/sh\n');
  expect(chooseProgram([system, snaps])).toBe(other);
  expect(writableBrowserFolder(wanted, other)).toBe(wanted);
});
