/*
 * Tests the delayed saving and deleting of slide comments against an in-memory store whose speed
 * and failures can be set. Fake timers drive both the pause after typing and the length of a
 * write, so each step happens at a known moment.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SlideComment } from '#shared/notes/slide-annotations.ts';
import { SlideCommentEdits } from './slide-comment-edits.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function createEdits() {
  const stored = new Map([
    ['one', ''],
    ['two', ''],
  ]);
  const store = { isFull: false, delay: 0 };
  const write = async (change: () => void) => {
    // Read before the wait: whether a write fails is settled when it starts, even if the store
    // changes meanwhile.
    const { isFull } = store;
    await new Promise((resolve) => setTimeout(resolve, store.delay));
    if (isFull) throw new Error('disk is full');
    change();
  };
  const needs = {
    save: (_: string, id: string, text: string) => write(() => stored.set(id, text)),
    remove: (_: string, id: string) => write(() => stored.delete(id)),
    onSaveFailure: vi.fn(),
    onRemoveFailure: vi.fn(),
    onSaved: vi.fn(),
  };
  const edits = new SlideCommentEdits<string>(needs);
  // Stored rows pass through `applyTo`, so this is what a page would show, as opposed to what
  // `stored` holds.
  const shown = () => {
    const rows = [...stored].map(([id, text]): SlideComment => ({ id, text, slideIndex: 1, x: 0, y: 0 }));
    return Object.fromEntries(edits.applyTo(rows).map(({ id, text }) => [id, text]));
  };
  return { edits, store, stored, needs, shown };
}

test('what is typed shows at once and is saved after a pause, also what comes during a save', async () => {
  const { edits, store, stored, shown } = createEdits();
  // The first save starts at 800 ms and lands at 1800. The second text, typed at 900, has its
  // timer fire at 1700, waits for the running save, and lands at 2800. The checks fall at 1900 and
  // 3900.
  store.delay = 1000;
  edits.type('note', 'one', 'Exam');
  expect(shown()).toEqual({ one: 'Exam', two: '' });
  await vi.advanceTimersByTimeAsync(900);
  edits.type('note', 'one', 'Exam?');
  await vi.advanceTimersByTimeAsync(1000);
  expect(stored.get('one')).toBe('Exam');
  expect(shown().one).toBe('Exam?');
  await vi.advanceTimersByTimeAsync(2000);
  expect(stored.get('one')).toBe('Exam?');
  expect(edits.unsaved).toEqual([]);
});

test('a text that cannot be saved is kept for the next try, and a comment that cannot be deleted comes back', async () => {
  const { edits, store, stored, needs, shown } = createEdits();
  store.isFull = true;
  edits.type('note', 'one', 'Exam');
  edits.type('note', 'two', 'Roots');
  await vi.runAllTimersAsync();
  expect(needs.onSaveFailure).toHaveBeenCalledTimes(2);
  const removing = edits.remove('note', 'two');
  expect(shown()).toEqual({ one: 'Exam' });
  // Enough for the failing delete, but not for the 800 ms timer that starts when the text is put
  // back; `flushAll` saves it below.
  await vi.advanceTimersByTimeAsync(0);
  await removing;
  expect(needs.onRemoveFailure).toHaveBeenCalledOnce();
  expect(shown()).toEqual({ one: 'Exam', two: 'Roots' });

  store.isFull = false;
  const flushed = edits.flushAll();
  await vi.runAllTimersAsync();
  await flushed;
  expect(Object.fromEntries(stored)).toEqual({ one: 'Exam', two: 'Roots' });
});
