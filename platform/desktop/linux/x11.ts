import x11, {
  type Answer,
  type Extensions,
  type XClient,
  type XDisplay,
  type XError,
  type XEvent,
} from 'x11';
import type { Stop } from '#shared/emitter.ts';

/** A window of a program that just closed: every sender to another program's window has to live with this one. */
const BAD_WINDOW = 3;
/** Focusing a window that was hidden meanwhile. */
const BAD_MATCH = 8;

const LONGEST_PROPERTY = 0x7fffffff;

/** The one connection to the X server that windows, displays, shortcuts and the clipboard share. */
export interface X11 {
  readonly display: XDisplay;
  /** The requests themselves, where the members below are not enough. */
  readonly client: XClient;
  /** Turns an answering request into a promise: null when the server refused it or is gone. */
  ask<T>(request: (answer: Answer<T>) => void): Promise<T | null>;
  readonly root: number;

  atom(name: string): Promise<number>;
  atomName(atom: number): Promise<string>;

  /** Null when the window has no such property, or is gone. */
  property(window: number, name: string): Promise<{ type: number; format: number; data: Buffer } | null>;
  /** A property of 32-bit numbers: atoms, windows, cardinals. */
  numbers(window: number, name: string): Promise<number[]>;
  setNumbers(window: number, name: string, type: string, values: number[]): Promise<void>;
  setText(window: number, name: string, text: string): Promise<void>;
  removeProperty(window: number, name: string): Promise<void>;

  /** Asks the window manager about a window; up to five numbers. */
  askWindowManager(window: number, message: string, data: number[]): Promise<void>;
  extension<N extends keyof Extensions>(name: N): Promise<Extensions[N]>;

  /**
   * Events of a window by their mask (`eventMask.PropertyChange | …`). The server knows one mask for each window
   * and connection, so nobody else may set it.
   */
  watch(window: number, mask: number, listener: (event: XEvent) => void): Stop;
  /** Every event of the connection; for those that come unasked, such as selections and key grabs. */
  onEvent(listener: (event: XEvent) => void): Stop;
  onLost(listener: () => void): Stop;
  close(): void;
}

export const eventMask = x11.eventMask;

/** Nothing to draw a window on. */
export class NoScreenError extends Error {}

/** Rejects when there is no X server to talk to. */
export async function connectX11(display = process.env.DISPLAY): Promise<X11> {
  if (!display)
    throw new NoScreenError('There is no X server (DISPLAY is not set); on Wayland Orvo needs XWayland');
  const connection = await new Promise<XDisplay>((resolve, reject) => {
    const starting = x11.createClient({ display, shm: false }, (error, ready) =>
      error ? reject(error) : resolve(ready),
    );
    starting.once('error', reject);
  });
  return new Connection(connection);
}

class Connection implements X11 {
  readonly display: XDisplay;
  readonly client: XClient;
  readonly root: number;
  readonly #atoms = new Map<string, Promise<number>>();
  readonly #watchers = new Map<number, Set<{ mask: number; listener: (event: XEvent) => void }>>();
  readonly #listeners = new Set<(event: XEvent) => void>();
  readonly #lostListeners = new Set<() => void>();
  readonly #unanswered = new Set<() => void>();
  #closed = false;

  constructor(display: XDisplay) {
    this.display = display;
    this.client = display.client;
    this.root = (display.screen[0] as { root: number }).root;
    // The package keeps the atoms of all connections in one table, but each server numbers its own.
    Object.assign(this.client, { atoms: { ...this.client.atoms } });
    this.client.removeAllListeners('error');
    this.client.on('error', (error: XError) => {
      if (error.error === BAD_WINDOW || error.error === BAD_MATCH) return;
      if (this.#closed) return;
      // The socket's own errors come here too, and no end follows them.
      if ('syscall' in error) this.#lose();
      else console.warn('[Desktop] The X server refused a request:', error);
    });
    this.client.on('event', (event: XEvent) => this.#dispatch(event));
    this.client.on('end', () => this.#lose());
  }

  #lose(): void {
    if (this.#closed) return;
    this.#end();
    for (const listener of this.#lostListeners) listener();
  }

  ask<T>(request: (answer: Answer<T>) => void): Promise<T | null> {
    if (this.#closed) return Promise.resolve(null);
    return new Promise((resolve) => {
      const giveUp = () => resolve(null);
      this.#unanswered.add(giveUp);
      request((error, value) => {
        this.#unanswered.delete(giveUp);
        resolve(error ? null : value);
        return true;
      });
    });
  }

  atom(name: string): Promise<number> {
    let atom = this.#atoms.get(name);
    if (!atom) {
      atom = this.ask<number>((answer) => this.client.InternAtom(false, name, answer)).then(
        (value) => value ?? 0,
      );
      this.#atoms.set(name, atom);
    }
    return atom;
  }

  async atomName(atom: number): Promise<string> {
    return (await this.ask<string>((answer) => this.client.GetAtomName(atom, answer))) ?? '';
  }

  async property(window: number, name: string) {
    const atom = await this.atom(name);
    const found = await this.ask<{ type: number; format: number; data: Buffer }>((answer) =>
      this.client.GetProperty(0, window, atom, 0, 0, LONGEST_PROPERTY, answer),
    );
    return found && found.type !== 0 ? found : null;
  }

  async numbers(window: number, name: string): Promise<number[]> {
    const found = await this.property(window, name);
    if (found?.format !== 32) return [];
    return Array.from({ length: found.data.length / 4 }, (_, index) => found.data.readUInt32LE(index * 4));
  }

  async setNumbers(window: number, name: string, type: string, values: number[]): Promise<void> {
    const [property, typeAtom] = await Promise.all([this.atom(name), this.atom(type)]);
    this.#send(() => this.client.ChangeProperty(0, window, property, typeAtom, 32, values));
  }

  async setText(window: number, name: string, text: string): Promise<void> {
    const [property, type] = await Promise.all([this.atom(name), this.atom('UTF8_STRING')]);
    this.#send(() => this.client.ChangeProperty(0, window, property, type, 8, Buffer.from(text)));
  }

  async removeProperty(window: number, name: string): Promise<void> {
    const property = await this.atom(name);
    this.#send(() => this.client.DeleteProperty(window, property));
  }

  async askWindowManager(window: number, message: string, data: number[]): Promise<void> {
    const type = await this.atom(message);
    this.#send(() => this.client.SendClientMessage(this.root, window, type, 32, data));
  }

  extension<N extends keyof Extensions>(name: N): Promise<Extensions[N]> {
    return new Promise((resolve, reject) => {
      const giveUp = () => reject(new Error('The X server is gone'));
      if (this.#closed) return giveUp();
      this.#unanswered.add(giveUp);
      this.client.require(name, (error, extension) => {
        this.#unanswered.delete(giveUp);
        if (error) reject(error);
        else resolve(extension);
      });
    });
  }

  watch(window: number, mask: number, listener: (event: XEvent) => void): Stop {
    const watcher = { mask, listener };
    const watchers = this.#watchers.get(window) ?? new Set();
    this.#watchers.set(window, watchers);
    watchers.add(watcher);
    this.#select(window);
    return () => {
      if (!watchers.delete(watcher)) return;
      if (watchers.size === 0) this.#watchers.delete(window);
      this.#select(window);
    };
  }

  onEvent(listener: (event: XEvent) => void): Stop {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  onLost(listener: () => void): Stop {
    this.#lostListeners.add(listener);
    return () => this.#lostListeners.delete(listener);
  }

  close(): void {
    if (this.#closed) return;
    this.#end();
    this.client.terminate();
  }

  #end(): void {
    this.#closed = true;
    for (const giveUp of this.#unanswered) giveUp();
  }

  #send(request: () => void): void {
    if (!this.#closed) request();
  }

  #select(window: number): void {
    let mask = 0;
    for (const watcher of this.#watchers.get(window) ?? []) mask |= watcher.mask;
    this.#send(() => this.client.ChangeWindowAttributes(window, { eventMask: mask }));
  }

  #dispatch(event: XEvent): void {
    for (const listener of this.#listeners) listener(event);
    // `wid` is the window that the event is about; the one that was watched may be its parent.
    const watched = event.event ?? (event.name === 'CreateNotify' ? event.parent : undefined) ?? event.wid;
    for (const watcher of this.#watchers.get(watched) ?? []) watcher.listener(event);
  }
}
