import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { withProgram } from '#tests/with-program.ts';

const LONG = { timeout: 30_000 };
const codex = () => path.join(program.session.env.HOME as string, '.codex');

/** Somebody who has used Orvo before there were these cards, and Codex, too. */
const program = withProgram({
  prepare({ store }) {
    mkdirSync(codex(), { recursive: true });
    store('settings', { recordingShortcutIntroSeen: false, agentAppsIntroSeen: false });
  },
});

const card = (name: string) => program.page.getByRole('dialog', { name });
const button = (name: string) => program.page.getByRole('dialog').getByRole('button', { name });
const setting = (key: string) =>
  program.page.evaluate((name) => window.api.storage.get('settings', name), key);

test('one card a launch: the shortcut, which then works, and later the AI apps', async () => {
  await card('Press Ctrl twice to start recording').waitFor(LONG);
  await button('Turn on').click();
  await card("You're all set").waitFor();
  expect(await setting('recordingShortcut')).toEqual({ enabled: true, shortcut: 'Control' });
  await card("You're all set").waitFor({ state: 'detached' });

  await program.quit();
  // Codex can't be told of Orvo: a file is in the way.
  writeFileSync(path.join(codex(), 'rules'), '');
  await program.start();
  await card('Let your AI apps use your notes').waitFor(LONG);
  await button('Allow').click();
  await program.page.getByText("Couldn't connect").waitFor();
  expect(await setting('agentConnectionsAllowed')).toEqual([]);
});
