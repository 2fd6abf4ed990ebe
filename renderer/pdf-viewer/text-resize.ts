/** A text box is made larger or smaller at its corners; the opposite corner stays where it is. */
export const CORNERS = ['tl', 'tr', 'bl', 'br'] as const;
export type Corner = (typeof CORNERS)[number];

export const OPPOSITE_CORNER: Record<Corner, Corner> = { tl: 'br', br: 'tl', tr: 'bl', bl: 'tr' };

export interface Point {
  x: number;
  y: number;
}
type Box = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>;

export const cornerPoint = (box: Box, corner: Corner): Point => ({
  x: corner[1] === 'l' ? box.left : box.right,
  y: corner[0] === 't' ? box.top : box.bottom,
});

/** How far the pointer is along the box's diagonal, seen from the fixed corner: 1 at the dragged one. */
export function cornerDragScale(box: Box, corner: Corner, x: number, y: number): number {
  const fixed = cornerPoint(box, OPPOSITE_CORNER[corner]);
  const dragged = cornerPoint(box, corner);
  const [dx, dy] = [dragged.x - fixed.x, dragged.y - fixed.y];
  const squared = dx * dx + dy * dy;
  return squared === 0 ? 1 : ((x - fixed.x) * dx + (y - fixed.y) * dy) / squared;
}
