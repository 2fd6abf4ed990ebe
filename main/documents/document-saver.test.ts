/*
 * Tests when a document's text is written, with fake timers in place of real waiting. `type`
 * changes the shared `text` and schedules a save; the writer given to the saver notes the text in
 * `written` or throws `failure`, which a test sets to steer it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RichTextValue } from '#shared/rich-text/value.ts';
import { SAVE_AT_LATEST_MS, SAVE_QUIET_MS, SAVE_RETRY_MS } from './constants.ts';
import { DocumentSaver } from './document-saver.ts';

let text: string;
let written: string[];
let failure: Error | null;
let failures: number;
let saver: DocumentSaver;

const value = (): RichTextValue => [{ type: 'p', children: [{ text }] }];
const type = (letters: string) => {
  text += letters;
  saver.schedule();
};

beforeEach(() => {
  vi.useFakeTimers();
  // Reset before the saver is made: its constructor reads the text and takes it for what is
  // stored.
  [text, written, failure, failures] = ['', [], null, 0];
  saver = new DocumentSaver({
    read: value,
    async write() {
      if (failure) throw failure;
      written.push(text);
    },
    onFailed: () => void failures++,
    mayWorkLater: ({ message }: Error) => message !== 'gone',
  } as never);
});
afterEach(() => void vi.useRealTimers());

test('a text is stored once the typing rests, or every half second of it', async () => {
  type('a');
  await vi.advanceTimersByTimeAsync(100);
  type('b');
  // `b` came at 100 and moved the save from 300 to 400; this step ends at 399.
  await vi.advanceTimersByTimeAsync(SAVE_QUIET_MS - 1);
  expect(written).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect([written, saver.isUnsaved]).toEqual([['ab'], false]);

  // Scheduled without a change: the content equals the stored one, so nothing is written.
  saver.schedule();
  await vi.advanceTimersByTimeAsync(SAVE_QUIET_MS);
  expect(written).toHaveLength(1);

  // Letters at 0, 100, 200, 300 and 400 leave no quiet of 300, yet the save is due at 500.
  for (let time = 0; time < SAVE_AT_LATEST_MS; time += 100) {
    type('.');
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(written).toHaveLength(2);
});

test('a save that fails is tried again, unless the note is gone', async () => {
  failure = new Error('disk full');
  type('a');
  await vi.advanceTimersByTimeAsync(SAVE_QUIET_MS);
  expect([failures, saver.isUnsaved]).toEqual([1, true]);
  failure = null;
  await vi.advanceTimersByTimeAsync(SAVE_RETRY_MS);
  expect([written, saver.isUnsaved]).toEqual([['a'], false]);

  failure = new Error('gone');
  type('b');
  // Long enough for a retry, which would raise the failures to 3; `mayWorkLater` has ruled it out.
  await vi.advanceTimersByTimeAsync(SAVE_QUIET_MS + SAVE_RETRY_MS);
  expect([failures, saver.isUnsaved]).toEqual([2, true]);
  failure = null;
  saver.resume();
  await vi.advanceTimersByTimeAsync(SAVE_QUIET_MS);
  expect(written).toEqual(['a', 'ab']);
});
