import { setTimeout as sleep } from 'node:timers/promises';
import type { XEvent } from 'x11';
import type { Point, Rectangle, WindowLevel } from '../desktop.ts';
import { eventMask, type X11 } from './x11.ts';

export interface XWindowOptions {
  bounds: Partial<Rectangle> & { width: number; height: number };
  minimumSize?: { width: number; height: number };
  resizable: boolean;
  frameless: boolean;
  focusable: boolean;
  level: WindowLevel;
  skipTaskbar: boolean;
  allWorkspaces: boolean;
  parent?: number;
  scaleFactor: number;
  /** The browser's window, when it isn't this one: it stays out of sight and has the same place and size. */
  pageWindow?: number;
  /** Lets whoever holds the window until then know. */
  beforeFirstShow(): void;
}

export interface XWindowListener {
  boundsChanged(bounds: Rectangle, before: Rectangle): void;
  focusChanged(focused: boolean): void;
  minimisedChanged(minimised: boolean): void;
  maximisedChanged(maximised: boolean): void;
}

/** `held`: not shown yet, in the catcher's hands. `withdrawn`: hidden again, unknown to the window manager. */
type Presence = 'held' | 'shown' | 'withdrawn' | 'gone';

const ALL_WORKSPACES = 0xffffffff;
const ICONIC = 3;
/** In the state of a pointer event. */
const LEFT_BUTTON = 256;
const FRAME_MS = 16;
/** Tells the window manager that the user asked, so that it doesn't hold the window back. */
const FROM_USER = 2;

const SIZE_HINTS = { userPosition: 1, userSize: 2, minimum: 16, maximum: 32, gravity: 512 };
/** The place is that of the window's content, not that of its frame. */
const STATIC_GRAVITY = 10;

/** The size that a window gets by being maximised may be seen before the news why; on a busy machine long before. */
const STATE_FOLLOWS_MS = 5000;
const MEASURE_AFTER_MS = 25;

const FOCUS_BY_GRAB = [1, 2];
const FOCUS_INFERIOR = 2;
const FOCUS_POINTER = 5;

/** A window as the X server and the window manager see it. Outside, all lengths are in the units of `desktop.ts`. */
export class XWindow {
  readonly id: number;
  bounds: Rectangle;
  normalBounds: Rectangle;
  isFocused = false;
  isMinimised = false;
  isMaximised = false;
  readonly #x: X11;
  readonly #listener: XWindowListener;
  readonly #options: XWindowOptions;
  readonly #stopWatching: (() => void)[];
  /** Properties that the browser would set to something else, as they go out. */
  readonly #pinned = new Map<string, { type: string; format: 8 | 32; data: Buffer }>();
  #presence: Presence = 'held';
  /** Its page was told that nobody sees it. */
  #isAsleep = false;
  #hasPlace: boolean;
  #boundsBefore: { bounds: Rectangle; until: number };
  #measuring: NodeJS.Timeout | undefined;

  constructor(x: X11, id: number, options: XWindowOptions, listener: XWindowListener) {
    this.#x = x;
    this.id = id;
    this.#options = { ...options };
    this.#listener = listener;
    this.#hasPlace = options.bounds.x !== undefined && options.bounds.y !== undefined;
    this.bounds = { x: 0, y: 0, ...options.bounds };
    this.normalBounds = this.bounds;
    this.#boundsBefore = { bounds: this.bounds, until: 0 };
    const mask = eventMask.StructureNotify | eventMask.PropertyChange | eventMask.FocusChange;
    this.#stopWatching = [x.watch(id, mask, (event) => this.#handle(event))];
    if (options.pageWindow !== undefined) this.#presence = 'withdrawn';
    // Nobody keeps an unmanaged window on top but itself.
    const raise = (event: XEvent) => {
      if (event.name === 'PropertyNotify' && this.#isOverlay && this.isShown) x.client.RaiseWindow(id);
    };
    this.#stopWatching.push(x.watch(x.root, eventMask.PropertyChange, raise));
  }

  get isShown(): boolean {
    return this.#presence === 'shown';
  }

  get #isOverlay(): boolean {
    return isOverlay(this.#options);
  }

  get #pageWindow(): number {
    return this.#options.pageWindow ?? this.id;
  }

  /** Sets what the window manager reads at the first showing. */
  async dress(): Promise<void> {
    const { client } = this.#x;
    const { frameless, parent, focusable } = this.#options;
    if (this.#isOverlay) client.ChangeWindowAttributes(this.id, { overrideRedirect: true });
    this.#moveResize(this.bounds);
    await Promise.all([
      this.#pin('WM_CLASS', 'STRING', Buffer.from('orvo\0Orvo\0')),
      this.#pin('_MOTIF_WM_HINTS', '_MOTIF_WM_HINTS', [2, 0, frameless ? 0 : 1, 0, 0]),
      // 1: the field that says whether the window wants the keyboard is set.
      this.#pin('WM_HINTS', 'WM_HINTS', [1, focusable ? 1 : 0, 1, 0, 0, 0, 0, 0, 0]),
      this.#pinSizeHints(),
      focusable ? undefined : this.#markAsTool(),
      // Written anew when it is shown, but then the names are known and nothing has to be waited for.
      this.#writeStates(),
      parent === undefined ? undefined : this.#x.setNumbers(this.id, 'WM_TRANSIENT_FOR', 'WINDOW', [parent]),
      // Tells whoever draws shadows that this window has its own, which may not be square.
      this.#options.pageWindow === undefined
        ? undefined
        : this.#x.setNumbers(this.id, '_GTK_FRAME_EXTENTS', 'CARDINAL', [0, 0, 0, 0]),
    ]);
  }

  /** A page that slept through its window's absence draws again. */
  async wakePage(): Promise<void> {
    this.#isAsleep = false;
    if (!this.isShown) await this.#setStateProperty(this.#pageWindow, []);
  }

  async show(takeFocus: boolean): Promise<void> {
    if (this.#presence === 'gone') return;
    const { client, root } = this.#x;
    const mayFocus = takeFocus && this.#options.focusable;
    if (!this.isShown) {
      this.#isAsleep = false;
      await this.#writeStates();
      // Zero: the window appears without a user's doing, so whoever has the keyboard keeps it.
      if (!mayFocus) await this.#x.setNumbers(this.id, '_NET_WM_USER_TIME', 'CARDINAL', [0]);
      const mapped = this.#next((event) => event.name === 'MapNotify');
      if (this.#presence === 'held') {
        const { x, y } = this.#inPixels(this.bounds);
        this.#options.beforeFirstShow();
        client.ReparentWindow(this.id, root, x, y);
      }
      // Also after being set free: the browser may be slow and not have shown its window yet.
      client.MapWindow(this.id);
      this.#presence = 'shown';
      if (this.#isOverlay) client.RaiseWindow(this.id);
      await mapped;
      await this.#settle();
    } else if (this.isMinimised) client.MapWindow(this.id);
    if (mayFocus) await this.focus();
  }

  /** The page is told that nobody sees it, and stops drawing. */
  async hide(): Promise<void> {
    if (this.#presence === 'gone') return;
    if (this.#presence === 'shown') {
      const { client, root } = this.#x;
      const unmapped = this.#next((event) => event.name === 'UnmapNotify');
      client.UnmapWindow(this.id);
      const mask = eventMask.SubstructureNotify | eventMask.SubstructureRedirect;
      const event = { name: 'UnmapNotify', event: root, wid: this.id, fromConfigure: false };
      client.SendEvent(root, 0, mask, event);
      this.#presence = 'withdrawn';
      await unmapped;
      // The window manager clears the window's states now; ours has to come after that, else it is set once more.
      if (!this.#isOverlay)
        await this.#next((one) => one.name === 'PropertyNotify' || one.name === 'ReparentNotify');
    }
    // It may be shown again by now.
    if (this.isShown) return;
    this.#isAsleep = true;
    await this.#setStateProperty(this.#pageWindow, ['_NET_WM_STATE_HIDDEN']);
  }

  async focus(): Promise<void> {
    if (!this.isShown || !this.#options.focusable) return;
    if (this.#isOverlay) this.#x.client.SetInputFocus(this.id, 1);
    else await this.#x.askWindowManager(this.id, '_NET_ACTIVE_WINDOW', [FROM_USER, 0, 0]);
    if (!this.isFocused) await this.#next((event) => event.name === 'FocusIn');
  }

  async minimise(): Promise<void> {
    if (!this.isShown || this.#isOverlay) return;
    await this.#x.askWindowManager(this.id, 'WM_CHANGE_STATE', [ICONIC]);
    if (!this.isMinimised) await this.#until(() => this.isMinimised);
  }

  async restore(): Promise<void> {
    if (!this.isShown || !this.isMinimised) return;
    await this.#x.askWindowManager(this.id, '_NET_ACTIVE_WINDOW', [FROM_USER, 0, 0]);
    await this.#until(() => !this.isMinimised);
  }

  async setMaximised(on: boolean): Promise<void> {
    if (this.isMaximised === on || this.#isOverlay) return;
    if (!this.isShown) {
      // Applied when it is shown.
      this.isMaximised = on;
      return;
    }
    const before = this.bounds;
    await this.#changeStates(on, '_NET_WM_STATE_MAXIMIZED_HORZ', '_NET_WM_STATE_MAXIMIZED_VERT');
    await this.#until(() => this.isMaximised === on && !sameRectangle(before, this.bounds));
    await this.#settle();
  }

  async setBounds(wanted: Partial<Rectangle>): Promise<void> {
    if (this.#presence === 'gone') return;
    const before = this.bounds;
    if (wanted.x !== undefined || wanted.y !== undefined) this.#hasPlace = true;
    const bounds = { ...before, ...wanted };
    if (!this.isShown) {
      this.bounds = bounds;
      this.normalBounds = bounds;
    }
    if (!this.#options.resizable || !this.isShown) await this.#pinSizeHints(bounds);
    this.#moveResize(bounds);
    if (this.isShown && !sameRectangle(before, bounds)) {
      await this.#until(() => sameRectangle(this.bounds, bounds), 300);
    }
  }

  /** Goes with the pointer, which took the window at this place, as long as its left button is down. */
  async followPointer(from: Point): Promise<void> {
    if (this.isMaximised) return;
    const { x, y } = this.bounds;
    const { scaleFactor } = this.#options;
    while (this.isShown) {
      const pointer = await this.#x.ask<{ rootX: number; rootY: number; keyMask: number }>((answer) =>
        this.#x.client.QueryPointer(this.#x.root, answer),
      );
      if (!pointer || !(pointer.keyMask & LEFT_BUTTON)) return;
      const across = pointer.rootX / scaleFactor - from.x;
      const down = pointer.rootY / scaleFactor - from.y;
      if (across || down) this.#moveResize({ ...this.bounds, x: x + across, y: y + down });
      await sleep(FRAME_MS, undefined, { ref: false });
    }
  }

  async setTitle(title: string): Promise<void> {
    const text = Buffer.from(title);
    await this.#pin('_NET_WM_NAME', 'UTF8_STRING', text);
    await this.#pin('WM_NAME', 'UTF8_STRING', text);
  }

  /** `icon`: width, height and the pixels as ARGB numbers, for one or several sizes. */
  async setIcon(icon: number[]): Promise<void> {
    await this.#pin('_NET_WM_ICON', 'CARDINAL', icon);
  }

  /** Clicks fall through to what stands below. */
  async letClicksThrough(): Promise<void> {
    const shape = await this.#x.extension('shape');
    shape.Rectangles(shape.Op.Set, shape.Kind.Input, this.id, 0, 0, []);
  }

  forget(): void {
    this.#presence = 'gone';
    this.isFocused = false;
    clearTimeout(this.#measuring);
    for (const stop of this.#stopWatching) stop();
  }

  #inPixels(bounds: Rectangle): Rectangle {
    const { scaleFactor } = this.#options;
    return {
      x: Math.round(bounds.x * scaleFactor),
      y: Math.round(bounds.y * scaleFactor),
      width: Math.max(1, Math.round(bounds.width * scaleFactor)),
      height: Math.max(1, Math.round(bounds.height * scaleFactor)),
    };
  }

  #moveResize(bounds: Rectangle): void {
    const { x, y, width, height } = this.#inPixels(bounds);
    this.#x.client.MoveResizeWindow(this.id, x, y, width, height);
    if (this.#pageWindow !== this.id) this.#x.client.MoveResizeWindow(this.#pageWindow, x, y, width, height);
  }

  /** Sets a property and sets it again whenever the browser changes it. */
  async #pin(name: string, type: string, value: Buffer | number[]): Promise<void> {
    const data = Buffer.isBuffer(value) ? value : Buffer.from(Uint32Array.from(value).buffer);
    const property = { type, format: Buffer.isBuffer(value) ? (8 as const) : (32 as const), data };
    this.#pinned.set(name, property);
    await this.#writePinned(name, property);
  }

  async #writePinned(name: string, { type, format, data }: { type: string; format: 8 | 32; data: Buffer }) {
    const [property, typeAtom] = await Promise.all([this.#x.atom(name), this.#x.atom(type)]);
    if (this.#presence !== 'gone')
      this.#x.client.ChangeProperty(0, this.id, property, typeAtom, format, data);
  }

  /** Under Wayland the desktop gives the keyboard to every other kind of window that it doesn't manage. */
  async #markAsTool(): Promise<void> {
    await this.#pin('_NET_WM_WINDOW_TYPE', 'ATOM', [await this.#x.atom('_NET_WM_WINDOW_TYPE_UTILITY')]);
  }

  async #pinSizeHints(bounds = this.bounds): Promise<void> {
    const { minimumSize, resizable } = this.#options;
    const size = this.#inPixels(bounds);
    const minimum = this.#inPixels({
      x: 0,
      y: 0,
      ...(resizable ? (minimumSize ?? { width: 1, height: 1 }) : bounds),
    });
    let flags = SIZE_HINTS.userSize | SIZE_HINTS.minimum | SIZE_HINTS.gravity;
    if (this.#hasPlace) flags |= SIZE_HINTS.userPosition;
    if (!resizable) flags |= SIZE_HINTS.maximum;
    const hints = [flags, size.x, size.y, size.width, size.height, minimum.width, minimum.height];
    const maximum = resizable ? [0, 0] : [size.width, size.height];
    const unusedSteps = [0, 0, 0, 0, 0, 0, 0, 0];
    await this.#pin('WM_NORMAL_HINTS', 'WM_SIZE_HINTS', [
      ...hints,
      ...maximum,
      ...unusedSteps,
      STATIC_GRAVITY,
    ]);
  }

  /** Before a window is shown its states are a property that the window manager reads; afterwards it is asked. */
  async #writeStates(): Promise<void> {
    const { level, skipTaskbar, allWorkspaces } = this.#options;
    const states: string[] = [];
    if (level !== 'normal') states.push('_NET_WM_STATE_ABOVE');
    if (skipTaskbar) states.push('_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER');
    if (this.isMaximised) states.push('_NET_WM_STATE_MAXIMIZED_HORZ', '_NET_WM_STATE_MAXIMIZED_VERT');
    await this.#setStateProperty(this.id, states);
    if (allWorkspaces) await this.#x.setNumbers(this.id, '_NET_WM_DESKTOP', 'CARDINAL', [ALL_WORKSPACES]);
  }

  async #setStateProperty(window: number, names: string[]): Promise<void> {
    const atoms = await Promise.all(names.map((name) => this.#x.atom(name)));
    await this.#x.setNumbers(window, '_NET_WM_STATE', 'ATOM', atoms);
  }

  async #changeStates(on: boolean, first: string, second: string): Promise<void> {
    const atoms = [await this.#x.atom(first), await this.#x.atom(second)];
    await this.#x.askWindowManager(this.id, '_NET_WM_STATE', [on ? 1 : 0, ...atoms, FROM_USER]);
  }

  /** Waits for an event of this window; gives up after a moment, for a window manager that doesn't do as asked. */
  async #next(isIt: (event: XEvent) => boolean, patienceMs = 500): Promise<boolean> {
    let stop = () => {};
    const seen = new Promise<boolean>((resolve) => {
      stop = this.#x.watch(this.id, 0, (event) => {
        if (isIt(event)) resolve(true);
      });
    });
    const inTime = await Promise.race([seen, sleep(patienceMs, false, { ref: false })]);
    stop();
    return inTime;
  }

  async #until(isSo: () => boolean, patienceMs = 500): Promise<void> {
    const end = Date.now() + patienceMs;
    while (!isSo() && Date.now() < end && this.#presence !== 'gone')
      await sleep(5, undefined, { ref: false });
  }

  #handle(event: XEvent): void {
    if (event.name === 'PropertyNotify') {
      void this.#readProperty(event.atom ?? 0);
    } else if (event.name === 'ConfigureNotify' && (isSent(event) || this.#isOverlay)) {
      // The window manager's own word for where the window stands; or there is no frame in between.
      clearTimeout(this.#measuring);
      const { x = 0, y = 0, width = 0, height = 0 } = event;
      this.#takeBounds({ x, y, width, height });
    } else if (event.name === 'ConfigureNotify' || event.name === 'ReparentNotify') {
      // Told in the units of the frame, which may just be flying across the screen.
      clearTimeout(this.#measuring);
      this.#measuring = setTimeout(() => void this.#measure(), MEASURE_AFTER_MS);
    } else if (event.name === 'FocusIn' || event.name === 'FocusOut') {
      if (FOCUS_BY_GRAB.includes(event.mode ?? 0) || event.detail === FOCUS_POINTER) return;
      const focused = event.name === 'FocusIn';
      if (focused === this.isFocused || event.detail === FOCUS_INFERIOR) return;
      this.isFocused = focused;
      this.#listener.focusChanged(focused);
    }
  }

  /** A window manager places a window in several steps; callers get to see the last one. */
  async #settle(): Promise<void> {
    const patience = 2 * MEASURE_AFTER_MS;
    for (let steps = 0; steps < 5; steps++) {
      if (!(await this.#next((event) => event.name === 'ConfigureNotify', patience))) return;
    }
  }

  async #measure(): Promise<void> {
    const { client, root } = this.#x;
    const [size, place] = await Promise.all([
      this.#x.ask<{ width: number; height: number }>((answer) => client.GetGeometry(this.id, answer)),
      this.#x.ask<{ destX: number; destY: number }>((answer) =>
        client.TranslateCoordinates(this.id, root, 0, 0, answer),
      ),
    ]);
    if (size && place)
      this.#takeBounds({ x: place.destX, y: place.destY, width: size.width, height: size.height });
  }

  #takeBounds(pixels: Rectangle): void {
    if (!this.isShown) return;
    const { scaleFactor } = this.#options;
    const before = this.bounds;
    this.bounds = {
      x: Math.round(pixels.x / scaleFactor),
      y: Math.round(pixels.y / scaleFactor),
      width: Math.round(pixels.width / scaleFactor),
      height: Math.round(pixels.height / scaleFactor),
    };
    if (sameRectangle(before, this.bounds)) return;
    if (this.#pageWindow !== this.id)
      this.#x.client.MoveResizeWindow(this.#pageWindow, pixels.x, pixels.y, pixels.width, pixels.height);
    if (!this.isMaximised && !this.isMinimised) {
      this.#boundsBefore = { bounds: this.normalBounds, until: Date.now() + STATE_FOLLOWS_MS };
      this.normalBounds = this.bounds;
    }
    this.#listener.boundsChanged(this.bounds, before);
  }

  async #readProperty(atom: number): Promise<void> {
    const name = await this.#x.atomName(atom);
    const pinned = this.#pinned.get(name);
    if (pinned) {
      const found = await this.#x.property(this.id, name);
      if (!found?.data.equals(pinned.data)) await this.#writePinned(name, pinned);
    } else if (this.#isAsleep && name === '_NET_WM_STATE') {
      const hidden = await this.#x.atom('_NET_WM_STATE_HIDDEN');
      const isCleared = !(await this.#x.numbers(this.#pageWindow, name)).includes(hidden);
      if (isCleared && this.#isAsleep) await this.#x.setNumbers(this.#pageWindow, name, 'ATOM', [hidden]);
    } else if (this.isShown && name === '_NET_WM_STATE') {
      const states = await this.#x.numbers(this.id, name);
      const maximised = states.includes(await this.#x.atom('_NET_WM_STATE_MAXIMIZED_VERT'));
      if (maximised === this.isMaximised || !this.isShown) return;
      this.isMaximised = maximised;
      const { bounds, until } = this.#boundsBefore;
      if (maximised && Date.now() < until && hasGrown(bounds, this.bounds)) this.normalBounds = bounds;
      this.#listener.maximisedChanged(maximised);
    } else if (this.isShown && name === 'WM_STATE') {
      const minimised = (await this.#x.numbers(this.id, name))[0] === ICONIC;
      if (minimised === this.isMinimised || !this.isShown) return;
      this.isMinimised = minimised;
      this.#listener.minimisedChanged(minimised);
    }
  }
}

/**
 * A frameless window on the upper levels is no business of the window manager's: only so it stands above full-screen
 * programs, on every workspace, and never gets the keyboard by being shown or clicked.
 */
function isOverlay({ frameless, level }: XWindowOptions): boolean {
  return frameless && (level === 'status' || level === 'screen-saver');
}

function sameRectangle(a: Rectangle, b: Rectangle): boolean {
  return a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
}

/** A window that was only moved keeps its size. */
const hasGrown = (before: Rectangle, now: Rectangle) =>
  now.width >= before.width &&
  now.height >= before.height &&
  now.width * now.height > before.width * before.height;

/** Whether a program sent the event, not the server. */
function isSent(event: XEvent): boolean {
  return ((event.rawData[0] ?? 0) & 0x80) !== 0;
}
