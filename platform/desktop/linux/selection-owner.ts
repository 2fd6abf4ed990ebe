import type { XEvent } from 'x11';
import type { SelectionReader } from './selection-reader.ts';
import { eventMask, type X11 } from './x11.ts';

/** Larger content goes in parts of this size: one request has room for 256 KiB. */
const PART_BYTES = 200 * 1024;
/** For a reader that stopped in the middle. */
const NEXT_PART_MS = 10_000;
/** Clipboard managers copy everything at this moment; quitting doesn't wait for longer. */
const SAVING_MS = 1500;

const UTF8_TEXT = 'UTF8_STRING';
/** Names under which programs ask for the same text. */
const SAME_TEXT = ['text/plain;charset=utf-8', 'text/plain', 'TEXT'];
const LATIN1_TEXT = 'STRING';

const DELETED = 1;

/** Gives the clipboard's content to whoever pastes: on X the owner keeps it and answers each time. */
export class SelectionOwner {
  readonly #x: X11;
  readonly #reader: SelectionReader;
  #content: ReadonlyMap<string, Uint8Array> | null = null;
  #since = 0;

  constructor(x: X11, reader: SelectionReader) {
    this.#x = x;
    this.#reader = reader;
    x.onEvent((event) => {
      if (event.owner !== reader.window) return;
      if (event.name === 'SelectionClear') this.#content = null;
      if (event.name === 'SelectionRequest') void this.#answer(event);
    });
  }

  /** Null while another program owns the clipboard. */
  get content(): ReadonlyMap<string, Uint8Array> | null {
    return this.#content;
  }

  async own(content: ReadonlyMap<string, Uint8Array>): Promise<void> {
    const clipboard = await this.#x.atom('CLIPBOARD');
    this.#since = await this.#reader.time();
    this.#x.client.SetSelectionOwner(this.#reader.window, clipboard, this.#since);
    this.#content = content;
    const owner = await this.#x.ask<number>((answer) => this.#x.client.GetSelectionOwner(clipboard, answer));
    if (owner === this.#reader.window) return;
    this.#content = null;
    throw new Error('The clipboard could not be written');
  }

  async clear(): Promise<void> {
    this.#content = null;
    this.#x.client.SetSelectionOwner(0, await this.#x.atom('CLIPBOARD'), 0);
  }

  async close(): Promise<void> {
    if (!this.#content) return;
    const manager = await this.#x.atom('CLIPBOARD_MANAGER');
    const owner = await this.#x.ask<number>((answer) => this.#x.client.GetSelectionOwner(manager, answer));
    if (owner) await this.#reader.ask('CLIPBOARD_MANAGER', 'SAVE_TARGETS', SAVING_MS);
    this.#content = null;
  }

  async #answer(request: XEvent): Promise<void> {
    const { requestor = 0, selection = 0, target = 0, time = 0 } = request;
    // Very old programs name no property and expect the answer in one named like the format.
    const property = request.property || target;
    const written = await this.#write(requestor, target, property);
    this.#x.client.SendEvent(requestor, 0, 0, {
      name: 'SelectionNotify',
      time,
      requestor,
      selection,
      target,
      property: written ? property : 0,
    });
  }

  async #write(requestor: number, target: number, property: number): Promise<boolean> {
    const format = await this.#x.atomName(target);
    const content = this.#content;
    if (!content) return false;
    if (format === 'MULTIPLE') return this.#writeSeveral(requestor, property);
    if (format === 'TIMESTAMP') {
      return this.#change(requestor, property, await this.#x.atom('INTEGER'), 32, [this.#since]);
    }
    if (format === 'TARGETS') {
      const names = ['TARGETS', 'MULTIPLE', 'TIMESTAMP', ...content.keys()];
      if (content.has(UTF8_TEXT)) names.push(...SAME_TEXT, LATIN1_TEXT);
      const atoms = await Promise.all([...new Set(names)].map((name) => this.#x.atom(name)));
      return this.#change(requestor, property, await this.#x.atom('ATOM'), 32, atoms);
    }
    const bytes = bytesOf(content, format);
    if (!bytes) return false;
    const type = format === 'TEXT' ? await this.#x.atom(UTF8_TEXT) : target;
    if (bytes.length <= PART_BYTES) return this.#change(requestor, property, type, 8, bytes);
    return this.#writeInParts(requestor, property, type, bytes);
  }

  #change(window: number, property: number, type: number, format: number, data: Buffer | number[]): boolean {
    this.#x.client.ChangeProperty(0, window, property, type, format, data);
    return true;
  }

  /** The property holds pairs of format and property; those that can't be given are marked. */
  async #writeSeveral(requestor: number, property: number): Promise<boolean> {
    const name = await this.#x.atomName(property);
    const pairs = await this.#x.numbers(requestor, name);
    for (let at = 0; at + 1 < pairs.length; at += 2) {
      const [target = 0, place = 0] = [pairs[at], pairs[at + 1]];
      if (!(await this.#write(requestor, target, place))) pairs[at + 1] = 0;
    }
    return this.#change(requestor, property, await this.#x.atom('ATOM_PAIR'), 32, pairs);
  }

  /** The reader asks for each next part by deleting the one before; an empty one ends it. */
  async #writeInParts(window: number, property: number, type: number, bytes: Buffer): Promise<boolean> {
    const incremental = await this.#x.atom('INCR');
    let sent = 0;
    const stop = () => {
      clearTimeout(timer);
      stopWatching();
    };
    const stopWatching = this.#x.watch(window, eventMask.PropertyChange, (event) => {
      if (event.name !== 'PropertyNotify' || event.atom !== property || event.state !== DELETED) return;
      const part = bytes.subarray(sent, sent + PART_BYTES);
      sent += part.length;
      this.#change(window, property, type, 8, part);
      if (part.length === 0) stop();
      else timer.refresh();
    });
    const timer = setTimeout(stop, NEXT_PART_MS).unref();
    return this.#change(window, property, incremental, 32, [bytes.length]);
  }
}

function bytesOf(content: ReadonlyMap<string, Uint8Array>, format: string): Buffer | null {
  const exact = content.get(format);
  if (exact) return Buffer.from(exact.buffer, exact.byteOffset, exact.byteLength);
  const text = content.get(UTF8_TEXT);
  if (!text) return null;
  if (SAME_TEXT.includes(format)) return Buffer.from(text);
  if (format !== LATIN1_TEXT) return null;
  return Buffer.from(
    Buffer.from(text)
      .toString('utf8')
      .replace(/[^\0-\xff]/gu, '?'),
    'latin1',
  );
}
