import type { XEvent } from 'x11';
import { eventMask, type X11 } from './x11.ts';

/** An owner that is busy or stopped answers late or never. */
const ANSWER_MS = 2000;
const PROPERTY = 'ORVO_SELECTION';
/** The state that a changed property is told with; the other one is "deleted". */
const NEW_VALUE = 0;

/** Reads the clipboard: its owner writes the wanted format into a property of a window of ours. */
export class SelectionReader {
  readonly #x: X11;
  readonly window: number;
  readonly #waiting = new Set<(event: XEvent) => void>();
  /** One question at a time, as all answers land in the same property. */
  #last: Promise<unknown> = Promise.resolve();

  constructor(x: X11) {
    this.#x = x;
    const window = x.client.AllocID();
    x.client.CreateWindow(window, x.root, 0, 0, 1, 1);
    // Large content comes in parts, each told by a change of the property.
    x.watch(window, eventMask.PropertyChange, (event) => this.#tell(event));
    x.onEvent((event) => {
      if (event.name === 'SelectionNotify' && event.requestor === window) this.#tell(event);
    });
    this.window = window;
  }

  /** The names of the formats that the clipboard has; none when it is empty. */
  async formats(): Promise<string[]> {
    const bytes = await this.read('TARGETS');
    if (!bytes) return [];
    const atoms = new Uint32Array(bytes.buffer.slice(bytes.byteOffset, bytes.byteOffset + bytes.byteLength));
    return Promise.all([...new Set(atoms)].map((atom) => this.#x.atomName(atom)));
  }

  /** Null when the clipboard has no such format. */
  read(format: string): Promise<Uint8Array | null> {
    return this.#inTurn(() => this.#read('CLIPBOARD', format));
  }

  /** Asks an owner for something other than content; true when it agreed. */
  ask(selection: string, target: string, timeoutMs: number): Promise<boolean> {
    return this.#inTurn(async () => (await this.#convert(selection, target, timeoutMs)) !== null);
  }

  /** The server's own time, which owning a selection needs. */
  async time(): Promise<number> {
    const changed = this.#next((event) => event.name === 'PropertyNotify', ANSWER_MS);
    await this.#x.setNumbers(this.window, 'ORVO_TIME', 'INTEGER', []);
    return (await changed)?.time ?? 0;
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.#last.then(work);
    this.#last = turn.catch(() => {});
    return turn;
  }

  async #convert(selection: string, target: string, timeoutMs: number): Promise<XEvent | null> {
    const [source, wanted, property] = await Promise.all([
      this.#x.atom(selection),
      this.#x.atom(target),
      this.#x.atom(PROPERTY),
    ]);
    const answered = this.#next(
      (event) => event.name === 'SelectionNotify' && event.target === wanted,
      timeoutMs,
    );
    this.#x.client.ConvertSelection(this.window, source, wanted, property, 0);
    const answer = await answered;
    return answer?.property ? answer : null;
  }

  async #read(selection: string, format: string): Promise<Uint8Array | null> {
    if (!(await this.#convert(selection, format, ANSWER_MS))) return null;
    const incremental = await this.#x.atom('INCR');
    // Deleting the property asks for the first part, so the listener must be there before.
    const parts = this.#parts();
    const whole = await this.#x.property(this.window, PROPERTY);
    if (whole?.type !== incremental) {
      parts.stop();
      await this.#x.removeProperty(this.window, PROPERTY);
      return whole?.data ?? null;
    }
    await this.#x.removeProperty(this.window, PROPERTY);
    const received: Buffer[] = [];
    try {
      while (await parts.next()) {
        const part = await this.#x.property(this.window, PROPERTY);
        await this.#x.removeProperty(this.window, PROPERTY);
        if (!part) return null;
        // An empty part is the end.
        if (part.data.length === 0) return Buffer.concat(received);
        received.push(part.data);
      }
      return null;
    } finally {
      parts.stop();
    }
  }

  /** Counts the new values of the property, which may come faster than they are read. */
  #parts(): { next(): Promise<boolean>; stop(): void } {
    let ready = 0;
    let wake: () => void = () => {};
    const count = (event: XEvent) => {
      if (event.name !== 'PropertyNotify' || event.state !== NEW_VALUE) return;
      ready += 1;
      wake();
    };
    this.#waiting.add(count);
    return {
      next: async () => {
        if (ready === 0) {
          await new Promise<void>((resolve) => {
            wake = resolve;
            setTimeout(resolve, ANSWER_MS).unref();
          });
        }
        if (ready === 0) return false;
        ready -= 1;
        return true;
      },
      stop: () => this.#waiting.delete(count),
    };
  }

  #next(isWanted: (event: XEvent) => boolean, timeoutMs: number): Promise<XEvent | null> {
    return new Promise((resolve) => {
      const settle = (event: XEvent | null) => {
        clearTimeout(timer);
        this.#waiting.delete(look);
        resolve(event);
      };
      const look = (event: XEvent) => {
        if (isWanted(event)) settle(event);
      };
      const timer = setTimeout(() => settle(null), timeoutMs);
      this.#waiting.add(look);
    });
  }

  #tell(event: XEvent): void {
    for (const listener of [...this.#waiting]) listener(event);
  }
}
