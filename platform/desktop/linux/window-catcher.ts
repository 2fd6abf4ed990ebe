import { setTimeout as sleep } from 'node:timers/promises';
import type { XEvent } from 'x11';
import type { Browser } from './browser.ts';
import { eventMask, type X11 } from './x11.ts';

/**
 * Catches each window of the browser between its creation and its first showing, and keeps it inside a window of
 * ours that is never shown. There it loads and draws like any other, while nobody sees it and no window manager
 * knows of it. So a window can get its frame, level and place first, and appear ready; and one that nobody asked
 * for never appears.
 */
export interface WindowCatcher {
  /** The X window of a page; it stays caught until `X11.client.ReparentWindow` sets it free. */
  windowOf(targetId: string): Promise<number>;
  /** Settled once the window is caught with which the browser starts. Until then nothing may keep this process busy. */
  readonly firstIsCaught: Promise<void>;
  close(): void;
}

/** The browser's own helpers stand far outside of the screen, its toolkit's first window is this small. */
const HELPER_PLACE = -10000;
const HELPER_SIZE = 10;

/**
 * A caught window without a page is one of the browser's own dialogs: the user has to see it. On a busy machine also a
 * page takes seconds to claim its window.
 */
const DIALOG_AFTER_MS = 10_000;
const ARRIVAL_PATIENCE_MS = 20_000;

export async function createWindowCatcher(
  x: X11,
  browser: Browser,
  scaleFactor: number,
): Promise<WindowCatcher> {
  const limbo = x.client.AllocID();
  // At the screen's corner, so that a caught window, by its place in here, knows where it will stand.
  x.client.CreateWindow(limbo, x.root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: true });
  const resources = await x.extension('res');
  /** The browser's connection to the X server: the part of a window's id that they all share. */
  let browserClient: number | undefined;
  /** Created windows of which it isn't known yet whether they are the browser's. */
  const catching = new Map<number, Promise<void>>();
  const caught = new Map<number, NodeJS.Timeout | undefined>();
  const firstCaught = Promise.withResolvers<void>();
  const clientOf = (window: number) => window & ~x.display.resource_mask;

  const processOf = async (window: number): Promise<number | undefined> => {
    const mask = resources.ClientIdMask.LocalClientPID;
    const ids = await x.ask<{ value: number[] }[]>((answer) =>
      resources.QueryClientIds([{ client: window, mask }], answer),
    );
    return ids?.[0]?.value[0];
  };

  const onCreated = async (event: XEvent) => {
    if (event.overrideRedirect || event.x === HELPER_PLACE) return;
    const isFirst = browserClient === undefined;
    if (isFirst) {
      if ((event.width ?? 0) <= HELPER_SIZE) return;
      const pid = await processOf(event.wid);
      if (pid === undefined || pid !== browser.pid) return;
      browserClient ??= clientOf(event.wid);
    }
    if (clientOf(event.wid) !== browserClient) return;
    x.client.ReparentWindow(event.wid, limbo, 0, 0);
    firstCaught.resolve();
    const release = () => x.client.ReparentWindow(event.wid, x.root, 0, 0);
    // The window that the browser starts with waits for its page, however busy the machine is.
    caught.set(event.wid, isFirst ? undefined : setTimeout(release, DIALOG_AFTER_MS).unref());
  };

  const forget = (window: number) => {
    clearTimeout(caught.get(window));
    caught.delete(window);
  };

  const stopWatching = [
    x.watch(x.root, eventMask.SubstructureNotify, (event) => {
      if (event.name !== 'CreateNotify') return;
      catching.set(
        event.wid,
        onCreated(event).finally(() => catching.delete(event.wid)),
      );
    }),
    x.watch(limbo, eventMask.SubstructureNotify, (event) => {
      if (event.name === 'DestroyNotify') forget(event.wid);
    }),
  ];

  /**
   * The browser tells no X window of a page. So the page's window is moved, by the browser, to a place where no
   * other one stands, and the X window that arrives there is it.
   */
  let lastMark = 0;
  const windowOf = async (targetId: string): Promise<number> => {
    const { cdp } = browser;
    const { windowId } = await cdp.browser.send('Browser.getWindowForTarget', { targetId });
    lastMark = (lastMark + 1) % 100;
    const mark = { left: 100 + lastMark, top: 200 - lastMark };
    const [left, top] = [Math.round(mark.left * scaleFactor), Math.round(mark.top * scaleFactor)];
    const arrived = new Promise<number>((resolve) => {
      // A window that was created a moment ago may not be caught yet, and then moves on the screen itself.
      const stops = [limbo, x.root].map((parent) =>
        x.watch(parent, eventMask.SubstructureNotify, (event) => {
          if (event.name !== 'ConfigureNotify' || event.x !== left || event.y !== top) return;
          for (const stop of stops) stop();
          resolve(event.wid1 ?? event.wid);
        }),
      );
    });
    await cdp.browser.send('Browser.setWindowBounds', { windowId, bounds: mark });
    const window = await Promise.race([arrived, sleep(ARRIVAL_PATIENCE_MS, undefined, { ref: false })]);
    if (window === undefined) throw new Error('A window of the browser was not found on the display');
    await catching.get(window);
    forget(window);
    return window;
  };

  return {
    windowOf,
    firstIsCaught: firstCaught.promise,
    close: () => {
      for (const stop of stopWatching) stop();
      for (const timer of caught.values()) clearTimeout(timer);
    },
  };
}
