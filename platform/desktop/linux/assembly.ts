/*
 * Builds the one object through which callers reach the desktop, from an X connection and a
 * browser that the caller has already started. The cookie is sent first, then the displays are set
 * up, because the windows and the filming are given them; menus and file inputs in turn hang on
 * the windows. Tray, notifications and system share one set of buses, and closing takes the parts
 * down before the connections they were made on.
 */
import { existsSync } from 'node:fs';
import path from 'node:path';
import type { Desktop } from '../desktop.ts';
import type { DesktopOptions, RunningBrowser } from './adapter.ts';
import type { Browser } from './browser.ts';
import { createBuses } from './bus.ts';
import { createClipboard } from './clipboard.ts';
import { createDialogs } from './dialogs.ts';
import { createDisplays } from './displays.ts';
import { watchDownloads } from './downloads.ts';
import { answerFileInputs } from './file-inputs.ts';
import { createFilming } from './filming.ts';
import { readIcon } from './icon.ts';
import { createInput } from './input.ts';
import { createMenus } from './menus.ts';
import { createNotifications } from './notifications.ts';
import { createShortcuts } from './shortcuts.ts';
import { createSystem } from './system.ts';
import { createTrayHost } from './tray.ts';
import type { AppWindow } from './window.ts';
import { AppWindows } from './windows.ts';
import type { X11 } from './x11.ts';

interface DesktopParts {
  x: X11;
  running: RunningBrowser;
  startBrowser: () => Promise<RunningBrowser>;
  scaleFactor: number;
  resources: string;
  cookie: DesktopOptions['cookie'];
}

/** Puts the desktop together around the browser, which is already starting. */
export async function assembleDesktop(parts: DesktopParts): Promise<Desktop> {
  const { x, running, startBrowser, scaleFactor, resources, cookie } = parts;
  // With no expiry given this is a session cookie, so a browser that starts later has to be told
  // again.
  const setCookie = (browser: Browser) => {
    if (!cookie) return;
    const { origin: url, name, value } = cookie;
    browser.cdp.browser.tell('Storage.setCookies', {
      cookies: [{ url, name, value, httpOnly: true, sameSite: 'Strict' }],
    });
  };
  setCookie(running.browser);
  const displays = await createDisplays(x, scaleFactor);
  const windows = new AppWindows({
    x,
    running,
    displays,
    scaleFactor,
    icon: readOwnIcon(resources),
    // A further browser gets the same cookie and download watch as the first. `windows` can be
    // named inside its own initialiser because it is read only after the await, when the constant
    // is set.
    async startBrowser() {
      const next = await startBrowser();
      setCookie(next.browser);
      watchDownloads(next.browser, windows);
      return next;
    },
  });
  watchDownloads(running.browser, windows);

  const buses = createBuses();
  const dialogs = createDialogs({ x, idOf: (window) => (window as AppWindow).frameId });
  windows.onCreated((window) => answerFileInputs(window as AppWindow, dialogs));
  const shortcuts = createShortcuts(x);
  const clipboard = createClipboard(x);
  const input = createInput(x);
  const filming = createFilming(x, displays);
  return {
    windows,
    displays,
    filming,
    menus: createMenus(windows, input),
    dialogs,
    tray: createTrayHost(buses),
    notifications: createNotifications(buses),
    shortcuts,
    input,
    clipboard,
    system: createSystem(buses, resources),
    onScreenLost: (listener) => x.onLost(listener),
    async close() {
      dialogs.close();
      shortcuts.close();
      filming.close();
      // Both are waited for while the X connection is still open; it closes last, since clipboard,
      // displays and shortcuts were made on it.
      await Promise.all([clipboard.close(), windows.closeBrowser()]);
      displays.close();
      buses.close();
      x.close();
    },
  };
}

/** Once for all windows, and before the first: its page would have to wait meanwhile. */
function readOwnIcon(resources: string): number[] | undefined {
  // A missing picture gives undefined instead of an error, so it doesn't stop the start.
  const file = path.join(resources, 'icons/orvo.png');
  return existsSync(file) ? readIcon(file) : undefined;
}
