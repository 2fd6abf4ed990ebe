import { stageEase } from '../stage/stage-clock.ts';

interface Point {
  x: number;
  y: number;
}

/** From the app's mark to the mailbox, in a picture of 520 × 200. */
export const CURVE: readonly [Point, Point, Point, Point] = [
  { x: 164, y: 92 },
  { x: 215, y: 34 },
  { x: 275, y: 34 },
  { x: 328, y: 92 },
];

/** The point of the curve that is `k` of the way along it. */
export function onCurve(k: number): Point {
  const weights = [(1 - k) ** 3, 3 * (1 - k) ** 2 * k, 3 * (1 - k) * k ** 2, k ** 3];
  const sum = (axis: keyof Point) =>
    CURVE.reduce((total, point, index) => total + point[axis] * (weights[index] as number), 0);
  return { x: sum('x'), y: sum('y') };
}

export const STAGE_SECONDS = 2.1;
const ARRIVE = 1.1;

/** What the picture shows so many seconds after a code was sent. */
export function mailMoment(isSent: boolean, seconds: number) {
  const fly = isSent ? stageEase((seconds - 0.2) / 0.9) : 0;
  const since = isSent ? seconds - ARRIVE : -1;
  const ring = Math.min(Math.max(since / 0.7, 0), 1);
  return {
    dot: fly > 0 && fly < 1 ? onCurve(fly) : null,
    hasArrived: since >= 0,
    ring: { scale: 1 + ring / 2, opacity: since < 0 ? 0 : (1 - ring) / 2 },
    badge: stageEase((since - 0.25) / 0.3),
  };
}
