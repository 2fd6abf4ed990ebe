/*
 * Steps through a whole loop of moments and checks which ways are pressed, and which of them while
 * a recording runs.
 */
import { expect, test } from 'vitest';
import { isPressed, type Moment, momentOf, WAYS, type Way } from './ways.ts';

/** For which ways it happens within a loop, in their order. */
function waysWith(turns: readonly Way[], happens: (moment: Moment, way: Way) => boolean): Way[] {
  // A set keeps the order of first insertion, so comparing the result with the turns checks their
  // sequence as well.
  const found = new Set<Way>();
  // Steps of 0.02 seconds are far shorter than a press, so none is skipped.
  for (let time = 0; time < momentOf(0, turns).loop; time += 0.02) {
    const moment = momentOf(time, turns);
    for (const way of WAYS) if (happens(moment, way)) found.add(way);
  }
  return [...found];
}

test.each<{ turns: Way[] }>([{ turns: ['button'] }, { turns: ['button', 'alert'] }, { turns: [...WAYS] }])(
  'each of $turns takes its turn, and those after the first press while a recording runs',
  ({ turns }) => {
    expect(waysWith(turns, ({ ownTime }, way) => isPressed(ownTime(way)))).toEqual(turns);
    expect(waysWith(turns, ({ active, isPressedAgain }, way) => isPressedAgain && active === way)).toEqual(
      turns.slice(1),
    );
  },
);
