/*
 * Turns pointer events into changes of the panel's placement. A press records a gesture in a ref,
 * moves are resolved against that starting point, and release, cancel or a move without buttons
 * ends it. Dragging only updates a preview, and the placement changes on release; resizing changes
 * the placement with each move and leaves nothing to do at the end.
 */
import { type PointerEvent, useCallback, useRef, useState } from 'react';
import {
  clampFreeFrame,
  displayedFrame,
  type Frame,
  frameForDock,
  MINIMIZED_HEIGHT,
  type NoteBounds,
  type PanelDock,
  type ResizeDirection,
  resolveDockResize,
  resolveFreeResize,
  snapCandidate,
  type TranscriptPanelPlacement,
  undock,
} from './panel-geometry.ts';

interface PointerStart {
  x: number;
  y: number;
}

type Gesture =
  | {
      kind: 'move';
      start: PointerStart;
      /**
       * A fraction, because the panel may float at another width than it was docked at: taken at
       * its middle, it stays under the pointer by its middle.
       */
      grabFractionX: number;
      grabOffsetY: number;
      width: number;
      height: number;
    }
  | { kind: 'resizeFree'; start: PointerStart; direction: ResizeDirection; frame: Frame }
  | { kind: 'resizeDock'; start: PointerStart; dock: PanelDock; frame: Frame };

/** Where the panel would come to stand if it were let go now. */
export interface DragPreview {
  freeFrame: Frame;
  candidate: PanelDock | null;
}

/** A press that moves less than this is no drag. */
const DRAG_THRESHOLD_PX = 4;

export type DragBindings = Pick<
  React.HTMLAttributes<HTMLElement>,
  'onPointerDown' | 'onPointerMove' | 'onPointerUp' | 'onPointerCancel'
>;

/** Moves and resizes the panel by hand. */
export function usePanelGestures(
  placement: TranscriptPanelPlacement,
  noteBounds: NoteBounds | undefined,
  change: (next: (placement: TranscriptPanelPlacement) => TranscriptPanelPlacement) => void,
) {
  // A ref, since starting a move needs no render and the handlers must see it at once.
  const gesture = useRef<Gesture | null>(null);
  const [preview, setPreview] = useState<DragPreview | null>(null);
  const [activeHandle, setActiveHandle] = useState<string | null>(null);
  // Refreshed on each render, so the memoized handlers read current values without being rebuilt.
  const latest = useRef({ placement, noteBounds, preview });
  latest.current = { placement, noteBounds, preview };

  const end = useCallback(() => {
    const { preview: last } = latest.current;
    gesture.current = null;
    setActiveHandle(null);
    // No preview means a resize, or a press that never became a drag.
    if (!last) return;
    setPreview(null);
    const { freeFrame, candidate } = last;
    change((before) => {
      // Let go where it was taken from: nothing has changed.
      if (candidate && candidate === before.dock) return before;
      // `undock` notes the dock that is left, so that `dockAgain` can return to it.
      if (!candidate) return undock(before, freeFrame);
      return { ...before, frame: frameForDock(candidate, before.frame), dock: candidate, maximized: false };
    });
  }, [change]);

  const follow = useCallback(
    (event: PointerEvent<HTMLElement>) => {
      const now = gesture.current;
      if (!now) return;
      // The button was let go outside the window.
      if (event.buttons === 0) return end();
      const [dx, dy] = [event.clientX - now.start.x, event.clientY - now.start.y];
      if (now.kind === 'move') {
        // The threshold counts only until a preview exists; after that, the panel can be moved
        // back close to its start. A move of (3, 2) is about 3.6 px and ignored, (3, 3) is about
        // 4.2 and starts the drag.
        if (!latest.current.preview && Math.hypot(dx, dy) < DRAG_THRESHOLD_PX) return;
        const { width, height } = now;
        const freeFrame = clampFreeFrame({
          x: event.clientX - now.grabFractionX * width,
          y: event.clientY - now.grabOffsetY,
          width,
          height,
        });
        setPreview({ freeFrame, candidate: snapCandidate(freeFrame) });
      } else if (now.kind === 'resizeFree') {
        // Works from the frame at the press plus the whole distance, so clamped moves don't add up
        // to an offset between pointer and edge.
        const frame = resolveFreeResize(now.frame, now.direction, dx, dy);
        change((before) => ({ ...before, frame, dock: null }));
      } else {
        const frame = resolveDockResize(now.frame, now.dock, dx, dy);
        change((before) => ({ ...before, frame }));
      }
    },
    [change, end],
  );

  const begin = (event: PointerEvent<HTMLElement>, started: Gesture) => {
    // With capture, moves and the release still reach this element when the pointer leaves it.
    event.currentTarget.setPointerCapture(event.pointerId);
    gesture.current = started;
  };
  const startOf = ({ clientX, clientY }: PointerEvent) => ({ x: clientX, y: clientY });
  const follows = { onPointerMove: follow, onPointerUp: end, onPointerCancel: end };

  const dragBindings: DragBindings = {
    onPointerDown(event) {
      const pressed = event.target as Element;
      // What its menus and dialogs are pressed on comes here too, though they lie elsewhere in the page.
      const isOnHandle = event.currentTarget.contains(pressed) && !pressed.closest('button, input');
      if (event.button !== 0 || !isOnHandle) return;
      const shown = displayedFrame(latest.current.placement, latest.current.noteBounds);
      // Measured on screen, because a minimized panel shows only a row of the frame computed
      // above.
      const panel = event.currentTarget.closest('[data-transcript-panel]')?.getBoundingClientRect() ?? shown;
      // A panel as wide as the note, or as high as the window, would be in the way of its own snapping.
      const { width, height } = latest.current.placement.dock
        ? clampFreeFrame({ ...latest.current.placement.frame, x: shown.x, y: shown.y })
        : shown;
      // A minimized panel is the lowest part of the free one.
      const above = latest.current.placement.minimized ? height - MINIMIZED_HEIGHT : 0;
      begin(event, {
        kind: 'move',
        start: startOf(event),
        grabFractionX: (event.clientX - panel.x) / panel.width,
        grabOffsetY: Math.min(above + event.clientY - panel.y, height),
        width,
        height,
      });
    },
    ...follows,
  };

  const resizeBindings = (direction: ResizeDirection): DragBindings => ({
    onPointerDown(event) {
      if (event.button !== 0) return;
      // Keeps the press from reaching drag handlers further up.
      event.stopPropagation();
      event.preventDefault();
      const { placement: now, noteBounds: bounds } = latest.current;
      const shown = displayedFrame(now, bounds);
      setActiveHandle(direction);
      if (!now.dock) {
        return begin(event, { kind: 'resizeFree', start: startOf(event), direction, frame: shown });
      }
      // Its shown height isn't the one in its frame. With 320 kept and 556 shown, dragging down by
      // 50 must give 506, not 270. `maximized` is cleared because `dockFrame` would otherwise
      // ignore the new height. At the right only the width is dragged, so a maximized panel stays
      // so.
      const isMaximizedBelow = now.dock === 'bottom' && now.maximized;
      const frame = isMaximizedBelow ? { ...now.frame, height: shown.height } : now.frame;
      if (isMaximizedBelow) change((before) => ({ ...before, frame, maximized: false }));
      begin(event, { kind: 'resizeDock', start: startOf(event), dock: now.dock, frame });
    },
    ...follows,
  });
  return { preview, activeHandle, dragBindings, resizeBindings };
}
