/*
 * Types into the title editor on a fake clock and checks its 800 ms limit.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TitleEditing } from './title-editing.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a title is saved while its keys come faster than any timer ends', () => {
  const saved: unknown[] = [];
  const client = {
    update: async (_id: string, { title }: { title?: string | null }) => void saved.push(title),
    beginTitleEditing: async () => 'session',
    endTitleEditing: async () => {},
  };
  const editing = new TitleEditing(() => {});
  for (let text = 'a'; text.length <= 100; text += 'a') {
    editing.type(client as never, 'note', text);
    // The clock goes on, but no timer gets its turn.
    vi.setSystemTime(Date.now() + 20);
  }
  // Keys come 20 ms apart: the 41st is 800 ms after the first and saves; the 42nd starts a new
  // span, which the 82nd ends.
  expect(saved).toEqual(['a'.repeat(41), 'a'.repeat(82)]);
});
