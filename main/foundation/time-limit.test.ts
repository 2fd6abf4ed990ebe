/*
 * Runs a fulfilled, a rejected and a never-ending promise side by side; only the last one meets
 * its limit, after 10 ms.
 */
import { expect, test } from 'vitest';
import { settleWithTimeout } from './time-limit.ts';

test('an operation that failed has settled too; one that hangs has not', async () => {
  const answers = await Promise.all([
    settleWithTimeout(Promise.resolve(false), 1_000),
    settleWithTimeout(Promise.reject(new Error('no')), 1_000),
    settleWithTimeout(new Promise(() => {}), 10),
  ]);
  expect(answers).toEqual(['settled', 'settled', 'timed-out']);
});
