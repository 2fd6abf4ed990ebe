import { setImmediate as nextTurn, setTimeout as sleep } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import type { Emitter } from '#shared/emitter.ts';
import type { ContextMenuRequest, Point, WindowEvents } from '../desktop.ts';
import { BLANK_PAGE } from './browser.ts';
import { type CdpSession, TargetGoneError } from './cdp.ts';
import { pageScript } from './page-script.ts';

/** The world of the layer's own scripts in a page: it sees the document, and the page's scripts don't see it. */
const SHELL_WORLD = 'orvo-desktop';
const SHELL_BINDING = 'orvoDesktop';

const shellScript = `(() => {${pageScript('menu')}\n${pageScript('shell')}})()`;

const RUN_TIMEOUT_MS = 5000;
const CLOSE_AGAIN_MS = 50;
const BLANK_PAGE_LOOK_MS = 10;
/** Also a busy machine lets a page go within this time. */
const LEAVE_PATIENCE_MS = 3000;

export interface PageOptions {
  globals?: Record<string, unknown>;
  startScript?: string;
  backgroundColor?: string;
  userAgent?: string;
}

/** The document side of a window: what it shows, its scripts, its requests to leave or to close. */
export class Page {
  readonly targetId: string;
  readonly session: CdpSession;
  url = '';
  isAlive = true;
  readonly #options: PageOptions;
  readonly #events: Emitter<WindowEvents>;
  /** Addresses of new windows that this layer itself asked the page for. */
  readonly #ownRequests = new Set<string>();
  /** The shell's worlds by frame, each in the frame's current document. */
  readonly #shells = new Map<number, string>();
  readonly #frames = new Set<string>();
  readonly #standingCalls = new Map<ShellFunction, unknown[]>();
  /** The user takes the window by its page's title bar. */
  onDrag: ((from: Point) => void) | undefined;
  onMenuKey: ((key: MenuKey) => void) | undefined;
  /** Whether there is somebody to answer what the page asks. */
  isSeen: () => boolean = () => false;
  /** The page waits for it before it goes. */
  beforeClose: (() => Promise<void>) | undefined;
  #startScriptId: string | undefined;
  #startScriptOrigin: string | undefined;
  /** Counts the loads and closes under way that nobody may refuse any more. */
  #leaves = 0;
  /** Where the page wants to go, between its request and the question whether it may leave. */
  #wantedUrl: string | undefined;
  #failedUrl: string | undefined;
  /** Loads are asked for in the order in which they were wanted: the last one wins. */
  #mayLoad: Promise<void> = Promise.resolve();
  #isReady = false;
  /** False while the blank page stands with which a window starts. */
  #hasDocument = false;

  constructor(session: CdpSession, targetId: string, options: PageOptions, events: Emitter<WindowEvents>) {
    this.session = session;
    this.targetId = targetId;
    this.#options = options;
    this.#events = events;
    this.#frames.add(targetId);
    this.#listen();
  }

  /** Everything that has to be there before the first document. The page may be waiting for the debugger. */
  prepare(url: string): Promise<void> {
    this.#mayLoad = this.#prepare(url);
    return this.#mayLoad;
  }

  async #prepare(url: string): Promise<void> {
    const { session } = this;
    session.tell('Page.enable');
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true });
    session.tell('Runtime.enable');
    // Libraries make errors in advance while they load. With a stack for each, which only a debugger would look at, the
    // browser reads the whole program once more.
    session.tell('Runtime.setMaxCallStackSizeToCapture', { size: 0 });
    session.tell('Runtime.addBinding', { name: SHELL_BINDING, executionContextName: SHELL_WORLD });
    session.tell('Page.addScriptToEvaluateOnNewDocument', { source: shellScript, worldName: SHELL_WORLD });
    const scriptIsSet = this.#setStartScript(url);
    const { backgroundColor: color, userAgent } = this.#options;
    if (userAgent) session.tell('Emulation.setUserAgentOverride', { userAgent });
    if (color) session.tell('Emulation.setDefaultBackgroundColorOverride', { color: toRgba(color) });
    await Promise.all([scriptIsSet, session.send('Runtime.runIfWaitingForDebugger')]);
  }

  /** Resolves once the new document is there, or rejects with the reason why it isn't. */
  async load(url: string): Promise<void> {
    const turn = this.#mayLoad
      .catch(() => {})
      .then(async () => {
        await this.#setStartScript(url);
        if (!this.#hasDocument) await this.#blankPageIsThere();
      });
    this.#mayLoad = turn;
    await turn;
    await this.#leaving(async () => {
      const { errorText } = await this.session.send('Page.navigate', { url });
      if (!errorText) return;
      // A newer load took this one's place.
      if (errorText === 'net::ERR_ABORTED') return;
      throw new Error(`${url} could not be loaded: ${errorText}`);
    });
  }

  /** If a window is told to go on while its blank page is still coming, the browser often never tells of the next one. */
  async #blankPageIsThere(): Promise<void> {
    for (;;) {
      const { frame } = (await this.session.send('Page.getFrameTree')).frameTree;
      // Blank pages have a name or a content; what stands in a window before them has neither.
      if (frame.url && (frame.url !== 'about:blank' || frame.urlFragment)) return;
      await sleep(BLANK_PAGE_LOOK_MS);
    }
  }

  async reload(): Promise<void> {
    // A page that crashed has no document to reload.
    if (!this.isAlive && this.url) return this.load(this.url);
    await this.#leaving(async () => {
      const isReloaded = this.#nextDocument();
      await this.session.send('Page.reload');
      // The old document may only now be asked whether it can be left.
      await this.#stopScriptUnless(isReloaded);
    });
  }

  /** Resolves once the page is gone. */
  async close(): Promise<void> {
    const isClosed = new Promise<void>((resolve) => this.#events.on('closed', resolve));
    this.#leaves++;
    await this.beforeClose?.();
    void this.#askToClose(isClosed);
    await this.#stopScriptUnless(isClosed);
  }

  /** While one document takes the place of another, the browser finds no page to close and says so. */
  async #askToClose(isClosed: Promise<void>): Promise<void> {
    const isOver = isClosed.then(() => true);
    do {
      const isAsked = await this.session.send('Page.close').then(
        () => true,
        () => false,
      );
      if (isAsked) return;
    } while (!(await Promise.race([isOver, sleep(CLOSE_AGAIN_MS, false, { ref: false })])));
  }

  /** Resolves when the page has another document, or will never have one again. */
  #nextDocument(): Promise<void> {
    return new Promise((resolve) => {
      const end = () => {
        for (const stop of stops) stop();
        resolve();
      };
      const stops = [
        this.session.on('Page.frameNavigated', ({ frame }) => {
          if (!frame.parentId) end();
        }),
        this.#events.on('closed', end),
      ];
    });
  }

  /** A script that runs for ever would keep its page from going. */
  async #stopScriptUnless(isGone: Promise<void>): Promise<void> {
    const isStuck = sleep(LEAVE_PATIENCE_MS, true, { ref: false }).then(nextTurn);
    if (await Promise.race([isGone, isStuck])) this.session.tell('Runtime.terminateExecution');
    await isGone;
  }

  async run<T>(expression: string, options: { userGesture?: boolean; timeoutMs?: number } = {}): Promise<T> {
    const { userGesture = false, timeoutMs = RUN_TIMEOUT_MS } = options;
    // The browser would keep the question until the next document.
    if (!this.isAlive) throw new TargetGoneError('The page has crashed');
    const answer = this.session.send('Runtime.evaluate', {
      expression,
      userGesture,
      awaitPromise: true,
      returnByValue: true,
      // Ends a script that runs for ever; one that only waits is left to itself.
      timeout: timeoutMs + 50,
    });
    const { result, exceptionDetails } = await withTimeout(answer, timeoutMs);
    if (exceptionDetails) throw new Error(describeException(exceptionDetails));
    return result.value as T;
  }

  async filePath(expression: string): Promise<string | null> {
    const { result } = await withTimeout(
      this.session.send('Runtime.evaluate', { expression, awaitPromise: true }),
      RUN_TIMEOUT_MS,
    );
    if (!result.objectId || result.className !== 'File') return null;
    const { path } = await this.session.send('DOM.getFileInfo', { objectId: result.objectId });
    this.session.tell('Runtime.releaseObject', { objectId: result.objectId });
    return path || null;
  }

  /** Has the page open a blank window. The caller catches the new page, which waits for it. */
  async openBlankWindow(): Promise<void> {
    const url = `about:blank#${crypto.randomUUID()}`;
    this.#ownRequests.add(url);
    const expression = `void window.open(${JSON.stringify(url)}, '_blank', 'popup,noopener,width=400,height=300')`;
    await this.run(expression, { userGesture: true, timeoutMs: 2000 });
  }

  setTheme(theme: 'light' | 'dark' | 'system'): void {
    const value = theme === 'system' ? '' : theme;
    this.session.tell('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] });
  }

  /** `status` is the browser's word for how the page's process ended. */
  markGone(status: string): void {
    this.isAlive = false;
    this.#shells.clear();
    this.#events.emit('pageGone', { reason: goneReasons[status] ?? 'crashed' });
  }

  hasFrame(id: string): boolean {
    return this.#frames.has(id);
  }

  /** Calls a function that the shell script offers in the page's main document. */
  async callShell<T>(name: ShellFunction, ...parameters: unknown[]): Promise<T> {
    const [context] = [...this.#shells].findLast(([, frameId]) => frameId === this.targetId) ?? [];
    if (context === undefined) throw new TargetGoneError('The page has no document');
    return this.#callShellIn<T>(context, name, parameters);
  }

  /** Calls it in the documents of all frames, now and as new ones come. */
  tellShells(name: ShellFunction, ...parameters: unknown[]): void {
    this.#standingCalls.set(name, parameters);
    for (const context of this.#shells.keys()) this.#callShellIn(context, name, parameters).catch(() => {});
  }

  async #callShellIn<T>(contextId: number, name: ShellFunction, parameters: unknown[]): Promise<T> {
    const { result } = await this.session.send('Runtime.evaluate', {
      expression: `${name}(...${JSON.stringify(parameters)})`,
      contextId,
      awaitPromise: true,
      returnByValue: true,
    });
    return result.value as T;
  }

  async #leaving(step: () => Promise<unknown>): Promise<void> {
    this.#leaves++;
    try {
      await step();
    } finally {
      this.#leaves--;
    }
  }

  /**
   * Globals are for the documents of the address that Orvo loads. They may hold a key to the core, so a document of
   * another origin, should one ever get into the window, doesn't see them; neither does a frame inside the page.
   */
  async #setStartScript(url: string): Promise<void> {
    const { globals, startScript } = this.#options;
    const origin = originOf(url);
    if ((!globals && !startScript) || origin === this.#startScriptOrigin) return;
    this.#startScriptOrigin = origin;
    if (this.#startScriptId) {
      this.session.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: this.#startScriptId });
    }
    const source = `if (self === top && self.origin === ${JSON.stringify(origin)}) {
      Object.assign(globalThis, ${JSON.stringify(globals ?? {})});
      ${startScript ?? ''}
    }`;
    // Until this is answered, a load that changes the page's process would lose the script.
    const { identifier } = await this.session.send('Page.addScriptToEvaluateOnNewDocument', { source });
    this.#startScriptId = identifier;
  }

  #listen(): void {
    const { session } = this;
    const events = this.#events;
    session.on('Page.frameAttached', ({ frameId }) => this.#frames.add(frameId));
    session.on('Page.frameDetached', ({ frameId }) => this.#frames.delete(frameId));
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId) return;
      this.isAlive = true;
      this.#wantedUrl = undefined;
      this.#failedUrl = frame.unreachableUrl;
      this.#hasDocument = frame.url !== BLANK_PAGE && !frame.url.startsWith('about:');
      this.url = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
      // A page may only ask back before it is left when the user has touched it.
      session.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === this.targetId) this.url = url;
    });
    session.on('Page.loadEventFired', () => {
      if (!this.#hasDocument) return;
      // Back from the first document would lead to the blank page before it.
      session.tell('Page.resetNavigationHistory');
      if (this.#failedUrl) events.emit('loadFailed', { url: this.#failedUrl, reason: 'unreachable' });
      else events.emit('loaded', undefined);
    });
    session.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (this.#isReady || !this.#hasDocument || name !== 'firstPaint' || frameId !== this.targetId) return;
      this.#isReady = true;
      events.emit('readyToShow', undefined);
    });
    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (disposition === 'newTab' || disposition === 'newWindow') events.emit('newWindowRequested', { url });
      else if (frameId === this.targetId && disposition === 'currentTab') this.#wantedUrl = url;
    });
    session.on('Page.windowOpen', ({ url }) => {
      if (!this.#ownRequests.delete(url)) events.emit('newWindowRequested', { url });
    });
    session.on('Page.javascriptDialogOpening', (dialog) => this.#answerDialog(dialog));
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name !== SHELL_WORLD) return;
      this.#shells.set(context.id, (context.auxData as { frameId: string }).frameId);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#shells.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => this.#shells.clear());
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== SHELL_BINDING) return;
      const message = JSON.parse(payload) as ShellMessage;
      if (message.kind === 'ready') {
        for (const [call, parameters] of this.#standingCalls) {
          this.#callShellIn(executionContextId, call, parameters).catch(() => {});
        }
      } else if (message.kind === 'context-menu') events.emit('contextMenuRequested', message.request);
      else if (message.kind === 'drag') this.onDrag?.(message.from);
      else this.onMenuKey?.(message);
    });
    session.on('Runtime.consoleAPICalled', ({ type, args }) => {
      const text = args.map((one) => String(one.value ?? one.description ?? one.type)).join(' ');
      events.emit('consoleMessage', { level: consoleLevels[type] ?? 'info', text });
    });
    session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => {
      events.emit('consoleMessage', { level: 'error', text: describeException(exceptionDetails) });
    });
  }

  /** The shell script has every document ask back before it is left; that is how a leave can be refused. */
  async #answerDialog({ type }: Protocol.Page.JavascriptDialogOpeningEvent): Promise<void> {
    if (type !== 'beforeunload') {
      // An alert in a hidden window would hold the page up for ever.
      if (!this.isSeen()) this.session.tell('Page.handleJavaScriptDialog', { accept: false });
      return;
    }
    let accept = true;
    if (this.#leaves === 0) {
      const refuse = () => {
        accept = false;
      };
      const url = this.#wantedUrl;
      this.#wantedUrl = undefined;
      if (url === undefined) {
        this.#events.emit('closeRequested', { refuse });
        if (accept) await this.beforeClose?.();
      } else this.#events.emit('navigationRequested', { url, refuse });
    }
    this.session.tell('Page.handleJavaScriptDialog', { accept });
  }
}

type ShellFunction = 'orvoShowMenu' | 'orvoSetAccelerators';

/** What the shell script tells. */
type ShellMessage =
  | MenuKey
  | { kind: 'ready' }
  | { kind: 'drag'; from: Point }
  | { kind: 'context-menu'; request: ContextMenuRequest };

/** A key of the application menu, or the one that opens it. */
export type MenuKey = { kind: 'accelerator'; id: string } | { kind: 'application-menu' };

const goneReasons: Record<string, WindowEvents['pageGone']['reason']> = {
  killed: 'killed',
  oom: 'out-of-memory',
  normal: 'clean-exit',
};

const consoleLevels: Partial<
  Record<Protocol.Runtime.ConsoleAPICalledEvent['type'], WindowEvents['consoleMessage']['level']>
> = { debug: 'debug', warning: 'warn', error: 'error', assert: 'error' };

function originOf(url: string): string {
  try {
    return new URL(url).origin;
  } catch {
    return 'null';
  }
}

function describeException({ exception, text }: Protocol.Runtime.ExceptionDetails): string {
  return exception?.description ?? `${text} ${String(exception?.value ?? '')}`.trim();
}

async function withTimeout<T>(answer: Promise<T>, timeoutMs: number): Promise<T> {
  const late = new Error(`The page didn't answer within ${timeoutMs} ms`);
  let timer: NodeJS.Timeout | undefined;
  const isLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(late), timeoutMs);
  });
  try {
    return await Promise.race([answer, isLate]);
  } catch (error) {
    // So fails a script that the browser has ended, which a busy core may hear before its own timer.
    throw String(error).includes('Internal error') ? late : error;
  } finally {
    clearTimeout(timer);
  }
}

/** `#rgb`, `#rrggbb` or `#rrggbbaa`. */
function toRgba(color: string): Protocol.DOM.RGBA {
  const short = /^#([\da-f])([\da-f])([\da-f])$/i.exec(color);
  const digits = short
    ? short
        .slice(1)
        .map((digit) => digit + digit)
        .join('')
    : color.slice(1);
  const [r = 255, g = 255, b = 255, a = 255] = (digits.match(/../g) ?? []).map((pair) =>
    Number.parseInt(pair, 16),
  );
  return { r, g, b, a: a / 255 };
}
