/*
 * Counts how often StaleReads lets a query be read again, with a real QueryClient and a clock that
 * the tests move by hand. showNote() builds the cache, a StaleReads on it and one subscribed query
 * whose function counts its calls; the last test builds its own with a readNotes. Each test first
 * lets the read at subscribing end, so counts start at 1, then tells of writes, saves or changes
 * and moves the clock to see which reads follow.
 */
import { QueryClient, QueryObserver } from '@tanstack/react-query';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopSyncStoreChange } from '#bridge/contract/desktop-sync.ts';
import { StaleReads } from './stale-reads.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Has to equal STORE_CHANGE_DEBOUNCE_MS: the tests step just below it or exactly onto it.
 */
const PAUSE_MS = 300;
const written = (change: Partial<DesktopSyncStoreChange>): DesktopSyncStoreChange => ({
  accountId: null,
  tables: ['lecture_notes'],
  ...change,
});

/** A screen that shows one note of an account, with a read that takes as long as is said. */
function showNote(accountId: string | null | undefined) {
  // With an endless staleTime nothing grows old by itself, so a further read can only come from
  // StaleReads.
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } });
  const stale = new StaleReads(client.getQueryCache());
  const screen = { reads: 0, takes: 0, answers: () => screen.reads as unknown };
  const queryKey = ['note', 'a'];
  const observer = new QueryObserver(client, {
    queryKey,
    queryFn: async () => {
      screen.reads++;
      // Even with 0 the answer waits for a timer, so a read ends only when a test moves the clock.
      await new Promise((resolve) => setTimeout(resolve, screen.takes));
      return screen.answers();
    },
    meta: { accountId, tables: ['lecture_notes', 'channels'], noteId: 'a', parts: ['summary'] },
  });
  // Subscribing starts the first read and makes the query active; StaleReads skips queries that
  // aren't.
  const close = observer.subscribe(() => {});
  const query = observer.getCurrentQuery();
  // The order is that of a real save: the answer is in the cache before answered() decides whether
  // a read that is due can be dropped.
  const save = (answer: unknown) => {
    client.setQueryData(queryKey, answer);
    stale.answered(query);
  };
  return { stale, screen, save, close, query };
}

// The last column is how many reads the write brings. A list of other notes rules the query out
// only for the tables of notes, so a write that also names 'channels' counts even with noteIds
// ['b']. An accountId of null matches null alone, while undefined matches any account.
test.each<[string, Partial<DesktopSyncStoreChange>, string | null | undefined, number]>([
  ['the note', { noteIds: ['b', 'a'] }, null, 1],
  ['another note', { noteIds: ['b'] }, null, 0],
  ['any note', {}, null, 1],
  ['who may see it, beside another note', { tables: ['lecture_notes', 'channels'], noteIds: ['b'] }, null, 1],
  ['another table', { tables: ['folders'], noteIds: [] }, null, 0],
  ['another account', { accountId: 'anna' }, null, 0],
  ['whichever account is selected', { accountId: 'anna' }, undefined, 1],
])('after a write to %s it is read again as it should', async (_name, change, account, times) => {
  const { stale, screen } = showNote(account);
  await vi.runAllTimersAsync();
  // A burst of writes is one.
  for (let count = 0; count < 4; count++) {
    stale.hear(written(change));
    // One millisecond short of the pause, so each write starts the wait anew: four rounds take
    // 1196 ms, still below the longest wait of 3000 ms.
    await vi.advanceTimersByTimeAsync(PAUSE_MS - 1);
  }
  expect(screen.reads).toBe(1);
  await vi.runAllTimersAsync();
  expect(screen.reads).toBe(1 + times);
});

test('writes during a read bring exactly one more, after it', async () => {
  const { stale, screen } = showNote(null);
  await vi.runAllTimersAsync();
  // The second read starts at 300 ms and ends at 5300 ms, so the other nine writes all fall into
  // it. They join in a single third read, 300 ms after its end.
  screen.takes = 5000;
  for (let count = 0; count < 10; count++) {
    stale.hear(written({}));
    await vi.advanceTimersByTimeAsync(PAUSE_MS);
  }
  expect(screen.reads).toBe(2);
  await vi.runAllTimersAsync();
  expect(screen.reads).toBe(3);
});

test('writes that never pause are read now and then', async () => {
  const { stale, screen } = showNote(null);
  await vi.runAllTimersAsync();
  // Writes 100 ms apart never leave a pause of 300 ms in these 10 seconds. The longest wait of
  // 3000 ms then decides, which gives reads at 3000, 6000 and 9000 ms.
  for (let count = 0; count < 100; count++) {
    stale.hear(written({}));
    await vi.advanceTimersByTimeAsync(100);
  }
  expect(screen.reads).toBe(1 + 3);
});

test('a save is not read again, unless somebody else wrote too', async () => {
  const { stale, screen, save, query } = showNote(null);
  await vi.runAllTimersAsync();
  // An own write leaves a read due that isn't certain, and the save that follows takes it away.
  stale.hear(written({ isOwn: true }));
  save('saved');
  await vi.runAllTimersAsync();
  expect([screen.reads, query.state.data]).toEqual([1, 'saved']);

  // Once somebody else's write has made the read certain, neither the own write nor the save after
  // it can undo that.
  stale.hear(written({}));
  stale.hear(written({ isOwn: true }));
  save('saved again');
  await vi.runAllTimersAsync();
  expect(screen.reads).toBe(2);

  // An older answer that is still on its way doesn't take the place of the newer one.
  screen.takes = 1000;
  screen.answers = () => 'as it was before';
  stale.hear(written({}));
  await vi.advanceTimersByTimeAsync(PAUSE_MS);
  // The third read is under way here. The save cancels it and makes a fourth one due, which starts
  // 300 ms later and takes 1000 ms, so 'newest' stays until that has ended.
  stale.hear(written({ isOwn: true }));
  save('newest');
  screen.answers = () => 'as it is now';
  await vi.advanceTimersByTimeAsync(PAUSE_MS);
  expect(query.state.data).toBe('newest');
  await vi.runAllTimersAsync();
  expect([screen.reads, query.state.data]).toEqual([4, 'as it is now']);
});

test('what a screen here has changed is read at once, and only once', async () => {
  const { stale, screen } = showNote(null);
  await vi.runAllTimersAsync();
  // None of these three fits the query: the part isn't among its parts, the note is another, the
  // account is another.
  stale.changedHere('slides', 'a', null);
  stale.changedHere('summary', 'b', null);
  stale.changedHere('summary', 'a', 'anna');
  expect(screen.reads).toBe(1);
  // The core tells of the write before it answers.
  stale.hear(written({ isOwn: true }));
  stale.changedHere('summary', 'a', null);
  // No time passes, only promises settle: the read doesn't wait for the pause. The one due from
  // the own write was dropped, so none follows later.
  await vi.advanceTimersByTimeAsync(0);
  expect(screen.reads).toBe(2);
  await vi.runAllTimersAsync();
  expect(screen.reads).toBe(2);

  screen.takes = 1000;
  for (let count = 0; count < 3; count++) {
    // The first change starts the third read at once. The other two come while it runs and share
    // the fourth, after its end.
    stale.changedHere('summary', 'a', undefined);
    await vi.advanceTimersByTimeAsync(10);
  }
  await vi.runAllTimersAsync();
  expect(screen.reads).toBe(4);
});

test('what nobody shows is read when it is shown again', async () => {
  const { stale, screen, close, query } = showNote(null);
  await vi.runAllTimersAsync();
  close();
  stale.hear(written({}));
  // The pause ends with no subscriber, so nothing is read; the query only stays marked as stale.
  await vi.advanceTimersByTimeAsync(PAUSE_MS * 2);
  expect([screen.reads, query.isStale()]).toEqual([1, true]);
});

test('of a long list only the notes that were written are read, while nothing else was', async () => {
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } });
  const stale = new StaleReads(client.getQueryCache());
  const asked: string[] = [];
  const observer = new QueryObserver(client, {
    queryKey: ['list'],
    queryFn: async () => {
      asked.push('all');
      return ['list'];
    },
    meta: {
      accountId: null,
      tables: ['lecture_notes', 'note_components', 'folders'],
      // Answers a function that is given the held list and returns the new one, so the order in
      // which notes were asked for shows in the data.
      readNotes: async (noteIds) => {
        asked.push(noteIds.join());
        return (held) => [...(held as string[]), ...noteIds];
      },
    },
  });
  observer.subscribe(() => {});
  await vi.runAllTimersAsync();
  const hear = async (...changes: Partial<DesktopSyncStoreChange>[]) => {
    for (const change of changes) stale.hear(written(change));
    await vi.runAllTimersAsync();
  };
  // Both writes fall into one pause and name only notes, so their ids are joined, the later
  // write's first: 'b,a'.
  await hear({ noteIds: ['a'] }, { tables: ['lecture_notes', 'note_components'], noteIds: ['b'] });
  expect(observer.getCurrentResult().data).toEqual(['list', 'b', 'a']);
  // A watched table that isn't one of notes makes the ids too little to go by, and the whole list
  // is read.
  await hear({ noteIds: ['a'] }, { tables: ['folders'], noteIds: [] });
  // Without noteIds the write may be about any note, so this too reads the whole list.
  await hear({});
  expect(asked).toEqual(['all', 'b,a', 'all', 'all']);
});
