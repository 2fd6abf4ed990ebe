/*
 * Joins the two halves of an application window: its page in the browser and its frame on the X
 * server. The constructor returns at once and looks for the frame in the background. Methods that
 * change the frame wait for it in `#withFrame`, while the getters read `#knownFrame` and give
 * plain defaults until it is there. The frame's changes go out through the same emitter that the
 * page is given. Closing takes two steps: `destroy` asks the page to close, and `markDestroyed`
 * later records that it went and emits `closed`.
 */
import type { Stop } from '#shared/emitter.ts';
import { Emitter } from '#shared/emitter.ts';
import type { DesktopWindow, Rectangle, WindowEvents, WindowOptions } from '../desktop.ts';
import type { CdpSession } from './cdp.ts';
import { Page } from './page.ts';
import { createSeeThroughWindow, type SeeThroughWindow } from './see-through.ts';
import type { WindowCatcher } from './window-catcher.ts';
import { XWindow } from './x-window.ts';
import type { X11 } from './x11.ts';

export type DownloadDecision = (download: { url: string; suggestedName: string }) => Promise<string | null>;

export interface WindowParts {
  id: number;
  session: CdpSession;
  targetId: string;
  catcher: WindowCatcher;
  x: X11;
  scaleFactor: number;
  icon: number[] | undefined;
  options: WindowOptions;
}

/** One window: its page and its place on the desktop. */
export class AppWindow implements DesktopWindow {
  readonly id: number;
  readonly isIsolated: boolean;
  readonly isFocusable: boolean;
  readonly page: Page;
  readonly events = new Emitter<WindowEvents>();
  /** Settled once the window is known to the X server and dressed; null when it went before that. */
  readonly #frame: Promise<XWindow | null>;
  /**
   * What `#frame` settles to, for getters that can't wait. It stays after the window is gone, so
   * the state getters check `#destroyed` as well.
   */
  #knownFrame: XWindow | null = null;
  /**
   * Kept here rather than rejecting `#frame`: calls through `#withFrame` then do nothing, and
   * `isSetUp` alone throws.
   */
  #failure: unknown;
  #seeThrough: SeeThroughWindow | undefined;
  /** Counts the calls to show and to hide: the last one holds. */
  #lastWish = 0;
  /** The window came back without the keyboard; its page must hear when it gets it. */
  #awaitsFocus = false;
  #destroyed = false;
  #downloadDecision: DownloadDecision | undefined;

  constructor(parts: WindowParts) {
    const { options } = parts;
    this.id = parts.id;
    this.isIsolated = options.isolation !== undefined;
    this.isFocusable = options.focusable ?? true;
    const background = options.transparent ? '#00000000' : options.backgroundColor;
    const pageOptions = { ...options, backgroundColor: background, userAgent: options.isolation?.userAgent };
    this.page = new Page(parts.session, parts.targetId, pageOptions, this.events);
    this.page.isSeen = () => this.isVisible();
    this.#frame = this.#findFrame(parts).catch((error: unknown) => {
      if (!this.#destroyed) this.#failure = error;
      return null;
    });
  }

  async #findFrame({ targetId, catcher, x, icon, options, scaleFactor }: WindowParts): Promise<XWindow> {
    // Read before the first wait, so a parent whose own frame isn't known at this moment counts as
    // none.
    const parent = (options.parent as AppWindow | undefined)?.frameId;
    const pageWindow = await catcher.windowOf(targetId);
    if (options.transparent) this.#seeThrough = createSeeThroughWindow(x, this.page.session, scaleFactor);
    const frame = new XWindow(
      x,
      this.#seeThrough?.id ?? pageWindow,
      {
        bounds: options.bounds,
        minimumSize: options.minimumSize,
        resizable: options.resizable ?? true,
        frameless: options.frameless ?? false,
        focusable: this.isFocusable,
        level: options.alwaysOnTop ?? 'normal',
        skipTaskbar: options.skipTaskbar ?? false,
        allWorkspaces: options.allWorkspaces ?? false,
        parent,
        scaleFactor,
        pageWindow: this.#seeThrough && pageWindow,
        // Runs only for a window that is still held at its first showing. With a `pageWindow` the
        // frame starts as withdrawn, so the catcher isn't told to let go.
        beforeFirstShow: () => catcher.setFree(pageWindow),
      },
      {
        // One change can emit both events, each with the whole new rectangle: from 10, 10, 800 x
        // 600 to 0, 0, 1920 x 1080 gives `moved`, then `resized`.
        boundsChanged: (bounds, before) => {
          if (bounds.x !== before.x || bounds.y !== before.y) this.events.emit('moved', bounds);
          if (bounds.width !== before.width || bounds.height !== before.height)
            this.events.emit('resized', bounds);
        },
        focusChanged: (focused) => {
          if (focused && this.#awaitsFocus) this.#bringPageToFront();
          this.events.emit(focused ? 'focused' : 'blurred', undefined);
        },
        minimisedChanged: (minimised) => this.events.emit(minimised ? 'minimised' : 'restored', undefined),
        maximisedChanged: (maximised) => this.events.emit(maximised ? 'maximised' : 'unmaximised', undefined),
      },
    );
    await frame.dress();
    if (options.title !== undefined) await frame.setTitle(options.title);
    if (icon) await frame.setIcon(icon);
    if (options.clickThrough) await frame.letClicksThrough();
    // Set after the last step of dressing, so that no getter reports on a half-prepared frame.
    this.#knownFrame = frame;
    this.page.onDrag = (from) => void frame.followPointer(from);
    return frame;
  }

  get frameId(): number | undefined {
    return this.#knownFrame?.id;
  }

  /** Settled when the window can be shown at once; rejects when it never will. */
  async isSetUp(): Promise<void> {
    await this.#frame;
    if (this.#failure) throw new Error('A window could not be set up', { cause: this.#failure });
  }

  bounds(): Rectangle {
    // A copy, so that callers can't change the frame's own rectangle or the shared `nowhere`.
    return { ...(this.#knownFrame?.bounds ?? nowhere) };
  }

  normalBounds(): Rectangle {
    return { ...(this.#knownFrame?.normalBounds ?? nowhere) };
  }

  setBounds(bounds: Partial<Rectangle>): Promise<void> {
    return this.#withFrame((frame) => frame.setBounds(bounds));
  }

  isDestroyed(): boolean {
    return this.#destroyed;
  }

  isPageAlive(): boolean {
    return !this.#destroyed && this.page.isAlive;
  }

  isVisible(): boolean {
    // A minimised window still counts as visible, since minimising leaves `isShown` as it is.
    return !this.#destroyed && (this.#knownFrame?.isShown ?? false);
  }

  isFocused(): boolean {
    return !this.#destroyed && (this.#knownFrame?.isFocused ?? false);
  }

  isMinimised(): boolean {
    return !this.#destroyed && (this.#knownFrame?.isMinimised ?? false);
  }

  isMaximised(): boolean {
    return !this.#destroyed && (this.#knownFrame?.isMaximised ?? false);
  }

  show(): Promise<void> {
    return this.#show(true);
  }

  showWithoutFocus(): Promise<void> {
    return this.#show(false);
  }

  #show(takeFocus: boolean): Promise<void> {
    return this.#withFrame(async (frame) => {
      const wasShown = frame.isShown;
      // If `hide` comes while wish 1 is waiting below, it makes the count 2, and this call ends
      // without showing anything. Of two overlapping calls to show, the later one likewise does
      // the work.
      const wish = ++this.#lastWish;
      await frame.wakePage();
      await this.#seeThrough?.start();
      // Hidden again while its first picture was awaited.
      if (wish !== this.#lastWish) return;
      // Before the window manager has placed the window it may have the keyboard, and the user may type.
      if (!wasShown) this.#awaitsFocus = true;
      // Needed for a shown window too: it brings back a minimised one and may take the focus, but
      // `shown` isn't emitted again.
      await frame.show(takeFocus);
      if (wasShown) return;
      // Focus that came during the showing has already told the page through `focusChanged`; it is
      // told again now that the window is up. Focus that comes later still finds `#awaitsFocus`
      // set.
      if (frame.isFocused) this.#bringPageToFront();
      this.events.emit('shown', undefined);
    });
  }

  /** The browser may hear of the focus while it still takes its window for hidden; no key would reach the page. */
  #bringPageToFront(): void {
    this.#awaitsFocus = false;
    this.page.session.tell('Page.bringToFront');
  }

  hide(): Promise<void> {
    return this.#withFrame(async (frame) => {
      const wasShown = frame.isShown;
      // Counted even when the window is already hidden, to call off a show that is still waiting.
      this.#lastWish++;
      this.#seeThrough?.stop();
      await frame.hide();
      if (wasShown) this.events.emit('hidden', undefined);
    });
  }

  focus(): Promise<void> {
    return this.#withFrame((frame) => frame.focus());
  }

  minimise(): Promise<void> {
    return this.#withFrame((frame) => frame.minimise());
  }

  restore(): Promise<void> {
    return this.#withFrame((frame) => frame.restore());
  }

  maximise(): Promise<void> {
    // On a hidden window this only notes the wish for the next showing, and no event follows.
    return this.#withFrame((frame) => frame.setMaximised(true));
  }

  unmaximise(): Promise<void> {
    return this.#withFrame((frame) => frame.setMaximised(false));
  }

  async close(): Promise<void> {
    if (this.#destroyed) return;
    let refused = false;
    const refuse = () => {
      refused = true;
    };
    // Listeners must refuse before `emit` returns; a later refusal changes nothing.
    this.events.emit('closeRequested', { refuse });
    if (!refused) await this.destroy();
  }

  async destroy(): Promise<void> {
    if (!this.#destroyed) await this.page.close();
  }

  /** The browser says that the page and its window are gone. */
  markDestroyed(): void {
    if (this.#destroyed) return;
    // Set before the event goes out, so that listeners of `closed` already see the window as
    // destroyed.
    this.#destroyed = true;
    this.#knownFrame?.forget();
    this.#seeThrough?.close();
    this.events.emit('closed', undefined);
  }

  url(): string {
    return this.#destroyed ? '' : this.page.url;
  }

  async load(url: string): Promise<void> {
    await this.#whileThere(() => this.page.load(url));
  }

  async reload(): Promise<void> {
    await this.#whileThere(() => this.page.reload());
  }

  async run<T>(expression: string, options?: { userGesture?: boolean; timeoutMs?: number }): Promise<T> {
    // Unlike `load` and `reload`, this passes on a failure even when the window went meanwhile.
    return this.page.run<T>(expression, options);
  }

  async interrupt(): Promise<void> {
    this.page.session.tell('Runtime.terminateExecution');
  }

  async filePath(expression: string): Promise<string | null> {
    return this.#destroyed ? null : this.page.filePath(expression);
  }

  onDownload(decide: DownloadDecision): Stop {
    this.#downloadDecision = decide;
    return () => {
      // There is one decision at a time and a new one replaces it. The stop function of a replaced
      // one must not remove its successor.
      if (this.#downloadDecision === decide) this.#downloadDecision = undefined;
    };
  }

  /** Where a download goes; null when nobody wants it. */
  async downloadPath(download: { url: string; suggestedName: string }): Promise<string | null> {
    return (await this.#downloadDecision?.(download)) ?? null;
  }

  on<E extends keyof WindowEvents>(event: E, listener: (payload: WindowEvents[E]) => void): Stop {
    return this.events.on(event, listener);
  }

  /** What fails because the window went meanwhile, has no longer failed. */
  async #whileThere(step: () => Promise<void>): Promise<void> {
    if (this.#destroyed) return;
    await step().catch((error: unknown) => {
      if (!this.#destroyed) throw error;
    });
  }

  /**
   * Steps start in the order of their calls but don't wait for each other, which is why `#show`
   * has to count wishes. For a window that failed or went, the step is skipped without an error.
   */
  async #withFrame(step: (frame: XWindow) => Promise<void>): Promise<void> {
    const frame = await this.#frame;
    if (frame && !this.#destroyed) await step(frame);
  }
}

const nowhere: Rectangle = { x: 0, y: 0, width: 0, height: 0 };
