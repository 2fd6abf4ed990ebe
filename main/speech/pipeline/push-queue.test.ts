/*
 * Keeps every push open until the test ends it, so that sound piles up behind a slow one.
 */
import { expect, test, vi } from 'vitest';
import { PushQueue } from './push-queue.ts';

test('sound goes on at once, and what had to wait for a slow push goes together, in its order', async () => {
  const pushes: { sound: Float32Array; done: () => void }[] = [];
  const queue = new PushQueue({
    isOpen: () => true,
    push: (sound) => new Promise((done) => pushes.push({ sound, done })),
    onFailed: () => {},
  });
  // Three seconds, a tenth at a time, each of its own loudness.
  for (let tenth = 0; tenth < 30; tenth++) queue.add(new Float32Array(1600).fill(tenth));
  for (let push = 0; !queue.isEmpty; push++) {
    await vi.waitFor(() => expect(pushes).toHaveLength(push + 1));
    pushes[push]?.done();
    // Lets the queue settle the batch first; after the last push `isEmpty` would otherwise still
    // be false and the loop would wait for another.
    await new Promise(setImmediate);
  }
  // The first tenth goes alone; the 29 that waited go as 10, 10 and 9.
  expect(pushes.map(({ sound }) => sound.length / 1600)).toEqual([1, 10, 10, 9]);
  const heard = pushes.flatMap(({ sound }) => [...sound].filter((_, place) => place % 1600 === 0));
  expect(heard).toEqual(Array.from({ length: 30 }, (_, tenth) => tenth));
});
