/*
 * Stacks a viewer over an optional bottom panel in a vertical resizable group, with a handle
 * between them that moves the border. While the handle is dragged, the viewer's box can be held at
 * a fixed pixel height, so that its content is laid out once at the end. The bottom panel's card
 * loses its top border and corners unless the two are to look like separate cards.
 */
import { type ReactNode, useRef, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';
import { ResizableHandle, ResizablePanel, ResizablePanelGroup } from '#renderer/kit/resizable.tsx';

interface MainColumnProps {
  /** The sizes are kept under it. */
  autoSaveId: string;
  viewer: ReactNode;
  /** In percent. */
  viewerDefaultSize?: number;
  bottomPanel: ReactNode;
  bottomPanelVisible?: boolean;
  /** As two cards instead of one. */
  viewerSeparated?: boolean;
  /** Lays the viewer out once a drag has ended, instead of at each of its steps. */
  freezeViewerDuringResize?: boolean;
  className?: string;
}

/** A viewer over a panel, with a border that can be dragged. */
export function MainColumn({
  autoSaveId,
  viewer,
  viewerDefaultSize = 60,
  bottomPanel,
  bottomPanelVisible = true,
  viewerSeparated = false,
  freezeViewerDuringResize = false,
  className,
}: MainColumnProps) {
  const box = useRef<HTMLDivElement>(null);
  // Undefined outside a drag, when the box fills its panel. During one it holds pixels: a box of
  // 600px stays 600px while its panel shrinks to 400px, and the wrapper's `overflow-hidden` cuts
  // off the rest.
  const [frozenHeight, setFrozenHeight] = useState<number>();
  const followDrag = (isDragging: boolean) =>
    setFrozenHeight(isDragging ? box.current?.offsetHeight : undefined);
  // The second panel comes and goes, so both carry an `id` and an `order` by which the group tells
  // them apart. With the default of 60 the lower one begins at 40, and its maximum of 70 fits the
  // viewer's minimum of 30.
  return (
    <ResizablePanelGroup direction="vertical" autoSaveId={autoSaveId} className={className ?? ''}>
      <ResizablePanel id="viewer-memo-viewer" order={1} defaultSize={viewerDefaultSize} minSize={30}>
        <div className="size-full overflow-hidden">
          <div
            ref={box}
            className={cn(
              'overflow-hidden rounded-t-lg border bg-card transition-[border-radius] duration-150',
              (viewerSeparated || !bottomPanelVisible) && 'rounded-b-lg',
            )}
            style={{ height: frozenHeight ?? '100%' }}
          >
            {viewer}
          </div>
        </div>
      </ResizablePanel>
      {bottomPanelVisible && (
        <>
          <ResizableHandle withHandle {...(freezeViewerDuringResize && { onDragging: followDrag })} />
          <ResizablePanel
            id="viewer-memo-memo"
            order={2}
            defaultSize={100 - viewerDefaultSize}
            minSize={20}
            maxSize={70}
          >
            <div
              className={cn(
                'size-full transition-[padding] duration-150 [&_[data-surface=card]]:transition-[border-radius] [&_[data-surface=card]]:duration-150',
                viewerSeparated
                  ? 'pt-1'
                  : '[&_[data-surface=card]]:rounded-t-none [&_[data-surface=card]]:border-t-0',
              )}
            >
              {bottomPanel}
            </div>
          </ResizablePanel>
        </>
      )}
    </ResizablePanelGroup>
  );
}
