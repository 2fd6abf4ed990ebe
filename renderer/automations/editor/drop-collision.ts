import type { CollisionDetection } from '@dnd-kit/core';

/** How far above or below a gap a step may be dropped: a tall block has none within it. */
const REACH_PX = 48;
/** Lists are indented, so a pointer at the grip of an outer step is beside the inner ones. */
const SIDE_PX = 16;

/** The nearest gap above or below the pointer, of those lists that it is within. */
export const dropCollision: CollisionDetection = ({
  droppableContainers,
  droppableRects,
  pointerCoordinates,
}) => {
  if (!pointerCoordinates) return [];
  const { x, y } = pointerCoordinates;
  return droppableContainers
    .flatMap((droppableContainer) => {
      const rect = droppableRects.get(droppableContainer.id);
      if (!rect || x < rect.left - SIDE_PX || x > rect.right + SIDE_PX) return [];
      const value = Math.abs(y - (rect.top + rect.height / 2));
      return value > REACH_PX ? [] : [{ id: droppableContainer.id, data: { droppableContainer, value } }];
    })
    .sort((one, other) => one.data.value - other.data.value);
};
