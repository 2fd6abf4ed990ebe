/*
 * Each case feeds a fresh watch a run of readings and compares only the changes it reports, so a
 * reading that leaves the display alone must add nothing. The second test follows the callback
 * that gives the wait up, on both sides of its limit.
 */
import { expect, test, vi } from 'vitest';
import { NetworkCatchUpWatch } from './network-catch-up.ts';

/** [milliseconds of waiting, seconds of sound that wait, the transcript is paused] → what is shown, if it changes */
test.each<[string, [wait: number, backlog: number, paused?: boolean][], (string | null)[]]>([
  [
    'a short wait is nobody’s business',
    [
      [2900, 3],
      [0, 2],
    ],
    [],
  ],
  [
    'a long one is shown, then how much is left',
    [
      [3000, 3],
      [14_000, 14],
      [14_400, 14.2],
      [0, 13],
      [0, 0.4],
    ],
    ['waits 3', 'waits 14', '13', null],
  ],
  [
    'a pause takes it away',
    [
      [3000, 3],
      [4000, 4, true],
      [5000, 5, true],
    ],
    ['waits 3', null],
  ],
])('%s', (_, seconds, expected) => {
  const watch = new NetworkCatchUpWatch();
  // An empty array drops out of the result, while a wrapped null stays as "nothing shown". After
  // 14 s, a backlog of 14.2 rounds to 14 again and adds no entry.
  const shown = seconds.flatMap(([networkWaitMs, nativeBacklogSeconds, isPaused = false]) => {
    const metrics = { networkWaitMs, nativeBacklogSeconds, queuedSeconds: 0 };
    if (!watch.update(metrics, isPaused, vi.fn())) return [];
    const now = watch.shown;
    return [now && `${now.waiting ? 'waits ' : ''}${now.backlogSeconds}`];
  });
  expect(shown).toEqual(expected);
});

test('with ten minutes of sound waiting, the wait is given up', () => {
  const watch = new NetworkCatchUpWatch();
  const giveUp = vi.fn();
  const update = (nativeBacklogSeconds: number, networkWaitMs = 9000) =>
    watch.update({ networkWaitMs, nativeBacklogSeconds, queuedSeconds: 1 }, false, giveUp);
  // With the queued second this makes 600, and the limit must be exceeded.
  update(599);
  // Far more sound, but no wait on the network.
  update(700, 0);
  expect(giveUp).not.toHaveBeenCalled();
  update(600);
  expect(giveUp).toHaveBeenCalledOnce();
});
