/*
 * Checks the mail animation at chosen times, from before sending to its end, without rendering
 * anything.
 */
import { expect, test } from 'vitest';
import { mailMoment, onCurve, STAGE_SECONDS } from './mail-time.ts';

test('the code flies once it was sent, arrives within the time of the picture, and stays', () => {
  expect(mailMoment(false, STAGE_SECONDS)).toMatchObject({ dot: null, hasArrived: false, badge: 0 });
  expect(mailMoment(true, 0.1)).toMatchObject({ dot: null, hasArrived: false });
  // A time of 0.65 is the middle of the flight, so the dot has to be at onCurve(0.5).
  const half = mailMoment(true, 0.65);
  expect(half.dot?.x).toBeCloseTo(onCurve(0.5).x);
  // On screen y grows downwards, so a smaller value means above the start.
  expect(half.dot?.y).toBeLessThan(onCurve(0).y);
  expect(half).toMatchObject({ hasArrived: false, ring: { opacity: 0 } });
  expect(mailMoment(true, 1.2)).toMatchObject({ dot: null, hasArrived: true, badge: 0 });
  expect(mailMoment(true, STAGE_SECONDS)).toMatchObject({ badge: 1, ring: { scale: 1.5, opacity: 0 } });
});
