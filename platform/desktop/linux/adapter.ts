/**
 * The desktop on Linux. Where to look:
 * - the browser and what it shows: browser, cdp (its language), page, isolation, downloads, menus;
 * - its windows on the X server: window-catcher (finds them), x-window (moves and dresses them), see-through
 *   (transparent ones), windows and window (what callers get);
 * - the rest of the X server: displays, scale-factor, shortcuts, modifier-taps, input, clipboard and its two selection files;
 * - over the message bus: tray, notifications, and parts of system;
 * - programs and files: dialogs, trash, url-schemes, process, instance-lock.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { Desktop } from '../desktop.ts';
import { Browser } from './browser.ts';
import { writableBrowserFolder } from './browser-program.ts';
import { forsakenBrowserEnds } from './forsaken-browser.ts';
import { readScaleFactor } from './scale-factor.ts';
import { createWindowCatcher, type WindowCatcher } from './window-catcher.ts';
import { connectX11, type X11 } from './x11.ts';

/** The X server, and how large things are on its displays. */
export interface Screen {
  x: X11;
  scaleFactor: number;
}

/** The browser, and what finds its windows on the X server. */
export interface RunningBrowser {
  readonly browser: Browser;
  readonly catcher: WindowCatcher;
}

export interface DesktopOptions {
  /** For a caller that had time to connect before. */
  screen?: Promise<Screen>;

  /** Where the browser keeps what pages store; no other program may use it. */
  browserData: string;
  /** The port of the loopback server that every `http://NAME.localhost` leads to. */
  loopbackPort: number;
  /** The languages that pages see, best first. */
  languages: string[];
  /** The folder of Orvo's own files (`DesktopProcess.paths.resources`). */
  resources: string;
  /** The address of the window that is opened first: the browser starts with it, and loads it once it is asked for. */
  firstPage?: string;
  /** What pages of an origin show its server from their first request on. */
  cookie?: { origin: string; name: string; value: string };
  /** For tests: lets a tool such as Playwright connect to the windows. */
  debuggingPort?: boolean;
  /** For tests: the file in which the browser writes down whom it looks for and asks. */
  networkLog?: string;
}

/**
 * Starts the browser before everything else; its first window is there by the time somebody asks for one.
 *
 * Rejects where no X server runs. On Wayland that is XWayland, which all large desktops bring; there, the keyboard and
 * the pointer outside of Orvo's windows are out of reach: global shortcuts, pasting into other programs and the
 * pointer's place work only while a program of the X server has the focus.
 */
export async function startDesktop(wanted: DesktopOptions): Promise<Desktop> {
  const options = { ...wanted, browserData: writableBrowserFolder(wanted.browserData) };
  const { x, scaleFactor, first } = await startFirstBrowser(options);
  const startBrowser = async (browser?: Browser) => {
    // One that was killed while it was asked for a window may have left another behind, which would take the next start's place.
    if (!browser) await forsakenBrowserEnds(options.browserData);
    return catchWindowsOf(browser ?? newBrowser(options, scaleFactor), x, scaleFactor);
  };
  let running: RunningBrowser | undefined;
  try {
    running = await startBrowser(first);
    // Loaded only now: the browser takes its time to start, and this fits into it.
    const { assembleDesktop } = await import('./assembly.ts');
    const { resources, cookie } = options;
    return await assembleDesktop({ x, running, startBrowser, scaleFactor, resources, cookie });
  } catch (error) {
    await running?.browser.close();
    x.close();
    throw error;
  }
}

const newBrowser = (options: DesktopOptions, scaleFactor: number) =>
  new Browser({ ...options, dataFolder: options.browserData, scaleFactor });

/**
 * The browser has to be told how large things are, which the X server knows. Mostly it is as it was last time: then the
 * browser starts without waiting for that answer.
 */
async function startFirstBrowser(options: DesktopOptions): Promise<Screen & { first: Browser }> {
  await forsakenBrowserEnds(options.browserData);
  const memory = path.join(options.browserData, 'scale-factor');
  const expected = readNumber(memory);
  const early = expected === undefined ? undefined : newBrowser(options, expected);
  try {
    const screen = await (options.screen ?? connectToScreen());
    if (early && screen.scaleFactor === expected) return { ...screen, first: early };
    await early?.close();
    const first = newBrowser(options, screen.scaleFactor);
    writeFileSync(memory, String(screen.scaleFactor));
    return { ...screen, first };
  } catch (error) {
    await early?.close();
    throw error;
  }
}

function readNumber(file: string): number | undefined {
  try {
    return Number(readFileSync(file, 'utf8')) || undefined;
  } catch {
    return undefined;
  }
}

async function catchWindowsOf(browser: Browser, x: X11, scaleFactor: number): Promise<RunningBrowser> {
  try {
    // Before anything takes long: a window that comes unwatched would show, and never be found again.
    return { browser, catcher: await createWindowCatcher(x, browser, scaleFactor) };
  } catch (error) {
    await browser.close();
    throw error;
  }
}

/** Takes several questions and answers, each of them a wait on a busy machine: best begun before anything else. */
export async function connectToScreen(): Promise<Screen> {
  const x = await connectX11();
  return { x, scaleFactor: await readScaleFactor(x) };
}
