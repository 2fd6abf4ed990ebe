/*
 * Drives a draft with fake timers and a save that can be swapped, to check when a text is written
 * and in what order. The tests build their draft with `open`, set `answer` to decide how a save
 * ends, and read `stored` for what got through.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { KeywordDraft } from './keyword-draft.ts';

let stored: string[];
let answer: () => Promise<boolean>;
const open = () =>
  new KeywordDraft({
    // Looks `answer` up at each call, so a test can change the outcome between two saves of one
    // draft.
    save: async (text) => {
      const isSaved = await answer();
      if (isSaved) stored.push(text);
      return isSaved;
    },
    onSaved: () => {},
  });

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  stored = [];
  answer = async () => true;
});
afterEach(() => vi.useRealTimers());

test('a pause in typing saves once, and so does leaving before it', async () => {
  const draft = open();
  draft.change('a');
  await vi.advanceTimersByTimeAsync(900);
  draft.change('ab');
  // The second key restarted the wait: 999 ms after it nothing is stored, one more makes 1000.
  await vi.advanceTimersByTimeAsync(999);
  expect(stored).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  expect([stored, draft.getText()]).toEqual([['ab'], null]);

  draft.change('abc');
  expect(await draft.flush()).toBe(true);
  // Outlasts the timer that `flush` cleared; otherwise 'abc' would be stored twice.
  await vi.advanceTimersByTimeAsync(2000);
  expect(stored).toEqual(['ab', 'abc']);
});

test('an older text never lands after a newer one, and one that was refused stays until it is saved', async () => {
  const draft = open();
  const slow = Promise.withResolvers<boolean>();
  answer = () => slow.promise;
  draft.change('old');
  const first = draft.flush();
  // Lets the first save start and take 'old'; without this it would read 'new'.
  await vi.advanceTimersByTimeAsync(0);
  draft.change('new');
  const second = draft.flush();
  answer = async () => true;
  slow.resolve(true);
  await Promise.all([first, second]);
  expect(stored).toEqual(['old', 'new']);

  answer = async () => false;
  draft.change('refused');
  expect(await draft.flush()).toBe(false);
  expect(draft.getText()).toBe('refused');
  answer = async () => true;
  expect(await draft.flush()).toBe(true);
  expect([stored.at(-1), draft.getText()]).toEqual(['refused', null]);
});
