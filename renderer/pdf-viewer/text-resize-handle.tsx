/*
 * Puts a handle on each corner of the selected text box and turns dragging one into new font
 * sizes. A mutation observer finds the selected box, the handles are rendered into it through a
 * portal, and a listener on the box catches presses on them. A drag then follows its pointer on
 * the window, asks for a size and, after each change, for a move that brings the opposite corner
 * back. The callbacks are read through a ref, so a running drag uses those of the latest render.
 */
import { type RefObject, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { CORNERS, type Corner, cornerDragScale, cornerPoint, OPPOSITE_CORNER } from './text-resize.ts';
import { clampTextFontSize } from './text-size.ts';

const SELECTED_TEXT_BOX = '.annotationEditorLayer .freeTextEditor.selectedEditor';
/** The corner that stays may drift by less: it can't be seen. */
const DRIFT_PX = 0.5;

interface PdfTextResizeHandleProps {
  viewerRef: RefObject<HTMLElement | null>;
  /** Of the selected text. */
  size: number;
  onResize: (size: number) => void;
  /** In pixels of the screen. */
  onMove: (dx: number, dy: number) => void;
}

/** The corners of the selected text box, by which its text is made larger or smaller. */
export function PdfTextResizeHandle({ viewerRef, ...drag }: PdfTextResizeHandleProps) {
  const box = useSelectedTextBox(viewerRef);
  const latest = useRef(drag);
  latest.current = drag;
  // Runs again only when another box is selected; its cleanup also ends a drag that is still going
  // on.
  useEffect(() => (box ? followCorners(box, () => latest.current) : undefined), [box]);
  if (!box) return null;
  return createPortal(
    CORNERS.map((corner) => (
      <span key={corner} className="orvo-text-resize-handle" data-corner={corner} aria-hidden />
    )),
    box,
  );
}

function useSelectedTextBox(viewerRef: RefObject<HTMLElement | null>): HTMLElement | null {
  const [box, setBox] = useState<HTMLElement | null>(null);
  useEffect(() => {
    const area = viewerRef.current;
    if (!area) return;
    // Adding the handles changes the tree and calls this again, but it finds the same element, so
    // the state stays and there is no loop.
    const look = () => setBox(area.querySelector<HTMLElement>(SELECTED_TEXT_BOX));
    look();
    const observer = new MutationObserver(look);
    // Selecting a box changes only its class, so attributes are watched as well as added and
    // removed elements.
    observer.observe(area, { subtree: true, childList: true, attributes: true, attributeFilter: ['class'] });
    return () => observer.disconnect();
  }, [viewerRef]);
  return box;
}

/** Ahead of the toolkit, which would move the whole box. */
function followCorners(
  box: HTMLElement,
  latest: () => Omit<PdfTextResizeHandleProps, 'viewerRef'>,
): () => void {
  let endDrag = () => {};
  const press = (event: PointerEvent) => {
    const handle = event.target instanceof Element && event.target.closest('.orvo-text-resize-handle');
    if (!handle) return;
    // Comes before the size check: a press on a handle is held back from the toolkit even if no
    // drag follows.
    take(event);
    const start = box.getBoundingClientRect();
    if (start.width === 0 || start.height === 0) return;
    // A second pointer on a handle ends the first drag, so that two never resize the box at once.
    endDrag();
    endDrag = dragCorner(box, (handle as HTMLElement).dataset.corner as Corner, event.pointerId, latest);
  };
  box.addEventListener('pointerdown', press, true);
  return () => {
    box.removeEventListener('pointerdown', press, true);
    endDrag();
  };
}

function dragCorner(
  box: HTMLElement,
  corner: Corner,
  pointerId: number,
  latest: () => Omit<PdfTextResizeHandleProps, 'viewerRef'>,
): () => void {
  // Measured once: each move scales the starting size by the starting box. At size 12, a pointer
  // 1.5 times along the diagonal asks for 18; scaling the box as it grows would multiply the
  // changes.
  const start = box.getBoundingClientRect();
  const fixed = cornerPoint(start, OPPOSITE_CORNER[corner]);
  const startSize = latest().size;
  let lastSize = startSize;
  const following = new AbortController();
  const root = document.documentElement;

  const move = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return;
    take(event);
    const size = clampTextFontSize(startSize * cornerDragScale(start, corner, event.clientX, event.clientY));
    // Many pointer moves come to the same size; these change nothing and cause no measuring.
    if (size === lastSize) return;
    lastSize = size;
    latest().onResize(size);
    // Read right after onResize, so it sees what that call changed at once. If the fixed corner
    // was at x 100 and is now at 97, dx is 3 and the box moves back to the right.
    const now = cornerPoint(box.getBoundingClientRect(), OPPOSITE_CORNER[corner]);
    const [dx, dy] = [fixed.x - now.x, fixed.y - now.y];
    if (Math.abs(dx) >= DRIFT_PX || Math.abs(dy) >= DRIFT_PX) latest().onMove(dx, dy);
  };
  // May run twice, by release and again by the cleanup: each step does nothing the second time.
  const end = () => {
    following.abort();
    box.classList.remove('orvo-text-resizing');
    delete root.dataset.orvoTextResize;
  };
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return;
    take(event);
    end();
  };
  box.classList.add('orvo-text-resizing');
  root.dataset.orvoTextResize = corner === 'tl' || corner === 'br' ? 'nwse' : 'nesw';
  // On the window and in the capture phase the drag goes on outside the box, and the one signal
  // removes all three listeners.
  const options = { capture: true, signal: following.signal };
  window.addEventListener('pointermove', move, options);
  window.addEventListener('pointerup', release, options);
  window.addEventListener('pointercancel', release, options);
  return end;
}

function take(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}
