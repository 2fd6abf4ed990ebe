import type { Sender } from '#bridge/server/caller.ts';
import { getBridgeServer, getDesktop, getDesktopProcess } from '#main/foundation/process/running.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { captureErrorOncePerWindow, recordStartupIncident } from '#main/telemetry/error-reports.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import { FIRST_PAINT_TIMEOUT_MS, MAIN_WINDOW_MINIMUM_SIZE, PAGE_RELOAD_PAUSE_MS } from '../constants.ts';
import { isQuitting, setQuitting } from '../process/quitting.ts';
import { reportSupportStartupFailure } from '../process/startup-failure.ts';
import { createFirstPaintGate, type FirstPaintGate } from './first-paint-gate.ts';
import { mainPageBegins, mainPageListens } from './main-page.ts';
import { flushRendererPendingSaves } from './pending-saves.ts';
import { placeWindow, saveWindowState, type WindowState } from './window-state.ts';
import { openWindow } from './windows.ts';

let mainWindow: DesktopWindow | null = null;
let opening: Promise<DesktopWindow> | null = null;
let gate: FirstPaintGate | null = null;
let hasDrawn = false;
let opensInBackground = false;
let isTrayShown = () => false;
const shown = Promise.withResolvers<void>();
const createdListeners = new Set<() => void>();

/** Whatever the user doesn't see yet waits for this, and leaves the start to the window. */
export function whenMainWindowIsShown(): Promise<void> {
  return shown.promise;
}

export function getMainWindow(): DesktopWindow | null {
  return mainWindow?.isDestroyed() ? null : mainWindow;
}

export function onMainWindowCreated(listener: () => void): () => void {
  createdListeners.add(listener);
  return () => createdListeners.delete(listener);
}

/** The next main window appears without taking the focus. */
export function openNextMainWindowInBackground(): void {
  opensInBackground = true;
}

/** The page of the main window has drawn; what other windows say about themselves doesn't count. */
export function signalMainWindowReady(sender: Sender): void {
  if (sender !== getBridgeServer().pages.main()) return;
  hasDrawn = true;
  gate?.signalReady();
  mainPageListens();
}

/** Closing the window hides it only where something is left to bring it back with. */
export function getMainWindowCloseAction(platform: NodeJS.Platform, trayShown: boolean): 'hide' | 'quit' {
  return platform === 'darwin' || trayShown ? 'hide' : 'quit';
}

export function shouldQuitWhenAllWindowsClosed(
  platform: NodeJS.Platform,
  hasCreatedMainWindow: boolean,
): boolean {
  return platform !== 'darwin' && hasCreatedMainWindow;
}

/** Whoever keeps the tray tells here whether it is there. */
export function setTrayState(isShown: () => boolean): void {
  isTrayShown = isShown;
}

export async function createMainWindow(): Promise<DesktopWindow> {
  const started = performance.now();
  const elapsed = () => Math.round(performance.now() - started);
  const desktop = getDesktop();
  const state = settingsStorage.getAll<WindowState & Record<string, unknown>>('windowState');

  const created = Promise.withResolvers<DesktopWindow>();
  const firstPaint = createFirstPaintGate({
    timeoutMs: FIRST_PAINT_TIMEOUT_MS,
    async onShow(reason) {
      const window = await created.promise;
      if (window.isDestroyed()) return;
      if (state.isMaximized) await window.maximise();
      if (opensInBackground) await window.showWithoutFocus();
      else await window.show();
      opensInBackground = false;
      console.log(`[MainWindow] shown after ${elapsed()}ms (${reason})`);
      shown.resolve();
    },
  });
  gate = firstPaint;
  hasDrawn = false;
  mainPageBegins();
  console.log('[MainWindow] Loading renderer file');

  const { window } = await openWindow({
    page: '/',
    isMain: true,
    title: 'Orvo',
    bounds: placeWindow(state, desktop.displays),
    minimumSize: MAIN_WINDOW_MINIMUM_SIZE,
    hidden: true,
    backgroundColor: '#00000000',
  }).catch((error) => {
    firstPaint.dispose();
    throw error;
  });
  created.resolve(window);

  window.on('readyToShow', () => console.log(`[MainWindow] ready-to-show after ${elapsed()}ms`));
  window.on('loaded', () => {
    console.log(`[MainWindow] did-finish-load after ${elapsed()}ms`);
    firstPaint.restartTimeout();
  });
  let lastReload = Number.NEGATIVE_INFINITY;
  window.on('pageGone', async ({ reason }) => {
    if (reason === 'clean-exit') return;
    // A window that is shown but has never drawn would come back as empty as it was.
    if (hasDrawn) {
      console.error('[MainWindow] The page has ended:', reason);
      // Once is an accident; a page that ends again right away would only do so for ever.
      if (performance.now() - lastReload < PAGE_RELOAD_PAUSE_MS) return;
      lastReload = performance.now();
      await window.reload();
      return;
    }
    firstPaint.dispose();
    recordStartupIncident('[Startup] Main renderer exited:', reason);
    await reportSupportStartupFailure();
    getDesktopProcess().exit(1);
  });
  saveWindowState(window, desktop.displays, (stage, error) =>
    captureErrorOncePerWindow(`window-state-save:${stage}`, error),
  );
  // In this order: the policy may start to quit, which saves by itself.
  flushBeforeClose(window);
  attachMainWindowCloseHandler(window);
  window.on('closed', () => {
    firstPaint.dispose();
    if (mainWindow === window) mainWindow = null;
  });
  return window;
}

export function attachMainWindowCloseHandler(window: DesktopWindow): void {
  window.on('closeRequested', (request) => {
    if (isQuitting()) return;
    request.refuse();
    const program = getDesktopProcess();
    if (getMainWindowCloseAction(program.platform, isTrayShown()) === 'hide') {
      void window.hide();
      void flushRendererPendingSaves([window]);
      return;
    }
    setQuitting();
    program.quit();
  });
}

/** The window that really closes first writes what the user typed last. */
function flushBeforeClose(window: DesktopWindow): void {
  let isFlushed = false;
  window.on('closeRequested', async (request) => {
    if (isFlushed || !isQuitting() || !window.isPageAlive()) return;
    isFlushed = true;
    request.refuse();
    await flushRendererPendingSaves([window]);
    await window.close();
  });
}

/** Brings the main window to the front, or opens it. */
export async function showOrCreateMainWindow(): Promise<DesktopWindow> {
  const existing = getMainWindow();
  if (existing) {
    await existing.show();
    await existing.focus();
    return existing;
  }
  // Two quick clicks in the tray must not open two windows.
  opening ??= createMainWindow().finally(() => {
    opening = null;
  });
  const window = await opening;
  if (mainWindow !== window) {
    mainWindow = window;
    for (const listener of createdListeners) listener();
  }
  return window;
}
