/*
 * Handles the program from outside its page, as a desktop does: through the tray's panel, requests
 * to the window manager and real key presses. The page's own API is used to change settings and to
 * read what came of it. Panel, X11 connection and hands are shared by the tests, which also build
 * on each other's settings, so their order matters. Effects that cross processes take their time,
 * so they are polled for.
 */
import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, onTestFailed, test, vi } from 'vitest';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { browsersBelow } from '#tests/desktop-session.ts';
import { type Hands, startHands } from '#tests/hands.ts';
import { type Panel, startPanel } from '#tests/panel.ts';
import { soon, withProgram } from '#tests/with-program.ts';

let panel: Panel;
let x: X11;
let hands: Hands;

const program = withProgram({
  isShared: true,
  async prepare({ session }) {
    // The tests find menu entries by their English labels.
    session.env.LANGUAGE = 'en';
    panel = await startPanel();
  },
});

beforeAll(async () => {
  await program.page.getByText('No notes yet').waitFor();
  // Both are assigned only after both have started; if either fails, neither is set, which is why
  // the cleanup asks first.
  [x, hands] = [await connectX11(), await startHands()];
});
afterAll(async () => {
  hands?.leave();
  x?.close();
  await panel?.stop();
});
/**
 * The window manager lists the windows that it manages. A hidden window drops out, so an empty
 * list means that nothing is shown.
 */
const shownWindows = () => x.numbers(x.root, '_NET_CLIENT_LIST');
const change = (key: string, value: unknown) =>
  program.page.evaluate(([name, to]) => window.api.storage.set('settings', name as string, to), [key, value]);
const labels = async () => {
  const entries = await panel.menu(panel.items[0] ?? '');
  // A separator has no label and becomes null, as in the third place of the list expected below.
  return entries.map(({ properties }) => properties.label ?? null);
};

test('the tray keeps Orvo within reach when its window is closed', async () => {
  expect(panel.items).toEqual([]);
  await change('trayEnabled', true);
  await soon(() => expect(panel.items).toHaveLength(1));
  await soon(async () =>
    expect(await labels()).toEqual(['Start recording', 'New note', null, 'Open Orvo', 'Quit Orvo']),
  );
  const [item = ''] = panel.items;

  const [orvo = 0] = await shownWindows();
  await x.askWindowManager(orvo, '_NET_CLOSE_WINDOW', []);
  await soon(async () => expect(await shownWindows()).toEqual([]));
  await panel.clickMenu(item, 'New note');
  // The same id as before the closing: the window was hidden and shown again, not made anew.
  await soon(async () => expect(await shownWindows()).toEqual([orvo]));
  const notes = () => program.page.evaluate(() => window.api.lectureNotes.getAll());
  await soon(async () => expect(await notes()).toHaveLength(1));
  // The window that came back takes the keyboard again.
  await program.page.evaluate(() =>
    addEventListener('keydown', ({ key }) => document.body.setAttribute('data-key', key)),
  );
  // The key is pressed anew at each try, since the keyboard may reach the window later than the
  // window reaches the screen.
  await soon(async () => {
    await hands.type('Shift');
    expect(await program.page.getAttribute('body', 'data-key')).toBe('Shift');
  });

  // A panel that is restarted shows Orvo again; one that is gone for good leaves nothing else to open it with.
  await panel.stop();
  panel = await startPanel();
  // The new panel must know the item before the window is closed, or the closing would be tried
  // without a tray.
  await soon(() => expect(panel.items).toHaveLength(1));
  await x.askWindowManager(orvo, '_NET_CLOSE_WINDOW', []);
  await soon(async () => expect(await shownWindows()).toEqual([]));
  await panel.stop();
  await soon(async () => expect(await shownWindows()).toEqual([orvo]));
  panel = await startPanel();
  await soon(() => expect(panel.items).toHaveLength(1));
  // It came back without the keyboard, which another program may have by then.
  await panel.activate(panel.items[0] ?? '');
  await change('trayEnabled', false);
  await soon(() => expect(panel.items).toEqual([]));
});

test('the recording shortcut works in every program, and is turned off where its keys are taken', async () => {
  const setting = () => program.page.evaluate(() => window.api.storage.get('settings', 'recordingShortcut'));
  await change('recordingShortcut', { enabled: true, shortcut: 'Ctrl+Alt+R' });
  // The tray is switched off by now, so the shortcut alone is enough to bring the item.
  await soon(() => expect(panel.items).toHaveLength(1));
  // Without the card that a second press would take back.
  await change('recordingChipEnabled', false);
  // The keys may be pressed before the program listens for them. Each try waits ten seconds for
  // the log and then presses again.
  await soon(async () => {
    await hands.type('Control+Alt+R');
    // It finds no microphone here.
    await vi.waitFor(() => expect(program.log()).toContain('[Orchestrator] Start'), { timeout: 10_000 });
  });

  const keyR = 27;
  // X11 counts modifiers as bits: Shift is 1, Control 4 and Alt 8, so the three together make 13.
  const [control, alt] = [4, 8];
  // X11 gives a key combination to one client at a time. The test has to hold it before the
  // program asks, so that the program is refused.
  await x.ask((answer) => x.client.GrabKey(x.root, 0, control | alt | 1, keyR, 1, 1, answer));
  await change('recordingShortcut', { enabled: true, shortcut: 'Ctrl+Alt+Shift+R' });
  await soon(async () => expect(await setting()).toMatchObject({ enabled: false }));
  await soon(() => expect(panel.items).toEqual([]));
});

test('the menu of the list of notes answers the window that asked', async () => {
  const { page } = program;
  const position = { x: 100, y: 100 };
  const choose = async (keys: string[], sort?: { current: 'date' }) => {
    const request = { flattenFolderNotes: false, position, ...(sort && { sort }) };
    // Kept as a promise, because the answer comes only when the menu closes, and the keys that
    // close it are still to be typed.
    const choice = page.evaluate((menu) => window.api.contextMenu.showNoteOptionsMenu(menu), request);
    await program.menuIsOpen();
    await hands.type(...keys);
    return choice;
  };
  expect(await choose(['ArrowUp', 'Enter'])).toEqual({ kind: 'cleanupEmptyNotes' });
  // Given a sort order, the menu ends in a submenu instead: up goes to the last entry, right opens
  // it, and Enter takes a choice inside.
  expect(await choose(['ArrowUp', 'ArrowRight', 'Enter'], { current: 'date' })).toEqual({
    kind: 'sort',
    sort: 'alphabetical',
  });
  expect(await choose(['Escape'])).toBeNull();
});

test('a language chosen in the menu is stored, and the window comes back in it', async () => {
  const { page } = program;
  // The call may break off when the window comes back in the new language. Its failure is
  // swallowed, and the language itself is checked instead.
  const asked = page.evaluate(() => window.api.actions.showLanguageMenu({ x: 100, y: 100 })).catch(() => {});
  await program.menuIsOpen();
  await hands.type('ArrowUp', 'Enter');
  await asked;
  await page.waitForFunction(() => document.documentElement.lang === 'de');
  expect(await page.evaluate(() => window.api.storage.get('settings', 'language'))).toBe('de');
});

test('links of Orvo’s own scheme reach the window through a second launch', async () => {
  const { page } = program;
  await page.evaluate(() => {
    const links: string[] = [];
    Object.assign(window, { links });
    window.api.app.onDeepLink((link) => links.push(link));
  });
  const heard = () => page.evaluate(() => (window as unknown as { links: string[] }).links);
  for (const link of ['orvo://marketing/attribution#x', 'orvo://slack/callback?code=secret']) {
    expect(await program.launch([link]).ended).toBe(0);
  }
  // The exact list shows two things: the second link arrived, and the first, launched before it,
  // was not passed on.
  await soon(async () => expect(await heard()).toEqual(['orvo://slack/callback?code=secret']));
  // The way that a browser goes.
  const run = (command: string, ...args: string[]) =>
    execFileSync(command, args, { env: program.session.env, encoding: 'utf8' });
  await soon(() => expect(run('xdg-mime', 'query', 'default', 'x-scheme-handler/orvo')).toContain('orvo'));
  run('xdg-open', 'orvo://notion/callback');
  await soon(async () => expect((await heard()).slice(1)).toEqual(['orvo://notion/callback']));
  // The word stood in the code of the link above, which the window gets but the log must not keep.
  expect(program.log()).not.toContain('secret');
});

test('Orvo starts again when it is asked to, and ends by its own keys', async () => {
  const { page } = program;
  const asked = page.evaluate(() =>
    Promise.all([window.api.actions.restartApp(), window.api.actions.restartApp()]),
  );
  // The page goes down with the program, so the call may fail. Without a handler that would count
  // as an unhandled rejection.
  asked.catch(() => {});
  expect(await program.ended).toBe(0);
  // Two requests at once must still end in one window, not two.
  await soon(async () => expect(await shownWindows()).toHaveLength(1));
  const [browser] = browsersBelow(program.userData);
  // The restarted program is no longer the process that the test launched. It is found as the
  // parent of the browser that uses the same data folder, and killed if the test fails, so that it
  // doesn't stay behind.
  const core = Number(execFileSync('ps', ['-o', 'ppid=', '-p', `${browser}`], { encoding: 'utf8' }));
  onTestFailed(() => void process.kill(core, 'SIGKILL'));
  // Until its first picture stands, a page gets no keys: the browser takes them.
  await soon(async () => {
    await hands.type('Control+Q');
    expect(browsersBelow(program.userData)).toEqual([]);
  });
});

test('a hidden window whose browser is killed is there again, still hidden, for whoever wants it', async () => {
  // A first window that has never drawn is worth no second one.
  await soon(() => expect(program.log()).toContain('[MainWindow] ready-to-show'));
  await change('trayEnabled', true);
  await soon(() => expect(panel.items).toHaveLength(1));
  const [orvo = 0] = await shownWindows();
  await x.askWindowManager(orvo, '_NET_CLOSE_WINDOW', []);
  await soon(async () => expect(await shownWindows()).toEqual([]));

  process.kill(browsersBelow(program.userData)[0] as number, 'SIGKILL');
  // One load from the start and one after the kill. The window list is read after the second, when
  // a window shown by mistake could be seen.
  await soon(() => expect(program.log().match(/did-finish-load/g)).toHaveLength(2));
  expect(await shownWindows()).toEqual([]);
  expect(await program.launch().ended).toBe(0);
  await soon(async () => expect(await shownWindows()).toHaveLength(1));
});
