import { setTimeout as sleep } from 'node:timers/promises';
import type { XEvent } from 'x11';
import type { Browser } from './browser.ts';
import { findWindowsOf, HELPER_SIZE, isShown, parentOf, processOf, withdraw } from './stray-windows.ts';
import { eventMask, type X11 } from './x11.ts';

/**
 * Catches each window of the browser between its creation and its first showing, and keeps it inside a window of
 * ours that is never shown. There it loads and draws like any other, while nobody sees it and no window manager
 * knows of it. So a window can get its frame, level and place first, and appear ready; and one that nobody asked
 * for never appears.
 */
export interface WindowCatcher {
  /** The X window of a page; it stays caught until it is set free. */
  windowOf(targetId: string): Promise<number>;
  /** From now on the window may stand elsewhere. */
  setFree(window: number): void;
  /** Settled once the window is caught with which the browser starts. Until then nothing may keep this process busy. */
  readonly firstIsCaught: Promise<void>;
  close(): void;
}

/** The browser's own helpers stand far outside of the screen. */
const HELPER_PLACE = -10000;

/**
 * A caught window without a page is one of the browser's own dialogs: the user has to see it. On a busy machine also a
 * page takes seconds to claim its window.
 */
const DIALOG_AFTER_MS = 10_000;
/** A window that isn't seen to move within this time may stand where nobody looks. */
const ARRIVAL_PATIENCE_MS = 1000;
const RETRY_AFTER_MS = 50;
const SEARCH_PATIENCE_MS = 60_000;

export async function createWindowCatcher(
  x: X11,
  browser: Browser,
  scaleFactor: number,
): Promise<WindowCatcher> {
  const { client, root } = x;
  const limbo = client.AllocID();
  // At the screen's corner, so that a caught window, by its place in here, knows where it will stand.
  client.CreateWindow(limbo, root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: true });
  /** The browser's connection to the X server: the part of a window's id that all of its pages' windows share. */
  let browserClient: number | undefined;
  /** Created windows of which it isn't known yet whether they are the browser's. */
  const catching = new Map<number, Promise<void>>();
  const caught = new Set<number>();
  /** When those are let go that no page has claimed. */
  const releases = new Map<number, NodeJS.Timeout>();
  /** Windows whose page is known, caught or free. */
  const claimed = new Set<number>();
  const firstCaught = Promise.withResolvers<void>();
  const clientOf = (window: number) => window & ~x.display.resource_mask;

  /**
   * The browser has a second connection, for what it borrows from the desktop's toolkit. That one makes windows too, with
   * the first key that is pressed for example; none of them shows a page.
   */
  const isOfOtherClient = (window: number) =>
    browserClient !== undefined && clientOf(window) !== browserClient;

  const onCreated = async (event: XEvent) => {
    if (event.overrideRedirect || event.x === HELPER_PLACE) return;
    if (browserClient === undefined) {
      if ((event.width ?? 0) <= HELPER_SIZE) return;
      const [pid] = await Promise.all([processOf(x, event.wid), earlyOnesAreTaken]);
      if (pid === undefined || pid !== browser.pid) return;
    }
    // Only now: the first window may have been caught meanwhile.
    if (!isOfOtherClient(event.wid) && !caught.has(event.wid)) take(event.wid);
  };

  const take = (window: number) => {
    const isFirst = browserClient === undefined;
    browserClient = clientOf(window);
    client.ReparentWindow(window, limbo, 0, 0);
    caught.add(window);
    firstCaught.resolve();
    // The window that the browser starts with waits for its page, however busy the machine is.
    if (isFirst) return;
    const release = () => {
      setFree(window);
      client.ReparentWindow(window, root, 0, 0);
    };
    clearTimeout(releases.get(window));
    releases.set(window, setTimeout(release, DIALOG_AFTER_MS).unref());
  };

  const setFree = (window: number) => {
    clearTimeout(releases.get(window));
    releases.delete(window);
    caught.delete(window);
  };

  /**
   * The window manager may have got hold of a window before it was caught, and on a busy machine notices only later
   * that it is gone: it then puts the window onto the screen, and leaves it unshown, so that its page would never draw.
   */
  const holding = new Set<number>();
  const hold = async (window: number) => {
    if (holding.has(window)) return;
    holding.add(window);
    while (caught.has(window)) {
      const parent = await parentOf(x, window);
      if (parent === undefined || parent === limbo) break;
      if (parent !== root) await withdraw(x, window);
      if (caught.has(window)) client.ReparentWindow(window, limbo, 0, 0);
    }
    holding.delete(window);
    if (caught.has(window)) client.MapWindow(window);
  };

  /** Of the two connections, it is the one with a window that is shown: before that, no key could reach the other. */
  const findClientOfPages = async (windows: number[]): Promise<number | undefined> => {
    for (const window of windows) if (await isShown(x, window)) return clientOf(window);
    return windows[0] && clientOf(windows[0]);
  };

  /**
   * The browser may be faster than this process, which then never hears of a window's creation, or a page so slow that its
   * window was let go. The window manager has it, and it is seen too early: it goes back to where it would have been.
   */
  const takeStrays = async () => {
    const windows = await findWindowsOf(x, browser.pid, limbo);
    const ofPages = browserClient ?? (await findClientOfPages(windows));
    for (const window of windows) {
      if (claimed.has(window) || clientOf(window) !== ofPages) continue;
      if ((await parentOf(x, window)) !== root) await withdraw(x, window);
      take(window);
      client.MapWindow(window);
    }
  };

  const stopWatching = [
    x.watch(root, eventMask.SubstructureNotify, (event) => {
      if (event.name === 'ReparentNotify' && event.parent !== limbo && caught.has(event.wid))
        void hold(event.wid);
      if (event.name !== 'CreateNotify') return;
      catching.set(
        event.wid,
        onCreated(event).finally(() => catching.delete(event.wid)),
      );
    }),
    x.watch(limbo, eventMask.SubstructureNotify, (event) => {
      if (event.name === 'DestroyNotify') {
        setFree(event.wid);
        claimed.delete(event.wid);
      }
    }),
  ];

  // If a page is on the screen already, the next key makes a window of the toolkit's, which isn't the first one.
  const earlyOnesAreTaken = takeStrays();

  /**
   * The browser tells no X window of a page. So the page's window is moved, by the browser, to a place where no
   * other one stands, and the X window that arrives there is it.
   */
  let lastMark = 0;
  const findByPlace = async (windowId: number): Promise<number | undefined> => {
    lastMark = (lastMark + 1) % 100;
    const mark = { left: 100 + lastMark, top: 200 - lastMark };
    const [left, top] = [Math.round(mark.left * scaleFactor), Math.round(mark.top * scaleFactor)];
    const stops: (() => void)[] = [];
    const arrived = new Promise<number>((resolve) => {
      // A window that was created a moment ago may not be caught yet, and then moves on the screen itself.
      for (const parent of [limbo, root]) {
        const stop = x.watch(parent, eventMask.SubstructureNotify, (event) => {
          if (event.name !== 'ConfigureNotify' || event.x !== left || event.y !== top) return;
          const window = event.wid1 ?? event.wid;
          // A window manager's frame may come to stand there too.
          if (clientOf(window) === browserClient || catching.has(window)) resolve(window);
        });
        stops.push(stop);
      }
    });
    try {
      await browser.cdp.browser.send('Browser.setWindowBounds', { windowId, bounds: mark });
      return await Promise.race([arrived, sleep(ARRIVAL_PATIENCE_MS, undefined, { ref: false })]);
    } finally {
      for (const stop of stops) stop();
    }
  };

  /** A page may be known before its window is. */
  const browserWindowOf = async (targetId: string): Promise<number | undefined> => {
    try {
      return (await browser.cdp.browser.send('Browser.getWindowForTarget', { targetId })).windowId;
    } catch (error) {
      if (!(error as Error).message.includes('Browser window not found')) throw error;
      return undefined;
    }
  };

  const windowOf = async (targetId: string): Promise<number> => {
    const end = Date.now() + SEARCH_PATIENCE_MS;
    await earlyOnesAreTaken;
    // There is a window, or there would be no page.
    if (browserClient === undefined) await takeStrays();
    while (Date.now() < end) {
      const windowId = await browserWindowOf(targetId);
      if (windowId === undefined) {
        await sleep(RETRY_AFTER_MS);
        continue;
      }
      const window = await findByPlace(windowId);
      if (window === undefined) {
        await takeStrays();
        continue;
      }
      await catching.get(window);
      if (!caught.has(window)) take(window);
      clearTimeout(releases.get(window));
      releases.delete(window);
      claimed.add(window);
      // Whoever asked the window manager to show it may have been overheard; what isn't shown never draws.
      client.MapWindow(window);
      return window;
    }
    throw new Error('A window of the browser was not found on the display');
  };

  return {
    windowOf,
    setFree,
    firstIsCaught: firstCaught.promise,
    close: () => {
      for (const stop of stopWatching) stop();
      for (const timer of releases.values()) clearTimeout(timer);
    },
  };
}
