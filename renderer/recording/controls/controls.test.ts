/*
 * Tests the two parts of the controls that work without React: the entries and label of the
 * microphone list, and the scaling of the level bars. The expected labels are the English `common`
 * texts, so a change of wording there shows up here.
 */
import { expect, test } from 'vitest';
import type { AudioDeviceInfo } from '#shared/recording/microphone.ts';
import { DEFAULT_MIC_DEVICE_ID, MUTED_MIC_DEVICE_ID } from '#shared/recording/microphone.ts';
import { textsOf } from '#tests/texts.ts';
import { BAR_COUNT, LevelBars } from './level-bars.ts';
import { microphoneChoice } from './microphone-choice.ts';

const t = textsOf('common');
const device = (id: string, name: string, isDefault = false) => ({ id, name, isDefault }) as AudioDeviceInfo;
const desk = device('desk', 'Desk microphone');
/**
 * One character over the limit of 40, so its label is cut. It is second in the list but marked as
 * default, which shows that the mark counts and not the order.
 */
const headset = device('headset', 'H'.repeat(41), true);

test('the list of microphones names the default one, and keeps a chosen one that is unplugged', () => {
  const choose = (selectedDeviceId: string | null, devices = [desk, headset], lastKnownName?: string) =>
    microphoneChoice({ devices, selectedDeviceId, lastKnownName, isLoading: false }, t);

  const byDefault = choose(null);
  expect(byDefault.value).toBe(DEFAULT_MIC_DEVICE_ID);
  expect(byDefault.label).toBe(`Default (${'H'.repeat(40)}...)`);
  expect(byDefault.entries.map(({ value }) => value)).toEqual([
    DEFAULT_MIC_DEVICE_ID,
    MUTED_MIC_DEVICE_ID,
    'desk',
    'headset',
  ]);

  // The chosen device is gone from the list. Its last known name is cut after 28 characters, and
  // without such a name the general word stands in.
  const lost = choose('desk', [headset], 'A microphone with quite a long name');
  expect(lost.value).toBe('desk');
  expect(lost.label).toBe('A microphone with quite a lo... (not connected)');
  expect(choose('desk', [headset]).label).toBe('Microphone (not connected)');

  // Without devices there is no default entry to offer, but turning the microphone off is still
  // possible.
  const none = choose(null, []);
  expect([none.value, none.entries.map(({ value }) => value)]).toEqual(['', [MUTED_MIC_DEVICE_ID]]);
  expect(choose(MUTED_MIC_DEVICE_ID, []).label).toBe('Microphone off');
});

test('the bars show how loud it is against the loudest sound of late', () => {
  const bars = new LevelBars();
  // Two events make one bar. The speech mark comes with the first and the loudness with the
  // second, so a bar has to combine both.
  const hear = (level: number, isSpeech = false) => [
    bars.take({ level: 0, isSpeech }),
    bars.take({ level, isSpeech: false }),
  ];
  const newest = () => bars.next().at(-1);

  // The peak never falls below 0.02, so 0.01 gives 0.01 / 0.02 = 0.5.
  expect(hear(0.01)).toEqual([false, true]);
  // A quiet room stays below the top.
  expect(newest()).toEqual({ level: 0.5, isSpeech: false });
  hear(0.4, true);
  expect(newest()).toEqual({ level: 1, isSpeech: true });
  hear(0.2);
  // The peak of 0.4 has decayed by one bar to 0.394, and 0.2 / 0.394 is about 0.51.
  expect(newest()?.level).toBeCloseTo(0.5, 1);
  // The peak needs about 46 bars to fall from 0.4 to 0.2; from then on 0.2 is itself the loudest
  // and fills the bar.
  for (let count = 0; count < 100; count++) {
    hear(0.2);
    bars.next();
  }
  expect(newest()?.level).toBe(1);
  expect(bars.next()).toHaveLength(BAR_COUNT);
});
