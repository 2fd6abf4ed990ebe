/*
 * Follows the program through starting, being launched twice, crashing, hanging and ending, and
 * checks each time that it comes back or ends in order with what was typed last. Besides the page
 * it uses what lies around it: `x` for the windows, `hands` for keys pressed in dialogs, signals
 * to processes, and the program's log. One program is shared, and a test that ends it starts it
 * again for the next. The log counts from that start, on which the expected numbers of windows and
 * page loads rest.
 */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Browser } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makePdf } from '#main/notes/slides/test-pdf.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { browsersBelow, firstLine } from '#tests/desktop-session.ts';
import { focusedWindow, type Hands, startHands } from '#tests/hands.ts';
import { startProgram } from '#tests/program.ts';
import { soon, withProgram } from '#tests/with-program.ts';

let x: X11;
let hands: Hands;
let openedLinks: string;

const program = withProgram({
  isShared: true,
  prepare({ session }) {
    // Stands in for the user's browser, and writes down what it was asked to open: one line an argument.
    openedLinks = path.join(session.folder, 'opened-links');
    session.install('xdg-open', `#!/bin/sh\nprintf '%s\\n' "$@" >> ${openedLinks}\n`);
  },
});
beforeAll(async () => {
  [x, hands] = [await connectX11(), await startHands()];
});
afterAll(() => {
  // Either may be unset when `beforeAll` failed, and this runs all the same.
  hands?.leave();
  x?.close();
});

/** The windows that the window manager shows, oldest first. */
const shownWindows = () => x.numbers(x.root, '_NET_CLIENT_LIST');
const activeWindow = async () => (await x.numbers(x.root, '_NET_ACTIVE_WINDOW'))[0];

test('the window appears with its page drawn', async () => {
  const { page } = program;
  await soon(async () => expect(await page.locator('#root').innerText()).not.toBe(''));
  expect(await page.evaluate(() => window.api.app.getVersion())).toBe('0.1.0');
  // On a busy machine the window may be shown before its page has had a chance to draw.
  const loadTime = Number(/did-finish-load after (\d+)ms/.exec(program.log())?.[1]);
  // A page loaded after 900 milliseconds has to have been shown by the signal. From 2500 on the
  // check is left out, and also when the log has no such line, since `NaN < 2500` is false.
  if (loadTime < 2500) expect(program.log()).toMatch(/shown after \d+ms \(signal\)/);
  await soon(async () => expect(await shownWindows()).toHaveLength(1));
});

test('the core also runs from its sources, for when it can’t be joined into a few files', async () => {
  // The shared program has to run from the joined files, or the second one below would show
  // nothing new.
  expect(program.log()).not.toContain('from its sources');
  const env = { ORVO_DEV_PROFILE: 'sources' };
  const other = await startProgram(program.session, { entry: 'main/entry.js', env });
  try {
    const read = await other.page.evaluate(
      async (pdf) => {
        const { lectureNotes, noteComponents } = window.api.forAccount(null);
        const note = await lectureNotes.create({ title: 'Sources', lecture_date: '2026-01-01' });
        // Read in a helper process, whose file lies beside the module that starts it.
        const file = { noteId: note.id, fileName: 'a.pdf', fileData: new Uint8Array(pdf) };
        await noteComponents.saveSlidesFile(file);
        return noteComponents.getSlidesText(note.id);
      },
      [...makePdf(['Found by the helper'])],
    );
    expect(read).toMatchObject({ success: true, text: expect.stringContaining('Found by the helper') });
  } finally {
    // Also when an expectation fails, or the second program would outlive the test.
    await other.quit();
  }
});

test('links open in the user’s own programs, and only those of the web and of mail', async () => {
  const { page } = program;
  const address = page.url();
  await page.evaluate(() => {
    // A shell would act on the `&` and the `$(id)`. They have to arrive unchanged, in one
    // argument.
    window.open('https://orvo.example/a?b=1&c=$(id)');
    location.href = 'mailto:someone@orvo.example';
  });
  // Sorted, because the two links are opened independently and may be written down in either
  // order. Until the first is there the file is missing and the read throws, which `soon` takes as
  // not yet.
  const opened = () => readFileSync(openedLinks, 'utf8').trim().split('\n').sort();
  await soon(() =>
    expect(opened()).toEqual(['https://orvo.example/a?b=1&c=$(id)', 'mailto:someone@orvo.example']),
  );
  for (const url of ['file:///etc/passwd', 'orvo-evil://x', 'slack://channel?team=1']) {
    await expect(page.evaluate((link) => window.api.app.openExternal(link), url)).rejects.toThrow(
      "doesn't open",
    );
  }
  // Still the two from before: none of the refused addresses got as far as `xdg-open`.
  expect(opened()).toHaveLength(2);
  expect(page.url()).toBe(address);
});

test('a second launch brings up the window that is there; one in the background does not', async () => {
  const [orvo] = await shownWindows();
  // Another program, in which the user works now.
  const other = x.client.AllocID();
  x.client.CreateWindow(other, x.root, 0, 0, 300, 200);
  x.client.MapWindow(other);
  await soon(async () => expect(await activeWindow()).toBe(other));

  // Both launches end with 0, for the program is already running; only the active window tells
  // them apart. The one in the background has to come first, while the other window is still in
  // front.
  expect(await program.launch(['--background']).ended).toBe(0);
  expect(await activeWindow()).toBe(other);
  expect(await program.launch().ended).toBe(0);
  await soon(async () => expect(await activeWindow()).toBe(orvo));
  x.client.DestroyWindow(other);
});

/** Stands in for an editor with unsaved edits; editors that load later don't take its place. */
const typeLast = (text: string) =>
  program.page.evaluate((typed) => {
    // The 300 milliseconds make the saving slow: a program that ended without waiting for it would
    // lose the text.
    const flush = async () => {
      await new Promise((resolve) => setTimeout(resolve, 300));
      await window.api.storage.set('customPrompts', 'summary', typed);
    };
    // An assignment runs into the empty setter and changes nothing. A property defined like this
    // can't be defined again, so a second call needs a freshly loaded page, as there is after a
    // start or after a hanging page was stopped.
    Object.defineProperty(window, 'orvoFlushPendingSaves', { get: () => flush, set() {} });
  }, text);
const savedLast = () => program.page.evaluate(() => window.api.storage.get('customPrompts', 'summary'));

test('after a crash Orvo starts again at once, with everything that was saved', async () => {
  await program.page.evaluate(() => window.api.storage.set('customPrompts', 'slideSummary', 'kept'));
  await program.kill();
  // Its browser goes with it: a window without a core would lose what is typed into it.
  await soon(() => expect(browsersBelow(program.userData)).toEqual([]));
  await program.start();
  expect(await program.page.evaluate(() => window.api.storage.get('customPrompts', 'slideSummary'))).toBe(
    'kept',
  );
});

test('closing the window saves what was typed last, and ends Orvo where no tray holds it', async () => {
  await typeLast('before closing');
  await program.page.evaluate(() => window.api.storage.set('settings', 'theme', 'dark'));
  const [orvo = 0] = await shownWindows();
  x.client.MoveResizeWindow(orvo, 40, 60, 700, 500);
  // The new size has to be on disk before the window is closed, as it is expected again after the
  // start below.
  await soon(() => {
    const state = JSON.parse(readFileSync(path.join(program.userData, 'storage-windowState.json'), 'utf8'));
    expect(state).toMatchObject({ width: 700, height: 500 });
  });
  // Asks by way of the window manager, as the close button of a window does, so the program can
  // still save before it ends.
  await x.askWindowManager(orvo, '_NET_CLOSE_WINDOW', []);
  expect(await program.ended).toBe(0);
  expect(program.log()).toContain('Database closed successfully');

  await program.start();
  expect(await savedLast()).toBe('before closing');
  const shown = () => program.page.evaluate(() => [window.__orvoBootstrap.theme, innerWidth, innerHeight]);
  await soon(async () => expect(await shown()).toEqual(['dark', 700, 500]));
});

test('Ctrl+C in the terminal saves as well, though it reaches every process that Orvo started', async () => {
  await typeLast('before Ctrl+C');
  // A negative number means a whole process group. The program leads its own, so the signal
  // reaches it and the processes in its group, as `Ctrl+C` in a terminal does.
  process.kill(-program.pid, 'SIGINT');
  expect(await program.ended).toBe(0);
  await program.start();
  expect(await savedLast()).toBe('before Ctrl+C');
});

/**
 * Counts lines in the log since the last start: 1 for the first window, 2 once it has come back.
 * With no such line the answer is `undefined`, not 0.
 */
const timesShown = () => program.log().match(/\[MainWindow\] shown/g)?.length;
const timesLoaded = () => program.log().match(/did-finish-load/g)?.length;
/** Only then a window is worth bringing back. On a busy machine it is shown before. */
const timesDrawn = () => program.log().match(/ready-to-show/g)?.length;

test('when its browser is killed the window comes back, until that happens again and again', async () => {
  for (const times of [2, 3]) {
    process.kill(browsersBelow(program.userData)[0] as number, 'SIGKILL');
    // The log alone could speak of a window that is gone again, so the window manager has to show
    // exactly one as well.
    await soon(async () =>
      expect([timesShown(), await shownWindows()]).toEqual([times, [expect.any(Number)]]),
    );
    // The next kill waits until the new window is drawn, since one that fails before that isn't
    // brought back in the same way.
    await soon(() => expect(timesDrawn()).toBe(times));
  }
  // The third kill in a row brings a dialog and not a window. `Tab` and `Space` press a button in
  // it, and the program ends in order.
  process.kill(browsersBelow(program.userData)[0] as number, 'SIGKILL');
  await soon(() => focusedWindow("Orvo's window keeps failing"));
  await hands.type('Tab', 'Space');
  expect(await program.ended).toBe(0);
  expect(program.log()).toContain('Database closed successfully');
  await program.start();
});

/**
 * The timer lets `evaluate` begin the endless loop without being caught in it. The answer isn't
 * awaited, and a failure of the call is swallowed, as the page may be gone by then.
 */
const hang = () => void program.page.evaluate('setTimeout(() => { for (;;); })').catch(() => {});

test('a page that hangs can be stopped, and what was typed last is saved', async () => {
  await typeLast('before it hung');
  hang();
  await soon(() => focusedWindow("Orvo isn't responding"));
  await hands.type('Tab', 'Space');
  // A second load in the same log: the page was replaced while the program went on.
  await soon(() => expect(timesLoaded()).toBe(2));
  expect(await savedLast()).toBe('before it hung');

  await typeLast('before quitting');
  hang();
  expect(await program.quit()).toBe(0);
  await program.start();
  expect(await savedLast()).toBe('before quitting');
});

// The last one: Playwright gives a crashed page up.
test('a page that crashes comes back, also when it does so twice', async () => {
  // This session belongs to the browser and not to the page, so it still answers after the page's
  // process was killed.
  const browser = await (program.page.context().browser() as Browser).newBrowserCDPSession();
  for (const times of [2, 3]) {
    // Asked for in each round, because the page that comes back has a new process.
    const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
    const page = processInfo.find(({ type }) => type === 'renderer')?.id;
    process.kill(page as number, 'SIGKILL');
    await soon(() => expect(timesLoaded()).toBe(times));
  }
});

test('when the user’s session ends Orvo saves and ends in order, whatever of the session goes first', async () => {
  await program.quit();
  for (const first of ['screen', 'browser']) {
    // With `-displayfd 3` the server picks a free display and writes its number to descriptor 3; a
    // 5 becomes `:5` for the launch below.
    const screen = program.session.start('Xvfb', ['-displayfd', '3', '-screen', '0', '800x600x24']);
    const { ended, log } = program.launch([], { DISPLAY: `:${await firstLine(screen)}` });
    await soon(() => expect(log()).toContain('[MainWindow] ready-to-show'));
    // In this round the program has to notice the end of its browser before the screen goes; in
    // the other one the screen goes first.
    if (first === 'browser') {
      process.kill(browsersBelow(program.userData)[0] as number, 'SIGTERM');
      await soon(() => expect(log()).toContain('The browser has ended'));
    }
    screen.kill('SIGKILL');
    expect([first, await ended]).toEqual([first, 0]);
    expect(log()).toContain('Database closed successfully');
    // The end of the browser must not be taken for a crash of the page while the session is
    // ending.
    expect(log()).not.toContain('Main renderer exited');
  }
});
