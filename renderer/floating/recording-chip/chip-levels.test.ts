/*
 * Feeds ChipLevels samples of five events each and checks the newest bar after each sample.
 */
import { expect, test } from 'vitest';
import { ChipLevels } from './chip-levels.ts';

test('the chip’s bars move some times a second, lie flat in silence, and go by the loudest sound of late', () => {
  const chip = new ChipLevels();
  const hear = (level: number, isSpeech = false) => {
    const isNew = [level, 0, 0, 0, 0].map((one) => chip.take({ level: one, isSpeech }));
    expect(isNew).toEqual([false, false, false, false, true]);
    return chip.levels.at(-1);
  };
  // The peak falls by 4% a sample, 0.5, 0.48, 0.4608, 0.4424, so 0.005 / 0.4608 is about 0.011 and
  // 0.25 / 0.4424 about 0.565.
  expect([hear(0.5), hear(0.005), hear(0.005, true), hear(0.25)]).toEqual([
    1,
    0,
    expect.closeTo(0.011, 3),
    expect.closeTo(0.565, 2),
  ]);
  expect(chip.levels).toHaveLength(3);
});
