/*
 * Walks through the cards that introduce the shortcut and the AI apps after a launch. The settings
 * are seeded so that neither card counts as seen; the tests then press the cards' buttons and read
 * back what was stored. Along the way a connection fails, the keys are held by another client, and
 * a Wayland display is announced. Settings are written with program.store between a quit and the
 * next start.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { connectX11 } from '#platform/desktop/linux/x11.ts';
import { withProgram } from '#tests/with-program.ts';

const LONG = { timeout: 120_000 };
/**
 * A function, because program is declared further down and its session is read when the path is
 * needed.
 */
const codex = () => path.join(program.session.env.HOME as string, '.codex');

/** Somebody who has used Orvo before there were these cards, and Codex, too. */
const program = withProgram({
  prepare({ store }) {
    // The folder is there before the program starts, as on a computer where Codex has been used.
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
  // The first card is gone before the program quits, so the next launch begins with the other one.
  await card("You're all set").waitFor({ state: 'detached' });

  await program.quit();
  // Codex can't be told of Orvo: a file is in the way.
  writeFileSync(path.join(codex(), 'rules'), '');
  await program.start();
  await card('Let your AI apps use your notes').waitFor(LONG);
  await button('Allow').click();
  await program.page.getByText("Couldn't connect").waitFor();
  // A connection that failed must not be stored as allowed.
  expect(await setting('agentConnectionsAllowed')).toEqual([]);
});

test('a shortcut whose keys are taken is not said to work', async () => {
  const x = await connectX11();
  // X11 gives up a client's grabs when its connection closes, so this one stays open until the
  // test is over.
  onTestFinished(() => x.close());
  // Control and Alt are bits of the modifier mask, 4 | 8 = 12, and the last number is a key code,
  // not a letter.
  const [control, alt, keyR] = [4, 8, 27];
  // While this client holds the combination on the root window, X11 refuses it to others. Waiting
  // for the answer makes sure that the grab stands before the program tries.
  await x.ask((answer) => x.client.GrabKey(x.root, 0, control | alt, keyR, 1, 1, answer));
  await program.page.evaluate(() =>
    window.api.storage.set('settings', 'recordingShortcut', { enabled: false, shortcut: 'Control+Alt+R' }),
  );
  await card('Start recording from any app').waitFor(LONG);
  await button('Turn on').click();
  await program.page.getByText('Another program uses these keys').waitFor();
  await button('Not now').click();
  // Having failed to get the keys, “Turn on” must not leave the shortcut stored as enabled.
  expect(await setting('recordingShortcut')).toMatchObject({ enabled: false });

  // And where none can be heard, there is nothing to tell of them.
  await program.quit();
  // Both cards are due again, so it is the Wayland display, and not a card already seen, that
  // keeps the shortcut's card away.
  program.store('settings', { recordingShortcutIntroSeen: false, agentAppsIntroSeen: false });
  program.session.env.WAYLAND_DISPLAY = 'wayland-0';
  // The environment belongs to the session and would otherwise carry the variable into later
  // starts.
  onTestFinished(() => void delete program.session.env.WAYLAND_DISPLAY);
  await program.start();
  await card('Let your AI apps use your notes').waitFor(LONG);
});
