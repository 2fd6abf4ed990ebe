import type { Desktop } from '../desktop.ts';
import { Browser } from './browser.ts';
import { createDisplays } from './displays.ts';
import { watchDownloads } from './downloads.ts';
import { createMenus } from './menus.ts';
import { createWindowCatcher } from './window-catcher.ts';
import { AppWindows } from './windows.ts';
import { connectX11, type X11 } from './x11.ts';

export interface DesktopOptions {
  /** Where the browser keeps what pages store; no other program may use it. */
  browserData: string;
  /** The port of the loopback server that every `http://NAME.localhost` leads to. */
  loopbackPort: number;
  /** The languages that pages see, best first. */
  languages: string[];
  /** For tests: lets a tool such as Playwright connect to the windows. */
  debuggingPort?: boolean;
}

/**
 * Starts the browser first and everything else beside it; its first window is there before anybody asks for one.
 * Rejects where no X server runs: on Wayland Orvo needs XWayland, which all large desktops bring.
 */
export async function startDesktop(options: DesktopOptions): Promise<Desktop> {
  const x = await connectX11();
  const scaleFactor = await readScaleFactor(x);
  const browser = new Browser({ ...options, dataFolder: options.browserData, scaleFactor });
  const [catcher, displays] = await Promise.all([
    createWindowCatcher(x, browser),
    createDisplays(x, scaleFactor),
  ]);
  const windows = new AppWindows(x, browser, catcher, displays, scaleFactor);

  watchDownloads(browser.cdp.browser, windows, options.browserData);
  void browser.ended.then(() => windows.markAllDestroyed());

  return {
    windows,
    displays,
    menus: createMenus(windows),
    async close() {
      await browser.close();
      displays.close();
      catcher.close();
      x.close();
    },
  } as unknown as Desktop;
}

/** Desktops tell their scale as the resolution of texts, of which 96 is the plain one. */
async function readScaleFactor(x: X11): Promise<number> {
  const resources = (await x.property(x.root, 'RESOURCE_MANAGER'))?.data.toString('latin1') ?? '';
  const resolution = Number(/^Xft\.dpi:\s*([\d.]+)/m.exec(resources)?.[1] ?? 96);
  return resolution > 0 ? Math.round((resolution / 96) * 4) / 4 : 1;
}
