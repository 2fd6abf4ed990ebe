import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { type DesktopSession, startDesktopSession } from '#tests/desktop-session.ts';
import { launchProgram, type Program, startProgram } from '#tests/program.ts';

let session: DesktopSession;
let program: Program | undefined;

beforeAll(async () => {
  session = await startDesktopSession();
});
afterEach(async () => {
  await program?.kill();
  program = undefined;
});
afterAll(() => session.stop());

test('Orvo opens its window, keeps what was set, and ends in order', async () => {
  program = await startProgram(session);
  const { page } = program;
  await page.getByText('No notes yet').waitFor();
  await page.getByText('Version 0.1.0').waitFor();
  expect(await page.evaluate(() => window.api.storage.set('settings', 'theme', 'dark'))).toBe(true);
  expect(await program.quit()).toBe(0);
  expect(program.log()).toContain('Cleanup complete, exiting...');

  program = await startProgram(session);
  expect(await program.page.evaluate(() => document.documentElement.className)).toBe('dark');
});
