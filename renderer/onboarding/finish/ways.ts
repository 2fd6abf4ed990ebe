/** How the last picture shows the ways to a recording, one after the other, in seconds. */

/** In the order in which they stand, each at the centre of its column on the stage. */
export const WAYS = ['button', 'shortcut', 'alert'] as const;
export type Way = (typeof WAYS)[number];
export const COLUMNS: Readonly<Record<Way, number>> = { button: 92, shortcut: 258, alert: 422 };

export const FIRST_TURN = 0.6;
export const TURN = 2.4;
/** In a way's own time. */
export const PRESS = 1.1;
export const TAPS = [0.7, 1.1] as const;
const PRESSED_FOR = 0.18;
const TAPPED_FOR = 0.14;
const REST = 0.4;

export interface Moment {
  /** Seconds since the loop began. */
  clock: number;
  loop: number;
  /** Whose turn it is; null before the first one. */
  active: Way | null;
  /** Whose turn it was before. */
  previous: Way | null;
  /** Since the turn of `active` began. */
  sinceTurn: number;
  /** Since the first way has started a recording; negative before. */
  sinceRecording: number;
  /** Since the turn of this way began; -1 for one that has none. */
  ownTime(way: Way): number;
  /** Each way but the first one presses again while the chip is there. */
  isPressedAgain: boolean;
}

export function momentOf(time: number, turns: readonly Way[]): Moment {
  const loop = FIRST_TURN + turns.length * TURN + REST;
  const clock = time % loop;
  const startOf = (index: number) => FIRST_TURN + index * TURN;
  const ownTime = (way: Way) => (turns.includes(way) ? clock - startOf(turns.indexOf(way)) : -1);
  const index = turns.findLastIndex((_, turn) => clock >= startOf(turn));
  return {
    clock,
    loop,
    active: turns[index] ?? null,
    previous: turns[index - 1] ?? null,
    sinceTurn: clock - startOf(index),
    sinceRecording: clock - startOf(0) - PRESS,
    ownTime,
    isPressedAgain: turns.slice(1).some((way) => isWithin(ownTime(way) - PRESS, 0.05, 0.3)),
  };
}

export const isPressed = (ownTime: number): boolean => isWithin(ownTime - PRESS, 0, PRESSED_FOR);

export const isTapped = (ownTime: number): boolean =>
  TAPS.some((tap) => isWithin(ownTime - tap, 0, TAPPED_FOR));

const isWithin = (time: number, from: number, to: number) => time >= from && time < to;
