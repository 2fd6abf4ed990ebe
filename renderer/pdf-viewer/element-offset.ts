/*
 * Tells how many pixels an element is shifted at this moment, adding up its computed `transform`
 * and `translate`, so that a caller can take a running movement out of a measured box.
 */
import type { Point } from './text-resize.ts';

const NOWHERE: Point = { x: 0, y: 0 };

/**
 * "4px" gives 4; a missing or unreadable part gives 0.
 */
const number = (text: string | undefined) => Number.parseFloat(text ?? '') || 0;

/** How far a computed `transform` moves its element. */
export function parseCssTransformOffset(transform: string): Point {
  const [, kind, list] = /^matrix(3d)?\((.*)\)$/.exec(transform.trim()) ?? [];
  if (list === undefined) return NOWHERE;
  const values = list.split(',').map((value) => Number(value.trim()) || 0);
  // The shift stands at 4 and 5 in a 2D matrix, at 12 and 13 in a 3D one: "matrix(1, 0, 0, 1, 0,
  // 4)" gives x 0 and y 4.
  const first = kind ? 12 : 4;
  return { x: values[first] ?? 0, y: values[first + 1] ?? 0 };
}

/** The same for a computed `translate`. */
export function parseCssTranslateOffset(translate: string): Point {
  const text = translate.trim();
  if (!text || text === 'none') return NOWHERE;
  const [x, y] = text.split(/\s+/);
  return { x: number(x), y: number(y) };
}

export function getElementTransformOffset(element: Element | null): Point {
  if (!element) return NOWHERE;
  const { transform, translate } = getComputedStyle(element);
  const [moved, shifted] = [parseCssTransformOffset(transform), parseCssTranslateOffset(translate)];
  return { x: moved.x + shifted.x, y: moved.y + shifted.y };
}
