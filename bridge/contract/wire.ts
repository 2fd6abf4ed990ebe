/**
 * How messages cross the WebSocket between a window and the core. A message is packed into parts: its head, and
 * each large byte array by itself. The first frame tells the sizes of the parts; their bytes follow in frames small
 * enough that neither side is ever busy with one for long.
 */
import { Packr, RESET_BUFFER_MODE } from 'msgpackr';

export type ClientMessage = [call: number, operation: string, args: unknown[]];

/** Runs an operation on account data in a named account (null: the device's own store): `[accountId, operation, args]`. */
export const ACCOUNT_CALL = 'accounts:invoke';

export interface Failure {
  name: string;
  message: string;
  code?: string | number;
}

export type ServerMessage =
  | { kind: 'answer'; call: number; result: unknown }
  | { kind: 'failure'; call: number; failure: Failure }
  | { kind: 'event'; event: string; payload: unknown };

type Path = (string | number)[];

const FRAME_BYTES = 512 * 1024;
/** Smaller arrays are copied into the head. */
const PART_BYTES = 64 * 1024;
/** Beyond it a message is taken for garbage: a whole day of recorded audio is smaller. */
const MESSAGE_BYTES = 4 * 1024 ** 3;

/**
 * Rows of a list name their columns once: half the bytes, and several times faster to read. Short texts travel as one,
 * which a page takes apart in a fifth of the time that it needs to read them one by one.
 */
const codec = new Packr({ useRecords: true, bundleStrings: true, copyBuffers: true });

/** A copy of the value without its large byte arrays, which go to `parts` with their places; the value stays as it is. */
function withoutLargeBytes(value: unknown, path: Path, places: Path[], parts: Uint8Array[]): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Uint8Array || value instanceof ArrayBuffer) {
    if (value.byteLength < PART_BYTES) return value;
    places.push([...path]);
    parts.push(value instanceof Uint8Array ? value : new Uint8Array(value));
    return null;
  }
  if (Array.isArray(value)) {
    let copy: unknown[] | null = null;
    for (let index = 0; index < value.length; index++) {
      path.push(index);
      const light = withoutLargeBytes(value[index], path, places, parts);
      path.pop();
      if (light === value[index]) continue;
      copy ??= [...value];
      copy[index] = light;
    }
    return copy ?? value;
  }
  const prototype = Object.getPrototypeOf(value);
  if (prototype !== Object.prototype && prototype !== null) return value;
  const record = value as Record<string, unknown>;
  let copy: Record<string, unknown> | null = null;
  for (const key in record) {
    if (typeof record[key] !== 'object' || record[key] === null) continue;
    path.push(key);
    const light = withoutLargeBytes(record[key], path, places, parts);
    path.pop();
    if (light === record[key]) continue;
    copy ??= { ...record };
    copy[key] = light;
  }
  return copy ?? value;
}

function putBack(message: unknown, place: Path, bytes: Uint8Array): void {
  let target = message as Record<string | number, unknown>;
  for (const [index, step] of place.entries()) {
    // Also keeps a step like "__proto__" inside the message.
    if (!Object.hasOwn(target, step)) throw new Error('Unreadable message');
    if (index === place.length - 1) target[step] = bytes;
    else target = target[step] as Record<string | number, unknown>;
  }
}

/**
 * New memory takes longer to get than a message takes to pack or to read. So heads up to this size go through the same
 * memory again and again.
 */
const KEPT_HEAD_BYTES = 16 * 1024 * 1024;

/** Empty while the frames of a large head are leaving. */
let keptMemory: Uint8Array = new Uint8Array();

/** The next message is packed into the same memory, so a head that leaves in several frames moves out. */
function moveOut(head: Uint8Array): Uint8Array {
  if (head.length > KEPT_HEAD_BYTES) {
    // So large a memory is left to this message, and the next one begins with a small one.
    // biome-ignore lint/correctness/useHookAtTopLevel: no hook of React.
    codec.useBuffer(Uint8Array.prototype.slice.call(head, 0, 8192));
    return head;
  }
  const memory = keptMemory.length < head.length ? new Uint8Array(head.length) : keptMemory;
  keptMemory = new Uint8Array();
  memory.set(head);
  return memory.subarray(0, head.length);
}

/**
 * A frame is good until the next one is asked for. Large arrays are cut, not copied: don't change them before the last
 * frame has left.
 */
export function* framesOf(message: unknown): Generator<Uint8Array> {
  const places: Path[] = [];
  const large: Uint8Array[] = [];
  const light = withoutLargeBytes(message, [], places, large);
  const packed: Uint8Array = codec.pack([light, places], RESET_BUFFER_MODE);

  const headFits = packed.length <= FRAME_BYTES;
  const head = headFits ? packed : moveOut(packed);
  const parts = [head, ...large];
  const first = new Uint8Array(4 + 8 * parts.length + (headFits ? head.length : 0));
  const table = new DataView(first.buffer);
  table.setUint32(0, parts.length);
  for (const [index, part] of parts.entries()) table.setFloat64(4 + 8 * index, part.length);
  if (headFits) first.set(head, 4 + 8 * parts.length);
  yield first;

  for (const part of headFits ? large : parts) {
    for (let start = 0; start < part.length; start += FRAME_BYTES) {
      yield part.subarray(start, start + FRAME_BYTES);
    }
  }
  if (!headFits && head.length <= KEPT_HEAD_BYTES) keptMemory = new Uint8Array(head.buffer);
}

/** Puts the frames of one direction together again. Throws on anything that `framesOf` didn't make. */
export class MessageReader {
  /** Nothing refers to a head once it was read. */
  #keptHead = new Uint8Array();
  #parts: Uint8Array[] = [];
  #part = 0;
  #filled = 0;

  /** The message that this frame completes, if it does. */
  read(frame: Uint8Array): { message: unknown } | null {
    let rest = frame;
    if (this.#parts.length === 0) {
      const table = new DataView(frame.buffer, frame.byteOffset, frame.byteLength);
      const count = table.getUint32(0);
      const sizes = Array.from({ length: Math.min(count, frame.length) }, (_, i) =>
        table.getFloat64(4 + 8 * i),
      );
      const total = sizes.reduce((sum, size) => sum + size, 0);
      if (
        count === 0 ||
        !sizes.every((size) => Number.isInteger(size) && size >= 0) ||
        total > MESSAGE_BYTES
      ) {
        throw new Error('Unreadable message');
      }
      rest = frame.subarray(4 + 8 * count);
      // Nearly every message is one frame, which then needs no copy.
      if (count === 1 && sizes[0] === rest.length) return this.#unpack([rest]);
      const [headSize = 0, ...others] = sizes;
      this.#parts = [this.#headOf(headSize), ...others.map((size) => new Uint8Array(size))];
      this.#part = 0;
      this.#filled = 0;
    }
    while (rest.length > 0) {
      const part = this.#parts[this.#part];
      if (!part) throw new Error('Unreadable message');
      const piece = rest.subarray(0, part.length - this.#filled);
      part.set(piece, this.#filled);
      this.#filled += piece.length;
      rest = rest.subarray(piece.length);
      if (this.#filled === part.length) {
        this.#part++;
        this.#filled = 0;
      }
    }
    if (this.#part < this.#parts.length) return null;
    const parts = this.#parts;
    this.#parts = [];
    return this.#unpack(parts);
  }

  #headOf(size: number): Uint8Array {
    if (size > KEPT_HEAD_BYTES) return new Uint8Array(size);
    if (size > this.#keptHead.length) this.#keptHead = new Uint8Array(size);
    return this.#keptHead.subarray(0, size);
  }

  #unpack(parts: Uint8Array[]): { message: unknown } {
    const [message, places] = codec.unpack(parts[0] as Uint8Array) as [unknown, Path[]];
    for (const [index, place] of places.entries()) putBack(message, place, parts[index + 1] as Uint8Array);
    return { message };
  }
}
