/*
 * Draws content at the width kept in its element and lets the user drag either edge to change it.
 * ResizeHandle turns pointer events into a distance, ResizeHandles turns the distance into a
 * permitted width, and Resizable shows that width from its own state. The document is written only
 * when the drag ends, so one drag makes one change to the element however many moves it took.
 */
import { useEditorReadOnly, useEditorRef } from 'platejs/react';
import { type PointerEvent, type ReactNode, type RefObject, useRef, useState } from 'react';
import type { RichTextElement } from '#shared/rich-text/value.ts';

const MINIMUM_WIDTH = 92;

interface ResizeHandleProps {
  side: 'left' | 'right';
  /** How far the pointer has come, away from the picture. */
  onDrag(distance: number): void;
  onDragEnd(): void;
}

export function ResizeHandle({ side, onDrag, onDragEnd }: ResizeHandleProps) {
  // Where the pointer went down, in clientX; undefined means that no drag is running.
  const start = useRef<number>(undefined);
  const [isResizing, setIsResizing] = useState(false);
  // Releasing the pointer fires both pointerup and lostpointercapture, so the second call must
  // find start empty and do nothing. A capture lost without a pointerup ends the drag as well.
  const end = () => {
    if (start.current === undefined) return;
    start.current = undefined;
    setIsResizing(false);
    onDragEnd();
  };
  return (
    <div
      className={`absolute top-0 z-10 flex h-full w-4 cursor-col-resize touch-none items-center justify-center opacity-0 select-none after:h-16 after:max-h-1/2 after:w-1 after:rounded-full after:bg-foreground/60 after:ring-2 after:ring-background/60 group-hover/media:opacity-100 data-resizing:opacity-100 ${side === 'left' ? 'left-0' : 'right-0'}`}
      data-resizing={isResizing || undefined}
      onLostPointerCapture={end}
      onPointerDown={(event: PointerEvent<HTMLDivElement>) => {
        event.preventDefault();
        // With the pointer captured, moves keep arriving here after it has left the narrow handle.
        event.currentTarget.setPointerCapture(event.pointerId);
        start.current = event.clientX;
        setIsResizing(true);
      }}
      onPointerMove={({ clientX }) => {
        if (start.current === undefined) return;
        // Outward is positive on both sides: from 300 to 260 on the left gives 40, and so does 700
        // to 740 on the right.
        onDrag(side === 'left' ? start.current - clientX : clientX - start.current);
      }}
      onPointerUp={end}
    />
  );
}

interface ResizableProps {
  element: RichTextElement;
  children: ReactNode;
}

/** Gives its content the width that the element keeps, and lets the user change it. */
export function Resizable({ element, children }: ResizableProps) {
  const box = useRef<HTMLDivElement>(null);
  const [draggedWidth, setDraggedWidth] = useState<number>();
  // Nobody sees the handles before, and a note may have thousands of pictures.
  const [wasPointedAt, setWasPointedAt] = useState(false);
  // A number is taken as pixels and a string as any CSS width, such as '50%'; anything else leaves
  // the width to the layout.
  const stored =
    typeof element.width === 'number' || typeof element.width === 'string' ? element.width : undefined;
  return (
    <div
      className="relative max-w-full"
      onPointerEnter={() => setWasPointedAt(true)}
      ref={box}
      style={{ width: draggedWidth ?? stored }}
    >
      {children}
      {wasPointedAt && (
        <ResizeHandles box={box} element={element} setWidth={setDraggedWidth} width={draggedWidth} />
      )}
    </div>
  );
}

interface ResizeHandlesProps {
  element: RichTextElement;
  box: RefObject<HTMLDivElement | null>;
  /** While it is being changed. */
  width: number | undefined;
  setWidth(width: number | undefined): void;
}

function ResizeHandles({ element, box, width, setWidth }: ResizeHandlesProps) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const widthAtStart = useRef<number>(undefined);
  // A centred picture grows on both sides.
  const growth = !element.align || element.align === 'center' ? 2 : 1;

  const onDrag = (distance: number) => {
    // Measured at the first move only. The distance counts from the start of the drag, so adding
    // it to a width that had already grown would count it twice.
    widthAtStart.current ??= box.current?.offsetWidth ?? 0;
    const fullWidth =
      box.current?.closest('[data-slate-node="element"]')?.clientWidth ?? Number.POSITIVE_INFINITY;
    // A centred picture of 400 dragged by 30 becomes 460, a left-aligned one 430.
    const wished = Math.round(widthAtStart.current + distance * growth);
    // The upper bound is applied last, so in a column narrower than MINIMUM_WIDTH the column wins.
    setWidth(Math.min(Math.max(wished, MINIMUM_WIDTH), fullWidth));
  };
  const onDragEnd = () => {
    widthAtStart.current = undefined;
    const path = editor.api.findPath(element as never);
    // A press without a move leaves width undefined and the stored one untouched, a percentage
    // included.
    if (path && width !== undefined) editor.tf.setNodes({ width }, { at: path });
    setWidth(undefined);
  };
  if (isReadOnly) return null;
  return (
    <>
      <ResizeHandle onDrag={onDrag} onDragEnd={onDragEnd} side="left" />
      <ResizeHandle onDrag={onDrag} onDragEnd={onDragEnd} side="right" />
    </>
  );
}
