import type { Protocol } from 'devtools-protocol';
import type { Stop } from '#shared/emitter.ts';
import { Emitter } from '#shared/emitter.ts';
import type { DesktopWindow, Displays, Isolation, WindowOptions, Windows } from '../desktop.ts';
import type { RunningBrowser } from './adapter.ts';
import { BLANK_PAGE, type Browser, MAIN_PROFILE } from './browser.ts';
import type { CdpSession } from './cdp.ts';
import { createPartitions, keepFromThisMachine, type Partitions } from './isolation.ts';
import { AppWindow } from './window.ts';
import type { WindowCatcher } from './window-catcher.ts';
import type { X11 } from './x11.ts';

interface WindowsParts {
  x: X11;
  running: RunningBrowser;
  /** Called when a window is wanted after the browser has ended. */
  startBrowser: () => Promise<RunningBrowser>;
  displays: Displays;
  scaleFactor: number;
  /** As `readIcon` answers it. */
  icon: number[] | undefined;
}

interface OpenedPage {
  session: CdpSession;
  /** Where the page goes by itself once it may. */
  url: string;
  targetId: string;
  /** The browser's id of the profile that is open in it. */
  context: string | undefined;
}

type Attached = Protocol.Target.AttachedToTargetEvent;

/** A second start of the browser hands over its request within half a second; a busy machine needs longer. */
const OPEN_TIMEOUT_MS = 20_000;
const MOST_ATTEMPTS = 3;
/** On a busy machine, with a large profile, on a slow disk: the browser's own start takes this long at most. */
const START_TIMEOUT_MS = 120_000;

/** All windows of Orvo, by which way ever their pages came to be. */
export class AppWindows implements Windows {
  readonly #x: X11;
  readonly #startBrowser: WindowsParts['startBrowser'];
  #browser!: Browser;
  #catcher!: WindowCatcher;
  #partitions!: Partitions;
  #hasEnded = false;
  /** Nobody shall have a window any more. */
  #isClosing = false;
  readonly displays: Displays;
  readonly #scaleFactor: number;
  readonly #icon: number[] | undefined;
  readonly #events = new Emitter<{ created: DesktopWindow; allClosed: undefined; lost: undefined }>();
  readonly #windows = new Map<string, AppWindow>();
  /** One page is opened at a time, so that the next fitting one that turns up is it. */
  #opening: Promise<unknown> = Promise.resolve();
  #expected:
    | { isIt(page: Attached): boolean; resolve(page: OpenedPage): void; reject(reason: Error): void }
    | undefined;
  /** A window that nobody has seen yet, for the next who needs one: at first the one that the browser started with. */
  #spare: Promise<OpenedPage> | undefined;
  /** Of the profiles that are open. */
  readonly #contexts = new Map<string, string | undefined>();
  readonly #closing = new Set<AppWindow>();
  #theme: 'light' | 'dark' | 'system' = 'system';
  #lastId = 0;

  constructor({ x, running, startBrowser, displays, scaleFactor, icon }: WindowsParts) {
    this.displays = displays;
    this.#x = x;
    this.#startBrowser = startBrowser;
    this.#scaleFactor = scaleFactor;
    this.#icon = icon;
    this.#use(running);
  }

  #use({ browser, catcher }: RunningBrowser): void {
    this.#browser = browser;
    this.#catcher = catcher;
    this.#partitions = createPartitions(browser);
    void browser.ended.then(() => this.#markAllDestroyed());
    const { browser: session } = browser.cdp;
    session.on('Target.attachedToTarget', (page) => this.#onAttached(page));
    session.on('Target.targetCrashed', ({ targetId, status }) =>
      this.#windows.get(targetId)?.page.markGone(status),
    );
    session.on('Target.detachedFromTarget', ({ sessionId }) => this.#onDetached(sessionId));
    this.#spare = this.#expect(
      (page) => !page.targetInfo.openerId,
      () => {},
      START_TIMEOUT_MS,
    );
    this.#contexts.clear();
    this.#spare.then(
      ({ context }) => this.#contexts.set(MAIN_PROFILE, context),
      () => {},
    );
    session.tell('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] });
    session.tell('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    });
  }

  async create(options: WindowOptions): Promise<DesktopWindow> {
    const { isolation } = options;
    const turn = this.#opening.then(async () => {
      await this.#browserRuns();
      return isolation ? this.#openIsolatedPage(isolation) : this.#openPage(options.url);
    });
    this.#opening = turn.catch(() => {});
    const { session, targetId, url: ownUrl } = await turn;
    const window = new AppWindow({
      id: ++this.#lastId,
      session,
      targetId,
      catcher: this.#catcher,
      x: this.#x,
      scaleFactor: this.#scaleFactor,
      icon: this.#icon,
      options,
    });
    this.#windows.set(targetId, window);
    window.page.beforeClose = () => this.#keepBrowser(window);
    // The page loads at once, while the caller can only listen once it has the window.
    window.events.hold();
    if (this.#theme !== 'system') window.page.setTheme(this.#theme);
    if (isolation?.allowedOrigins.includes('*')) keepFromThisMachine(this.#browser.cdp, session);
    const url = options.url ?? 'about:blank';
    const loading = Promise.all([window.page.prepare(url), ownUrl === url ? undefined : window.load(url)]);
    this.#events.emit('created', window);
    // A failed load has its event; the window stands all the same.
    loading.catch((error: Error) => console.warn('[Desktop]', error.message));
    try {
      await window.isSetUp();
      if (!options.hidden) await window.show();
      return window;
    } catch (error) {
      // A page that nobody can ever see would go on by itself.
      void window.destroy();
      throw error;
    } finally {
      setImmediate(() => window.events.release());
    }
  }

  get mayBeBusy(): Promise<void> {
    return this.#catcher.firstIsCaught;
  }

  setTheme(theme: 'light' | 'dark' | 'system'): void {
    this.#theme = theme;
    for (const window of this.#windows.values()) window.page.setTheme(theme);
  }

  removePartition(partition: string): Promise<void> {
    return this.#partitions.remove(partition);
  }

  all(): DesktopWindow[] {
    return [...this.#windows.values()];
  }

  withFrame(frameId: string): AppWindow | undefined {
    return [...this.#windows.values()].find((window) => window.page.hasFrame(frameId));
  }

  onCreated(listener: (window: DesktopWindow) => void): Stop {
    return this.#events.on('created', listener);
  }

  onAllClosed(listener: () => void): Stop {
    return this.#events.on('allClosed', listener);
  }

  onLost(listener: () => void): Stop {
    return this.#events.on('lost', listener);
  }

  async closeBrowser(): Promise<void> {
    this.#isClosing = true;
    await this.#browser.close();
    this.#catcher.close();
  }

  async #browserRuns(): Promise<void> {
    if (this.#isClosing || !this.#hasEnded) return;
    this.#catcher.close();
    this.#use(await this.#startBrowser());
    this.#hasEnded = false;
  }

  #markAllDestroyed(): void {
    this.#hasEnded = true;
    this.#spare = undefined;
    this.#expected?.reject(new Error('The browser has ended'));
    for (const targetId of [...this.#windows.keys()]) this.#forget(targetId);
    void this.#tellLoss();
  }

  /** A browser that went with the screen isn't lost: nobody could bring it back. */
  async #tellLoss(): Promise<void> {
    const { client } = this.#x;
    const hasScreen = (await this.#x.ask((answer) => client.GetInputFocus(answer))) !== null;
    if (hasScreen && !this.#isClosing) this.#events.emit('lost', undefined);
  }

  /**
   * The browser ends with its last window, while Orvo goes on in the tray. (It could stay by itself, but then it puts
   * an icon of its own there.)
   */
  async #keepBrowser(last: AppWindow): Promise<void> {
    this.#closing.add(last);
    const isNeeded = () => !this.#spare && [...this.#windows.values()].every((one) => this.#closing.has(one));
    const turn = this.#opening.then(async () => {
      if (!isNeeded()) return;
      const spare = await this.#startPage(MAIN_PROFILE);
      // Whoever is looked for stays hidden.
      await this.#catcher.windowOf(spare.targetId);
      this.#spare = Promise.resolve(spare);
    });
    this.#opening = turn.catch((error) => console.warn('[Desktop] The browser may end:', error));
    await this.#opening;
  }

  async #openPage(url?: string): Promise<OpenedPage> {
    const spare = this.#spare;
    if (spare && (await suits(spare, url))) {
      if (this.#spare === spare) this.#spare = undefined;
      return spare;
    }
    // A page opens a window in 50 ms, a new start of the browser in 500.
    for (const window of this.#windows.values()) {
      if (!window.isPageAlive() || window.isIsolated) continue;
      const { targetId } = window.page;
      try {
        return await this.#expect(
          (page) => page.targetInfo.openerId === targetId,
          () => window.page.openBlankWindow(),
        );
      } catch (error) {
        console.warn('[Desktop] A page could not open a further window:', error);
      }
    }
    return this.#startPage(MAIN_PROFILE);
  }

  /** Untrusted pages open nothing for others. */
  #openIsolatedPage(isolation: Isolation): Promise<OpenedPage> {
    return this.#startPage(this.#partitions.profileOf(isolation));
  }

  async #startPage(profile: string): Promise<OpenedPage> {
    // The browser may still be starting, and its first page would be taken for this one.
    await this.#spare?.catch(() => {});
    // Not asked for by its own id: a profile whose last window has closed gets a new one when it is opened again.
    const isOfProfile = ({ browserContextId: context }: Attached['targetInfo']) =>
      [...this.#contexts].every(([other, known]) => other === profile || known !== context);
    for (let attempt = 1; ; attempt++) {
      try {
        const page = await this.#expect(
          ({ targetInfo }) =>
            targetInfo.url === BLANK_PAGE && !targetInfo.openerId && isOfProfile(targetInfo),
          () => this.#browser.openBlankWindow(profile),
        );
        this.#contexts.set(profile, page.context);
        return page;
      } catch (error) {
        if (this.#hasEnded || attempt === MOST_ATTEMPTS) throw error;
        console.warn('[Desktop] Asking the browser for a window again:', error);
      }
    }
  }

  async #expect(
    isIt: (page: Attached) => boolean,
    open: () => Promise<void> | void,
    patienceMs = OPEN_TIMEOUT_MS,
  ): Promise<OpenedPage> {
    let timer: NodeJS.Timeout | undefined;
    const opened = new Promise<OpenedPage>((resolve, reject) => {
      this.#expected = { isIt, resolve, reject };
      timer = setTimeout(() => reject(new Error('The browser opened no window')), patienceMs);
    });
    try {
      // The page that opens a window may leave its document right after, which fails its answer but not the window.
      return await Promise.race([opened, Promise.resolve(open()).then(() => opened)]);
    } finally {
      clearTimeout(timer);
      this.#expected = undefined;
    }
  }

  #onAttached(page: Attached): void {
    const { targetId, url, browserContextId: context } = page.targetInfo;
    if (this.#expected?.isIt(page)) {
      this.#expected.resolve({ session: this.#browser.cdp.session(page.sessionId), targetId, url, context });
      this.#expected = undefined;
      return;
    }
    // A page, or a key of the browser's own, opened this window. It was never shown, and asks for nothing. It has to
    // run before it can close: the page that opened it may share its process and would wait with it.
    const session = this.#browser.cdp.session(page.sessionId);
    session.tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
    session.tell('Runtime.runIfWaitingForDebugger');
    this.#browser.cdp.browser.tell('Target.closeTarget', { targetId });
  }

  #onDetached(sessionId: string): void {
    for (const [targetId, window] of this.#windows) {
      if (window.page.session.id === sessionId) this.#forget(targetId);
    }
    this.#browser.cdp.endSession(sessionId);
  }

  #forget(targetId: string): void {
    const window = this.#windows.get(targetId);
    if (!window) return;
    this.#windows.delete(targetId);
    this.#closing.delete(window);
    window.markDestroyed();
    if (this.#windows.size === 0 && !this.#hasEnded) this.#events.emit('allClosed', undefined);
  }
}

/**
 * The page that the browser starts with may wait for an answer that only comes to its own window. Until then newer browsers
 * let nobody send it elsewhere: whoever tried, waited for ever.
 */
async function suits(spare: Promise<OpenedPage>, url = ''): Promise<boolean> {
  // Whoever takes one that never came, hears why.
  const own = await spare.then((page) => page.url).catch(() => BLANK_PAGE);
  return own === BLANK_PAGE || URL.parse(own)?.origin === URL.parse(url)?.origin;
}
