import type { DraggableAttributes, DraggableSyntheticListeners } from '@dnd-kit/core';
import { useMemo, useRef } from 'react';

export type DragHandleProps = Partial<DraggableAttributes> & Record<string, unknown>;

/** The drag kit hands out new listeners all the time; rows get ones that stay, and needn't be drawn again for them. */
export function useStableDragHandleProps(
  attributes: DraggableAttributes,
  listeners: DraggableSyntheticListeners,
): DragHandleProps {
  const latest = useRef({ attributes, listeners });
  latest.current = { attributes, listeners };
  const names = Object.keys(listeners ?? {})
    .sort()
    .join('\0');
  return useMemo(() => {
    const forward = (name: string) => (event: unknown) => latest.current.listeners?.[name]?.(event);
    return {
      ...latest.current.attributes,
      ...Object.fromEntries(names ? names.split('\0').map((name) => [name, forward(name)]) : []),
    };
  }, [names]);
}
