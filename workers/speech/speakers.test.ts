import { expect, it } from 'vitest';
import { SpeakerSorter } from './speakers.ts';

/** A voice by its direction: 60° apart are two people, 40° one in two rooms. */
const voice = (degrees: number) => {
  const angle = (degrees / 180) * Math.PI;
  return Float32Array.of(Math.cos(angle), Math.sin(angle));
};

it('keeps the older number when two voices turn out to be one, and each its own when they don’t', () => {
  const sorter = new SpeakerSorter();
  const hear = (degrees: number, seconds = 5) => {
    sorter.add(voice(degrees), seconds);
    return [...sorter.sort()];
  };
  hear(0);
  expect(hear(70, 20)).toEqual([0, 1]);
  expect(hear(180, 60)).toEqual([0, 1, 2]);
  // What was between them belongs to both.
  expect(hear(35, 30)).toEqual([0, 0, 2, 0]);
  // A new voice doesn't take the number that others may have written down.
  expect(hear(270)).toEqual([0, 0, 2, 0, 3]);
  expect(sorter.finish().speakers).toEqual([0, 0, 1, 0, 2]);

  // A helper that begins anew goes on with the numbers that were told.
  const next = new SpeakerSorter();
  for (const degrees of [0, 180, 270]) next.add(voice(degrees), 5);
  next.goOnFrom([0, 2, 3]);
  next.add(voice(90), 5);
  expect(next.sort()).toEqual([0, 2, 3, 4]);
});

it('takes a few words in a noisy room for the voice that they are nearest to', () => {
  const sorter = new SpeakerSorter();
  sorter.add(voice(0), 20);
  sorter.add(voice(62), 2);
  expect(sorter.sort()).toEqual([0, 0]);
  sorter.add(voice(62), 6);
  expect(sorter.sort()).toEqual([0, 1, 1]);
});
