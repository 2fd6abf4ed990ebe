/*
 * Sends messages through `framesOf` and a `MessageReader` in memory, without a socket, and
 * compares what arrives. `cross` does one whole round trip; the interleaving test drives several
 * generators by hand, since all of them pack with one shared codec and its memory. Malformed
 * frames go straight to a reader.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { type ClientMessage, framesOf, MessageReader } from './wire.ts';

/**
 * 251 doesn't divide the frame size: 524288 % 251 is 200, so swapped or shifted frames change the
 * digest.
 */
const bytes = (length: number) => Uint8Array.from({ length }, (_, index) => index % 251);

/** Comparing megabytes element by element takes seconds. */
function withDigests(value: unknown): unknown {
  if (value instanceof Uint8Array) return `${value.length}:${createHash('sha1').update(value).digest('hex')}`;
  if (Array.isArray(value)) return value.map(withDigests);
  if (value?.constructor !== Object) return value;
  return Object.fromEntries(Object.entries(value).map(([key, one]) => [key, withDigests(one)]));
}

function cross(args: unknown[]): unknown {
  const reader = new MessageReader();
  const message: ClientMessage = [1, 'notes:keep', args];
  let result: { message: unknown } | null = null;
  for (const frame of framesOf(message)) {
    // Only the last frame may complete the message.
    expect(result).toBeNull();
    expect(frame.length).toBeLessThan(1.1 * 1024 * 1024);
    result = reader.read(Uint8Array.from(frame));
  }
  return (result?.message as ClientMessage | undefined)?.[2];
}

test('values cross unchanged, whatever their size', () => {
  const cases: unknown[][] = [
    [],
    [undefined, null, '', 0, -1.5, 2 ** 45, true, 'Übung 한국어 🎙'],
    [{ absent: undefined, empty: null, nested: [{ time: new Date(5) }] }],
    [bytes(10), { data: bytes(64 * 1024), more: [bytes(3_000_000), 'after', bytes(1024 * 1024)] }],
    // A long transcript: the head itself needs several frames.
    [{ text: 'word '.repeat(700_000), audio: bytes(70_000) }],
  ];
  for (const args of cases) expect(withDigests(cross(args))).toStrictEqual(withDigests(args));
});

test('others may be sent between the frames of a long text', () => {
  const texts = ['a'.repeat(3e6), 'b'.repeat(1.7e7), 'c'.repeat(1e6)];
  const sendings = texts.map((text) => ({ frames: framesOf([1, 'x', [text]]), reader: new MessageReader() }));
  const arrived = new Set<unknown>();
  // The longest text needs 34 frames, its table and 33 pieces, so 50 rounds drain every generator.
  for (let round = 0; round < 50; round++) {
    for (const { frames, reader } of sendings) {
      const { value } = frames.next();
      const result = value && reader.read(value.slice());
      if (result) arrived.add((result.message as ClientMessage)[2][0]);
      // Packs into the shared memory between two frames, which would overwrite a long head that
      // hadn't moved out.
      cross(['small']);
    }
  }
  expect(texts.filter((text) => !arrived.has(text)).length).toBe(0);
});

test('packing leaves the sender’s own value alone', () => {
  const data = bytes(100_000);
  const value = { list: [{ data }] };
  cross([value]);
  expect(value.list[0]?.data).toBe(data);
});

test('frames that are no message are refused', () => {
  for (const frame of [
    [],
    [0, 0, 0, 0],
    [0, 0, 0, 1, 0x7f, 0xf0, 0, 0, 0, 0, 0, 0],
    [255, 255, 255, 255, 1],
  ]) {
    // In turn: no room for a count, no parts, an infinite size, and a count whose table runs past
    // the frame.
    expect(() => new MessageReader().read(Uint8Array.from(frame))).toThrow();
  }
});
