/*
 * Runs the app's windows in a real browser under a window manager and checks them from several
 * sides: what the window object reports, what scripts in its page see, and what the X server
 * knows. One desktop with a small set of pages serves all the tests, since starting it for each
 * would repeat the same work. Windows are destroyed after every test, but the browser and what its
 * pages have stored carry over. The last two tests kill that browser, and rely on the next window
 * to start it again.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { afterAll, afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import type { AppWindow } from '#platform/desktop/linux/window.ts';
import { connectX11, type X11 } from '#platform/desktop/linux/x11.ts';
import { browsersBelow } from '#tests/desktop-session.ts';
import { type DesktopWithPages, next, startDesktopWithPages } from '#tests/desktop-with-pages.ts';
import { focusedWindow, type Hands, startHands, startOtherProgram } from '#tests/hands.ts';

let running: DesktopWithPages;
let x: X11;
let hands: Hands;

beforeAll(async () => {
  running = await startDesktopWithPages({
    '/': `<script>window.seen = [window.key, window.started]</script><a href="/other">other</a>
      <iframe src="/frame"></iframe><textarea autofocus></textarea>`,
    '/frame': '<script>parent.frameSaw = window.key</script>',
    '/other': '<script>window.seen = window.key</script>',
    '/button': `<body style="margin: 0"><button style="width: 100%; height: 100vh"
      onclick="window.clicks = (window.clicks ?? 0) + 1">!</button>`,
    '/title-bar': `<header style="-webkit-app-region: drag; height: 90px; text-align: right; background: #eee">
      <button style="-webkit-app-region: no-drag; width: 50px">x</button></header>`,
    '/file':
      '<input type="file" multiple accept=".pdf,image/jpeg" onchange="changes = files.length"><a download="../../evil notes.txt" href="/note">save</a>',
    '/note': 'text of the note',
  });
  [x, hands] = await Promise.all([connectX11(), startHands()]);
});
afterEach(async () => {
  for (const window of running.desktop.windows.all()) await window.destroy();
});
afterAll(async () => {
  // The optional calls matter when the setup failed halfway: what was started is still stopped,
  // and the first error isn't buried under another.
  hands?.leave();
  x?.close();
  await running?.stop();
});

/** What the browser has written of the pages' storage so far. */
const storedTexts = () => {
  const folder = path.join(running.session.folder, 'browser', 'Default', 'Local Storage', 'leveldb');
  // LevelDB keeps recent writes in .log files and settled ones in .ldb files, so both are read.
  // Decoding as latin1 gives one character per byte, which keeps plain names findable among binary
  // data.
  const names = readdirSync(folder).filter((name) => /\.(log|ldb)$/.test(name));
  return names.map((name) => readFileSync(path.join(folder, name), 'latin1')).join('');
};
const shownWindows = () => x.numbers(x.root, '_NET_CLIENT_LIST');
const closeByTitleBar = async () => {
  // Takes the first window that the window manager lists, so a test that uses this should have
  // just one window shown.
  const [window = 0] = await shownWindows();
  await x.askWindowManager(window, '_NET_CLOSE_WINDOW', [0, 2]);
};

test('a page’s globals are there before its own scripts, after each reload, and for nobody else', async () => {
  const window = await running.open({
    globals: { key: { a: 1 } },
    startScript: 'window.started = typeof key',
  });
  expect(await window.run('[...seen, history.length]')).toEqual([{ a: 1 }, 'object', 1]);
  // The frame's script copies the key it sees to its parent. It sees none, so the copy is
  // undefined although the page around it has the key.
  expect(await window.run('typeof frameSaw')).toBe('undefined');
  // The promise is made before the reload starts, as an event that came in between would otherwise
  // be missed. The other tests keep to the same order.
  const reloaded = next(window, 'loaded');
  await window.reload();
  await reloaded;
  expect(await window.run('seen')).toEqual([{ a: 1 }, 'object']);

  // A page of another origin that comes into the window finds nothing.
  const moved = next(window, 'loaded');
  await window.run("void (location.href = 'http://elsewhere.localhost/other')");
  await moved;
  // The page at this address copies window.key into seen as well. String() turns the missing value
  // into text that can be compared.
  expect([window.url(), await window.run('String(window.seen)')]).toEqual([
    'http://elsewhere.localhost/other',
    'undefined',
  ]);
});

test('a hidden window loads and draws unseen, and appears ready, where and how it was asked for', async () => {
  const bounds = { x: 140, y: 120, width: 420, height: 320 };
  const window = await running.desktop.windows.create({
    url: 'http://orvo.localhost/',
    title: 'Lecture notes',
    bounds,
    hidden: true,
    skipTaskbar: true,
    minimumSize: { width: 200, height: 150 },
  });
  const told: string[] = [];
  const events = [
    'shown',
    'hidden',
    'focused',
    'blurred',
    'minimised',
    'restored',
    'maximised',
    'unmaximised',
  ] as const;
  // The listeners are added before the window is first shown, so the list later holds the whole
  // sequence from the first 'shown' on.
  for (const event of events) window.on(event, () => told.push(event));
  const places: unknown[] = [];
  for (const event of ['moved', 'resized'] as const) window.on(event, (place) => places.push([event, place]));
  await next(window, 'readyToShow');
  // The page is ready by now, yet the window manager lists no window, and the bounds are already
  // those that were asked for.
  expect([window.isVisible(), await shownWindows(), window.bounds()]).toEqual([false, [], bounds]);

  await window.show();
  expect([window.isVisible(), window.isFocused(), window.bounds()]).toEqual([true, true, bounds]);
  const [id = 0] = await shownWindows();
  expect((await x.property(id, '_NET_WM_NAME'))?.data.toString()).toBe('Lecture notes');
  // WM_CLASS holds two strings, the instance and the class, each ended by a NUL character.
  expect((await x.property(id, 'WM_CLASS'))?.data.toString()).toBe('orvo\0Orvo\0');
  const states = await Promise.all((await x.numbers(id, '_NET_WM_STATE')).map((state) => x.atomName(state)));
  expect(states).toContain('_NET_WM_STATE_SKIP_TASKBAR');

  await window.maximise();
  expect(window.bounds().width).toBe(1280);
  // While the window fills the width of 1280, the normal bounds still hold the earlier width of
  // 420, to which unmaximising returns.
  expect([window.isMaximised(), window.normalBounds()]).toEqual([true, bounds]);
  await window.unmaximise();
  await window.minimise();
  expect([window.isMinimised(), window.isFocused()]).toEqual([true, false]);
  await window.restore();
  await window.hide();
  expect([window.isVisible(), await shownWindows()]).toEqual([false, []]);
  // The page learns that it is hidden a little after the window has gone, so this has to be waited
  // for.
  await vi.waitFor(async () => expect(await window.run('document.visibilityState')).toBe('hidden'));
  await window.showWithoutFocus();
  expect([window.isVisible(), window.isFocused(), window.bounds()]).toEqual([true, false, bounds]);
  // Emptied in place, because the listeners above push into this very array.
  places.length = 0;
  // Only x and height are given to setBounds, so y stays 120 and width stays 420.
  const place = { ...bounds, x: 300, height: 200 };
  await window.setBounds({ x: 300, height: 200 });
  expect(window.bounds()).toEqual(place);
  // Further events are allowed, and the place told with 'moved' is left open, since the move may
  // be told before the new size is in effect. The one told with 'resized' must be the final place.
  expect(places).toEqual(
    expect.arrayContaining([
      ['moved', expect.anything()],
      ['resized', place],
    ]),
  );
  await window.focus();
  await vi.waitFor(() =>
    expect(told.filter((event) => !/focused|blurred/.test(event))).toEqual([
      'shown',
      'maximised',
      'unmaximised',
      'minimised',
      'restored',
      'hidden',
      'shown',
    ]),
  );
  // Where no other window is left, the window manager may hand the keyboard right back.
  expect(told).toEqual(expect.arrayContaining(['focused', 'blurred']));
});

test('a window that comes back takes keys while the window manager still places it', async () => {
  const window = await running.open();
  await window.run("window.keys = 0; addEventListener('keydown', () => keys++)");
  await window.hide();
  await vi.waitFor(async () => expect(await window.run('document.visibilityState')).toBe('hidden'));
  const focused = next(window, 'focused');
  let isPlaced = false;
  // Setting the flag in finally ends the typing loop below even if showing the window fails.
  const shown = window.show().finally(() => (isPlaced = true));
  await focused;
  // Types at least once after the focus has come, and goes on until show() has settled, so that
  // keys fall into the time in which the window is still being placed.
  do await hands.type('Shift', 'Shift');
  while (!isPlaced);
  await shown;
  // A busy page takes them later than it answers.
  await vi.waitFor(async () => expect(await window.run('keys')).toBeGreaterThan(0));
});

test('windows can be opened at the same time, and closed in the middle of anything', async () => {
  const all = await Promise.all([1, 2, 3].map((number) => running.open({ globals: { key: number } })));
  expect(await Promise.all(all.map((window) => window.run('seen[0]')))).toEqual([1, 2, 3]);
  const [first, second, third] = all as [DesktopWindow, DesktopWindow, DesktopWindow];

  // The expectation is attached before the windows are destroyed, so the rejection already has a
  // handler when it comes.
  const unanswered = expect(first.run('new Promise(() => {})')).rejects.toThrow(/gone|closed/);
  // None of these is awaited before the windows are destroyed, so each is caught midway.
  // Promise.all then demands that they still resolve instead of failing with the window.
  const busy = [first.reload(), second.load('http://orvo.localhost/other'), third.maximise(), third.hide()];
  await Promise.all([...busy, ...all.map((window) => window.destroy())]);
  await unanswered;
  expect(running.desktop.windows.all()).toEqual([]);
});

test('a page that hangs can be loaded anew and closed, and a hidden one asks the user nothing', async () => {
  const window = await running.open({ hidden: true });
  // The dialogs are answered at once, without a user: alert gives nothing, which arrives as null
  // inside the array, and confirm gives false.
  expect(await window.run("[alert('Seen?'), confirm('Sure?')]")).toEqual([null, false]);
  // The limit of a minute is there so that the reload or the destroying ends the loop, and not the
  // timeout. The script's failure is expected, hence the empty catch.
  const hang = () => window.run('for (;;);', { timeoutMs: 60_000 }).catch(() => {});
  void hang();
  const reloaded = next(window, 'loaded');
  // Two reloads at the same time must both settle, even though the page is stuck in its loop and
  // can't help.
  await Promise.all([window.reload(), window.reload()]);
  await reloaded;
  void hang();
  await window.destroy();
  expect(window.isDestroyed()).toBe(true);
});

test('a dialog belongs to its window and goes with it', async () => {
  const window = await running.open();
  const { dialogs } = running.desktop;
  const isOwned = async (title: string) => {
    await focusedWindow(title);
    // Once the dialog has the focus it is the active window, and its WM_TRANSIENT_FOR must name
    // the frame of the window it belongs to.
    const [dialog = 0] = await x.numbers(x.root, '_NET_ACTIVE_WINDOW');
    expect(await x.numbers(dialog, 'WM_TRANSIENT_FOR')).toEqual([(window as AppWindow).frameId]);
  };
  const file = dialogs.openFiles({ title: 'Which?', parent: window });
  await isOwned('Which?');
  const buttons = ['Delete', 'Keep'];
  const answer = dialogs.messageBox({ title: 'Sure?', message: 'Delete?', buttons, parent: window });
  await isOwned('Sure?');
  await window.destroy();
  // Destroying the parent ends both dialogs: the one for files answers null, and the message box
  // answers 1, the index of 'Keep'.
  expect(await Promise.all([file, answer])).toEqual([null, 1]);
});

test('a refused close keeps the window and its page, an accepted one ends both', async () => {
  const window = await running.open();
  await window.run("void (document.querySelector('textarea').value = 'unsaved')");
  const stopRefusing = window.on('closeRequested', (request) => request.refuse());
  // Closing by the title bar and by close() are tried in turn, since both have to ask the listener
  // first and both must respect its refusal.
  let asked = next(window, 'closeRequested');
  await closeByTitleBar();
  await asked;
  asked = next(window, 'closeRequested');
  await window.close();
  await asked;
  expect(window.isDestroyed()).toBe(false);
  expect(await window.run("document.querySelector('textarea').value")).toBe('unsaved');

  stopRefusing();
  const closed = next(window, 'closed');
  // Both promises are made before the window is closed, as the two events may follow closely on
  // each other.
  const allClosed = new Promise<void>((resolve) => running.desktop.windows.onAllClosed(resolve));
  await closeByTitleBar();
  await Promise.all([closed, allClosed]);
  // Nothing that is asked of a window that is gone fails or has an effect.
  await Promise.all([
    window.show(),
    window.setBounds({ x: 1 }),
    window.reload(),
    window.close(),
    window.destroy(),
  ]);
  const state = [window.isDestroyed(), window.isVisible(), window.isPageAlive(), window.url()];
  expect(state).toEqual([true, false, false, '']);
  // The browser lives on without windows and opens the next one.
  expect(await (await running.open()).run('1 + 1')).toBe(2);
});

test('a page gets no new window and leaves only when it may', async () => {
  const window = await running.open();
  const asked: string[] = [];
  window.on('newWindowRequested', ({ url }) => asked.push(url));
  const stopRefusing = window.on('navigationRequested', (request) => {
    asked.push(`leave for ${request.url}`);
    request.refuse();
  });
  // The argument is pasted into the options of the event, so an empty string makes a plain click
  // and 'ctrlKey: true' one that asks for a new window.
  const click = (how: string) =>
    window.run(
      `void document.querySelector('a').dispatchEvent(new MouseEvent('click', { cancelable: true, ${how} }))`,
    );
  await window.run("void window.open('https://orvo.example/new')");
  await click('ctrlKey: true');
  await click('');
  await window.run("void (location.href = 'mailto:someone@orvo.example')");
  // The first two entries are requests for new windows, and the last two are attempts to leave the
  // page. Each is told once, in the order in which it was made.
  await vi.waitFor(() =>
    expect(asked).toEqual([
      'https://orvo.example/new',
      'http://orvo.localhost/other',
      'leave for http://orvo.localhost/other',
      'leave for mailto:someone@orvo.example',
    ]),
  );
  expect([window.url(), await shownWindows()]).toEqual(['http://orvo.localhost/', [expect.any(Number)]]);
  expect(running.desktop.windows.all()).toEqual([window]);

  stopRefusing();
  const moved = next(window, 'loaded');
  // The same plain click that was refused before now goes through, as no listener objects any
  // more.
  await click('');
  await moved;
  expect(window.url()).toBe('http://orvo.localhost/other');
});

test('while an overlay appears and is clicked, another program keeps the keyboard', async () => {
  const other = await startOtherProgram();
  onTestFinished(() => void other.process.kill());
  // These bounds cover 20 to 100 across and 20 to 80 down, so the clicks at 60, 50 below hit the
  // middle of the button that fills the page.
  const overlay: Partial<Parameters<typeof running.open>[0]> = {
    url: 'http://orvo.localhost/button',
    bounds: { x: 20, y: 20, width: 80, height: 60 },
    frameless: true,
    focusable: false,
    skipTaskbar: true,
  };
  const clicked = (window: DesktopWindow) =>
    vi.waitFor(async () => expect(await window.run('window.clicks')).toBe(1));
  const shape = await x.extension('shape');
  /** Where a page has drawn nothing yet, a click goes through its window. */
  const isDrawn = ({ frameId = 0 }: AppWindow) =>
    vi.waitFor(async () => {
      const parts = await x.ask<{ rectangles: number[][] }>((answer) =>
        shape.GetRectangles(frameId, shape.Kind.Bounding, answer),
      );
      // A rectangle is x, y, width and height. The overlay is 60 high, so a part of more than 50
      // means that its button has been drawn, and not merely a strip of it.
      expect(parts?.rectangles.some(([, , , height = 0]) => height > 50)).toBe(true);
    });

  for (const kind of [{ alwaysOnTop: 'status', transparent: true }, { alwaysOnTop: 'floating' }] as const) {
    const window = await running.open({ ...overlay, ...kind });
    await isDrawn(window as AppWindow);
    await hands.type('A');
    await hands.click(60, 50);
    await clicked(window);
    await hands.type('B');
    expect([window.isVisible(), window.isFocused(), window.bounds()]).toEqual([true, false, overlay.bounds]);
    // The window manager knows nothing of the upper one, and so can't put anything above it.
    expect(await shownWindows()).toHaveLength(kind.alwaysOnTop === 'status' ? 1 : 2);
    // The three calls overlap, and the last one must win: the window ends up hidden.
    await Promise.all([window.hide(), window.showWithoutFocus(), window.hide()]);
    expect(window.isVisible()).toBe(false);
    await window.destroy();
  }

  // One that lets clicks through leaves them to the window below.
  const below = await running.open({ ...overlay, alwaysOnTop: 'status' });
  const above = await running.open({
    ...overlay,
    alwaysOnTop: 'screen-saver',
    transparent: true,
    clickThrough: true,
  });
  await hands.click(60, 50);
  await clicked(below);
  expect(await above.run('window.clicks ?? 0')).toBe(0);
  // Each of the two kinds of overlay had an A and a B typed around its click. All four letters
  // arrived, so no overlay took the keyboard.
  expect(await other.finish(hands)).toBe('abab');
});

test('a page’s own title bar moves its window, its buttons don’t', async () => {
  const url = 'http://orvo.localhost/title-bar';
  for (const transparent of [false, true]) {
    const bounds = { x: 200, y: 200, width: 300, height: 100 };
    const window = await running.open({ url, bounds, frameless: true, alwaysOnTop: 'floating', transparent });
    await hands.drag([210, 210], [260, 290]);
    // The pointer moves by 50 and 80, so the corner goes from 200, 200 to 250, 280.
    await vi.waitFor(() => expect(window.bounds()).toEqual({ ...bounds, x: 250, y: 280 }));
    // The window now spans 250 to 550 across. Its button is 50 wide and ends at 542, because a
    // body has a margin of 8 by default, so a drag from 540, 290 begins on the button and must
    // move nothing.
    await hands.drag([540, 290], [500, 200]);
    expect(window.bounds()).toEqual({ ...bounds, x: 250, y: 280 });
    await window.destroy();
  }
});

test('a page that crashes is told and can be reloaded', async () => {
  const window = await running.open({ globals: { key: 'again' } });
  const gone = next(window, 'pageGone');
  // Page.crash ends the page's process through the browser's debugging protocol, while the window
  // and the browser stay.
  (window as AppWindow).page.session.tell('Page.crash');
  expect(await gone).toEqual({ reason: 'crashed' });
  expect([window.isPageAlive(), window.isDestroyed()]).toEqual([false, false]);
  await expect(window.run('1')).rejects.toThrow('crashed');
  const loaded = next(window, 'loaded');
  await window.load('http://orvo.localhost/');
  await loaded;
  // The globals given on opening are put into the new page too, although the old one is gone with
  // all its state.
  expect([window.isPageAlive(), await window.run('seen[0]')]).toEqual([true, 'again']);
});

test('a script in a page has a time limit, and fails with the page’s own words', async () => {
  const window = await running.open();
  // A promise that never settles leaves the page responsive, while the loop blocks its thread. The
  // limit must hold for both, and the page has to answer further scripts afterwards.
  for (const endless of ['new Promise(() => {})', 'for (;;);'])
    await expect(window.run(endless, { timeoutMs: 100 })).rejects.toThrow('within 100 ms');
  await expect(window.run("Promise.reject(new Error('No such note'))")).rejects.toThrow('No such note');
  const gesture = 'navigator.userActivation.isActive';
  expect(await window.run(gesture, { userGesture: true })).toBe(true);
});

test('Orvo’s own dialog answers a page’s field for files, whose disk path is known, and a download goes where it is sent', async () => {
  const window = await running.open({ url: 'http://orvo.localhost/file' });
  const picked = path.join(running.session.folder, 'lecture 1.pdf');
  writeFileSync(picked, 'pdf');
  const questions = path.join(running.session.folder, 'questions');
  onTestFinished(() => rmSync(path.join(running.session.folder, 'programs', 'zenity')));
  const choose = async (answer: string, event: string) => {
    // The script writes down the arguments it was started with and then acts as the user: a
    // failing exit cancels, and printed paths are the choice.
    running.session.install('zenity', `#!/bin/sh\necho "$@" >> '${questions}'\n${answer}\n`);
    const told = `new Promise((tell) => document.querySelector('input').addEventListener('${event}', () => tell()))`;
    // The click comes before the listener is added, which is early enough: both happen in one
    // script, and the dialog's answer can only arrive after it.
    await window.run(`document.querySelector('input').click(), ${told}`, { userGesture: true });
  };
  await choose('exit 1', 'cancel');
  // The two paths are separated by a double slash, and the page then counts two files.
  await choose(`echo '${picked}//${questions}'`, 'change');
  const asked = readFileSync(questions, 'utf8').split('\n');
  // The first line comes from the first dialog. The field's accept list has become a filter in
  // which each letter matches in both cases, so that LECTURE.PDF is offered as well.
  expect(asked[0]).toMatch(
    /--multiple .*--file-filter=PDF, JPEG \| \*\.\[pP\]\[dD\]\[fF\] .*\[jJ\]\[pP\]\[gG\]/,
  );
  expect(await window.run('changes')).toBe(2);
  expect(await window.filePath("document.querySelector('input').files[0]")).toBe(picked);
  // A file that a script has made exists nowhere on the disk, so it has no path.
  expect(await window.filePath("new File(['x'], 'made by the page')")).toBeNull();

  const target = path.join(running.session.folder, 'new folder', 'note.txt');
  const names: string[] = [];
  let place: string | null = target;
  // The handler reads `place` anew for every download: a path sends the file there, into a folder
  // that doesn't exist yet, and null turns the download down.
  window.onDownload(async ({ suggestedName }) => {
    names.push(suggestedName);
    return place;
  });
  const url = 'http://orvo.localhost/note';
  for (const wanted of [target, null]) {
    place = wanted;
    const ended = next(window, 'downloadEnded');
    await window.run("document.querySelector('a').click()", { userGesture: true });
    expect(await ended).toEqual({ url, path: wanted });
  }
  // The link suggests a name that climbs out of its folder with '../../'. No slash of it may reach
  // the handler.
  expect(names.every((name) => !name.includes('/'))).toBe(true);
  expect(readFileSync(target, 'utf8')).toContain('text of the note');

  // Where no dialog of Orvo's can be shown, the browser shows its own.
  running.session.install('zenity', '#!/bin/sh\nexit 127\n');
  await window.run("document.querySelector('input').click()", { userGesture: true });
  await vi.waitFor(async () => expect(await shownWindows()).toHaveLength(2), 10_000);
});

test('when the browser is killed nobody waits for it, and the next window brings it back', async () => {
  const window = await running.open({ globals: { key: 'before' } });
  await window.run("void (localStorage.kept = 'yes')");
  // The browser writes down what pages store some seconds later.
  await vi.waitFor(() => expect(storedTexts()).toContain('kept'), { timeout: 20_000, interval: 200 });
  let allClosed = 0;
  running.desktop.windows.onAllClosed(() => allClosed++);
  const lost = new Promise<void>((resolve) => running.desktop.windows.onLost(resolve));
  const unanswered = expect(window.run('new Promise(() => {})')).rejects.toThrow('gone');
  const [browser = 0] = browsersBelow(running.session.folder);
  process.kill(browser, 'SIGKILL');
  await Promise.all([lost, unanswered]);
  // Losing the browser destroys the window but isn't told as all windows having been closed: that
  // counter stays 0, and onLost is what reports it.
  expect([window.isDestroyed(), running.desktop.windows.all(), allClosed]).toEqual([true, [], 0]);

  // Both windows are asked for while no browser is running, and both must come up. In this test
  // `next` is a window and hides the imported helper.
  const [next, other] = await Promise.all([running.open({ globals: { key: 'after' } }), running.open()]);
  // The stored 'yes' shows that the new browser has taken up the storage of the killed one.
  expect(await next.run('[seen[0], localStorage.kept]')).toEqual(['after', 'yes']);
  expect(await shownWindows()).toHaveLength(2);
  expect(await other.run('1 + 1')).toBe(2);
});

test('a browser that is killed while it is asked for a window leaves nobody in its place', async () => {
  await running.open();
  const before = browsersBelow(running.session.folder);
  // Such a window is asked for by starting the browser once more, which then finds itself alone.
  const asked = running.open({ isolation: { partition: 'alone', allowedOrigins: [] } });
  // Opening may fail before the expectation below is attached, and this keeps such a rejection
  // from counting as unhandled.
  asked.catch(() => {});
  // Looks every millisecond, because the kill has to fall into the short time in which the
  // additional process is only starting.
  await vi.waitFor(
    () => expect(browsersBelow(running.session.folder).length).toBeGreaterThan(before.length),
    { interval: 1 },
  );
  // The list was taken before the request, so this hits the browser that was already running and
  // not the one just started.
  process.kill(before[0] as number, 'SIGKILL');
  await expect(asked).rejects.toThrow();
  expect(await (await running.open({ globals: { key: 'after' } })).run('seen[0]')).toBe('after');
});
