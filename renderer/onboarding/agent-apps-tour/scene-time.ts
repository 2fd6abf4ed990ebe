import { createContext, useContext } from 'react';

/** Seconds since the scene began. Everything in a scene is drawn from it alone. */
export const SceneTime = createContext(0);

export const useSceneTime = (): number => useContext(SceneTime);

/** From 0 at the first time to 1 at the second. */
export const progress = (time: number, from: number, to: number): number =>
  Math.min(Math.max((time - from) / (to - from), 0), 1);

const TURN_SECONDS = 0.45;

/** How far Orvo's own window is in front, from 0 to 1, when it comes at the first time and leaves at the second. */
export function focusBetween(time: number, [from, to]: Span): number {
  const focus = progress(time, from, from + TURN_SECONDS) - progress(time, to, to + TURN_SECONDS);
  return focus * focus * (3 - 2 * focus);
}

export type Span = readonly [from: number, to: number];
