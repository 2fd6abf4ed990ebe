import type { EventName, EventPayload } from '#bridge/contract/contract.ts';
import type { Sender } from '#bridge/server/caller.ts';
import type { OpenPages } from '#bridge/server/events.ts';
import type { App, MainWindow } from '#main/foundation/app.ts';
import { isQuitting } from '#main/foundation/process/quitting.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { captureErrorOncePerWindow, recordStartupIncident } from '#main/telemetry/error-reports.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import type { Stop } from '#shared/emitter.ts';
import { FIRST_PAINT_TIMEOUT_MS, MAIN_WINDOW_MINIMUM_SIZE } from '../constants.ts';
import { askToQuit } from '../process/ask-to-quit.ts';
import { createFirstPaintGate, type FirstPaintGate } from './first-paint-gate.ts';
import { MainPage } from './main-page.ts';
import { flushRendererPendingSaves } from './pending-saves.ts';
import { WindowRescue } from './window-rescue.ts';
import { placeWindow, saveWindowState } from './window-state.ts';

interface Needs extends Pick<App, 'program' | 'desktop' | 'openWindow'> {
  readonly pages: Pick<OpenPages, 'main'>;
  /** Tells the user why no window comes. */
  readonly reportStartupFailure: () => Promise<void>;
}

/** Opens the main window, brings it back, and knows what becomes of it. */
export class MainWindowKeeper implements MainWindow {
  readonly #needs: Needs;
  readonly #page = new MainPage();
  readonly #createdListeners = new Set<() => void>();
  readonly #shown = Promise.withResolvers<void>();
  readonly #rescue: WindowRescue;
  #window: DesktopWindow | null = null;
  #opening: Promise<DesktopWindow> | null = null;
  #gate: FirstPaintGate | null = null;
  /** Since Orvo was started: a later window that fails before it draws is no failed start. */
  #hasDrawn = false;
  /** As the user wished last: the browser may end before the window has followed. */
  #isHidden = false;
  /** The next main window takes the place of a hidden one. */
  #staysHidden = false;
  #isTrayShown = () => false;

  constructor(needs: Needs) {
    this.#needs = needs;
    this.#rescue = new WindowRescue({ ...needs, notify: (text) => this.tell('app:notice', text) });
    needs.desktop.windows.onLost(() => this.#onBrowserLost());
  }

  get(): DesktopWindow | null {
    return this.#window?.isDestroyed() ? null : this.#window;
  }

  async showOrCreate(): Promise<DesktopWindow> {
    this.#staysHidden = false;
    this.#isHidden = false;
    const existing = this.get();
    if (!existing) return this.#open();
    await existing.show();
    await existing.focus();
    return existing;
  }

  async #open(): Promise<DesktopWindow> {
    // Two quick clicks in the tray must not open two windows.
    this.#opening ??= this.create().finally(() => {
      this.#opening = null;
    });
    const window = await this.#opening;
    if (this.#window !== window) {
      this.#window = window;
      for (const listener of this.#createdListeners) listener();
    }
    return window;
  }

  onCreated(listener: () => void): Stop {
    this.#createdListeners.add(listener);
    return () => this.#createdListeners.delete(listener);
  }

  tell<N extends EventName>(event: N, payload: EventPayload<N>): void {
    this.#page.tell(event, payload);
  }

  /** Whatever the user doesn't see yet waits for this, and leaves the start to the window. */
  whenShown(): Promise<void> {
    return this.#shown.promise;
  }

  /** The page of the main window has drawn; what other windows say about themselves doesn't count. */
  signalReady(sender: Sender): void {
    if (sender !== this.#needs.pages.main()) return;
    this.#hasDrawn = true;
    this.#gate?.signalReady();
    this.#page.listens();
  }

  /** Whoever keeps the tray tells here whether it is there. */
  setTrayState(isShown: () => boolean): void {
    this.#isTrayShown = isShown;
  }

  /** Opens a window that is shown once its page has drawn. */
  async create(): Promise<DesktopWindow> {
    const started = performance.now();
    const elapsed = () => Math.round(performance.now() - started);
    const { desktop, openWindow } = this.#needs;
    const state = settingsStorage.getAll('windowState');

    const created = Promise.withResolvers<DesktopWindow>();
    const firstPaint = createFirstPaintGate({
      timeoutMs: FIRST_PAINT_TIMEOUT_MS,
      onShow: async (reason) => {
        const window = await created.promise;
        if (window.isDestroyed()) return;
        if (this.#staysHidden) return;
        if (state.isMaximized) await window.maximise();
        await window.show();
        console.log(`[MainWindow] shown after ${elapsed()}ms (${reason})`);
        this.#shown.resolve();
      },
    });
    this.#gate = firstPaint;
    this.#page.begins();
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
    this.#watchPage(window, firstPaint);
    saveWindowState(window, desktop.displays, (stage, error) =>
      captureErrorOncePerWindow(`window-state-save:${stage}`, error),
    );
    // In this order: the policy may start to quit, which saves by itself.
    flushBeforeClose(window);
    this.attachCloseHandler(window);
    window.on('closed', () => {
      firstPaint.dispose();
      if (this.#window === window) this.#window = null;
    });
    return window;
  }

  /** A page that ends is loaded again; one that never drew ends the start. */
  #watchPage(window: DesktopWindow, firstPaint: FirstPaintGate): void {
    window.on('pageGone', async ({ reason }) => {
      if (reason === 'clean-exit') return;
      // A first window that has never drawn would come back as empty as it was.
      if (this.#hasDrawn) {
        console.error('[MainWindow] The page has ended:', reason);
        this.#page.begins();
        await this.#rescue.bringBack(() => window.reload());
        return;
      }
      firstPaint.dispose();
      await this.#endStart(reason);
    });
    window.on('shown', () => {
      this.#isHidden = false;
    });
    window.on('hidden', () => {
      this.#isHidden = true;
    });
    this.#rescue.watchForHanging(window);
  }

  async #endStart(reason: string): Promise<void> {
    recordStartupIncident('[Startup] Main renderer exited:', reason);
    await this.#needs.reportStartupFailure();
    this.#needs.program.exit(1);
  }

  async #onBrowserLost(): Promise<void> {
    if (isQuitting()) return;
    console.error('[MainWindow] The browser has ended');
    if (!this.#hasDrawn) await this.#endStart('the browser has ended');
    else {
      this.#staysHidden = this.#isHidden;
      await this.#rescue.bringBack(() => this.#open());
    }
  }

  /** Closing hides the window where something is left to bring it back with, and else ends Orvo. */
  attachCloseHandler(window: DesktopWindow): void {
    window.on('closeRequested', (request) => {
      if (isQuitting()) return;
      request.refuse();
      const { program, desktop } = this.#needs;
      if (getMainWindowCloseAction(program.platform, this.#isTrayShown()) === 'hide') {
        this.#isHidden = true;
        void window.hide();
        void flushRendererPendingSaves([window]);
        return;
      }
      void askToQuit(program, desktop, window);
    });
  }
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

let keeper: MainWindowKeeper | null = null;

/** For those who call the functions below: `createShell` tells once whose window it is. */
export function bindMainWindow(bound: MainWindowKeeper): void {
  keeper = bound;
}

function bound(): MainWindowKeeper {
  if (!keeper) throw new Error('Orvo has not started its windows yet');
  return keeper;
}

export const createMainWindow = (): Promise<DesktopWindow> => bound().create();

/** Brings the main window to the front, or opens it. */
export const showOrCreateMainWindow = (): Promise<DesktopWindow> => bound().showOrCreate();

export const attachMainWindowCloseHandler = (window: DesktopWindow): void =>
  bound().attachCloseHandler(window);
