/*
 * Wraps the panels library with the app's own look: a group that fills its parent, panels passed
 * on as they are, and a thin handle to go between two panels. The library puts the group's
 * direction and the drag state on the elements as data attributes, and the classes read those, so
 * no direction has to be passed to the handle.
 */
import { GripVertical } from 'lucide-react';
import type { ComponentProps } from 'react';
import { useTranslation } from 'react-i18next';
import { Panel, PanelGroup, PanelResizeHandle } from 'react-resizable-panels';
import { cn } from './class-names.ts';

/** Panels side by side, or one above the other; with an `autoSaveId` they keep the sizes that the user gave them. */
export function ResizablePanelGroup({ className, ...props }: ComponentProps<typeof PanelGroup>) {
  // The remaining props, such as `direction` and `autoSaveId`, go straight to the library.
  return (
    <PanelGroup
      data-slot="resizable-panel-group"
      className={cn('flex size-full data-[panel-group-direction=vertical]:flex-col', className)}
      {...props}
    />
  );
}

/**
 * Needs no styling of its own; the export lets callers take all three parts from one place.
 */
export const ResizablePanel = Panel;

/** A line to drag, a little wider to the pointer than to the eye. */
export function ResizableHandle({
  withHandle = false,
  className,
  ...props
}: ComponentProps<typeof PanelResizeHandle> & { withHandle?: boolean }) {
  // The line is 1 px thick, and its `after` element lays a strip of 4 px over the middle to catch
  // the pointer. In a vertical group width and height change places, and the grip is turned by 90
  // degrees.
  const { t } = useTranslation('layout');
  // The label stands before the spread props, so a caller can give a more telling one. The grip is
  // optional and stays transparent until the handle is hovered or dragged.
  return (
    <PanelResizeHandle
      data-slot="resizable-handle"
      aria-label={t('resize')}
      className={cn(
        'group/handle relative z-10 flex w-px shrink-0 items-center justify-center outline-none transition-colors after:absolute after:inset-y-0 after:left-1/2 after:w-1 after:-translate-x-1/2 hover:bg-ring/50 focus-visible:ring-1 focus-visible:ring-ring data-[resize-handle-state=drag]:bg-ring/50',
        'data-[panel-group-direction=vertical]:h-px data-[panel-group-direction=vertical]:w-full data-[panel-group-direction=vertical]:after:inset-x-0 data-[panel-group-direction=vertical]:after:inset-y-auto data-[panel-group-direction=vertical]:after:top-1/2 data-[panel-group-direction=vertical]:after:h-1 data-[panel-group-direction=vertical]:after:w-full data-[panel-group-direction=vertical]:after:translate-x-0 data-[panel-group-direction=vertical]:after:-translate-y-1/2',
        '[&[data-panel-group-direction=vertical]>div]:rotate-90',
        className,
      )}
      {...props}
    >
      {withHandle && (
        <div className="z-10 flex h-4 w-3 items-center justify-center rounded-sm border bg-popover opacity-0 transition-opacity group-hover/handle:opacity-100 group-data-[resize-handle-state=drag]/handle:opacity-100">
          <GripVertical className="size-2.5" aria-hidden />
        </div>
      )}
    </PanelResizeHandle>
  );
}
