/** Where the transcript panel stands in the window: floating free, or docked to one of three edges. */

export type PanelDock = 'left' | 'right' | 'bottom';

export interface Frame {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface TranscriptPanelPlacement {
  /** Where it floats; a docked panel keeps its width or height from here. */
  frame: Frame;
  dock: PanelDock | null;
  /** Of a panel that floats: where it was docked before. */
  lastDock?: PanelDock;
  minimized: boolean;
  /** At the right and at the bottom: as high as can be. */
  maximized: boolean;
}

/** The note's column, in window pixels. */
export interface NoteBounds {
  left: number;
  width: number;
  /** Below the note's controls. */
  top?: number;
  /** Where its text begins, below the title. */
  contentTop?: number;
}

/** How much of the window's edge a docked panel takes. */
export interface DockedSpace {
  dock: PanelDock | null;
  /** From the window's edge to the panel's far side; 0 where nothing is docked there. */
  bottom: number;
  right: number;
}

export const UNDOCKED: DockedSpace = { dock: null, bottom: 0, right: 0 };

export const MIN_WIDTH = 320;
export const MIN_HEIGHT = 200;
export const MINIMIZED_HEIGHT = 56;
/** Below the window's header. */
export const HEADER_SAFE_TOP = 44;
const RIGHT_DOCK_TOP = 56;
/** In a lower window, or one that is much enlarged, a panel of its usual height would cover the whole note. */
const LOW_WINDOW_HEIGHT = 560;
/** Of the note's text above a maximized panel. */
const BOTTOM_MAXIMIZE_EDITOR_PEEK = 64;
const RIGHT_DOCK_INITIAL_WIDTH = 380;
const RIGHT_DOCK_INITIAL_HEIGHT = 540;
const EDGE_MARGIN = 8;
export const DOCK_MARGIN = 20;
/** A panel dragged this near to an edge is offered its dock. */
const SNAP_DISTANCE = 72;

/** The smallest wins where a window is too small for both. */
export function clampNumber(value: number, min: number, max: number): number {
  return Math.min(Math.max(value, min), Math.max(min, max));
}

export function clampFreeFrame(frame: Frame): Frame {
  const { innerWidth: W, innerHeight: H } = window;
  const width = clampNumber(frame.width, MIN_WIDTH, W - 2 * EDGE_MARGIN);
  const height = clampNumber(frame.height, MIN_HEIGHT, H - HEADER_SAFE_TOP - EDGE_MARGIN);
  return {
    x: clampNumber(frame.x, EDGE_MARGIN, W - width - EDGE_MARGIN),
    y: clampNumber(frame.y, HEADER_SAFE_TOP, H - height - EDGE_MARGIN),
    width,
    height,
  };
}

export function dockFrame(
  dock: PanelDock,
  frame: Frame,
  noteBounds: NoteBounds | undefined,
  maximized = false,
): Frame {
  const { innerWidth: W, innerHeight: H } = window;
  const widest = W - 2 * EDGE_MARGIN;
  if (dock === 'left') {
    return {
      x: DOCK_MARGIN,
      y: HEADER_SAFE_TOP,
      width: clampNumber(frame.width, MIN_WIDTH, widest),
      height: Math.max(MIN_HEIGHT, H - HEADER_SAFE_TOP - DOCK_MARGIN),
    };
  }
  if (dock === 'right') {
    const width = clampNumber(frame.width, MIN_WIDTH, widest);
    const top = noteBounds?.top ?? RIGHT_DOCK_TOP;
    const highest = H - top - DOCK_MARGIN;
    const height = maximized ? Math.max(MIN_HEIGHT, highest) : clampNumber(frame.height, MIN_HEIGHT, highest);
    return { x: W - DOCK_MARGIN - width, y: top, width, height };
  }
  const width = clampNumber(noteBounds?.width ?? widest, MIN_WIDTH, widest);
  const x = noteBounds ? clampNumber(noteBounds.left, EDGE_MARGIN, W - width - EDGE_MARGIN) : EDGE_MARGIN;
  const bottom = H - DOCK_MARGIN;
  const top = (noteBounds?.contentTop ?? HEADER_SAFE_TOP) + BOTTOM_MAXIMIZE_EDITOR_PEEK;
  const highest = H < LOW_WINDOW_HEIGHT ? MIN_HEIGHT : bottom - HEADER_SAFE_TOP;
  const height = maximized
    ? Math.max(MIN_HEIGHT, bottom - top)
    : clampNumber(frame.height, MIN_HEIGHT, highest);
  return { x, y: bottom - height, width, height };
}

/** What a panel keeps for a dock that it comes to: at a side it would else be as wide as a note, below as high. */
export function frameForDock(dock: PanelDock, frame: Frame): Frame {
  return dock === 'bottom'
    ? { ...frame, height: Math.min(frame.height, defaultState().frame.height) }
    : { ...frame, width: RIGHT_DOCK_INITIAL_WIDTH, height: RIGHT_DOCK_INITIAL_HEIGHT };
}

/** To where it was before it floated. */
export function dockAgain(placement: TranscriptPanelPlacement): TranscriptPanelPlacement {
  const dock = placement.lastDock ?? 'bottom';
  return { ...placement, frame: frameForDock(dock, placement.frame), dock, maximized: false };
}

/** To the frame in which it floats from now on. */
export function undock(placement: TranscriptPanelPlacement, frame: Frame): TranscriptPanelPlacement {
  const { dock } = placement;
  return { ...placement, frame, dock: null, maximized: false, ...(dock && { lastDock: dock }) };
}

export function displayedFrame(
  { dock, frame, maximized }: TranscriptPanelPlacement,
  noteBounds: NoteBounds | undefined,
): Frame {
  return dock ? dockFrame(dock, frame, noteBounds, maximized) : clampFreeFrame(frame);
}

/** At the right the row stays at the top, elsewhere at the bottom. */
export function collapseToRow(full: Frame, dock: PanelDock | null): Frame {
  const y = dock === 'right' ? full.y : full.y + full.height - MINIMIZED_HEIGHT;
  return { ...full, y, height: MINIMIZED_HEIGHT };
}

export function snapCandidate({ x, y, width, height }: Frame): PanelDock | null {
  const gaps: Record<PanelDock, number> = {
    left: x - EDGE_MARGIN,
    right: window.innerWidth - EDGE_MARGIN - (x + width),
    bottom: window.innerHeight - EDGE_MARGIN - (y + height),
  };
  const least = Math.min(gaps.left, gaps.right, gaps.bottom);
  if (least > SNAP_DISTANCE) return null;
  return (['left', 'right', 'bottom'] as const).find((side) => gaps[side] === least) ?? null;
}

export type ResizeDirection = 'n' | 's' | 'w' | 'e' | 'nw' | 'ne' | 'sw' | 'se';

/** `start` after the handle was dragged by so much. */
export function resolveFreeResize(start: Frame, direction: ResizeDirection, dx: number, dy: number): Frame {
  const { innerWidth: W, innerHeight: H } = window;
  const [right, bottom] = [start.x + start.width, start.y + start.height];
  const frame = { ...start };
  if (direction.includes('e')) {
    frame.width = clampNumber(start.width + dx, MIN_WIDTH, W - EDGE_MARGIN - start.x);
  }
  if (direction.includes('w')) {
    frame.width = clampNumber(start.width - dx, MIN_WIDTH, right - EDGE_MARGIN);
    frame.x = right - frame.width;
  }
  if (direction.includes('s')) {
    frame.height = clampNumber(start.height + dy, MIN_HEIGHT, H - EDGE_MARGIN - start.y);
  }
  if (direction.includes('n')) {
    frame.height = clampNumber(start.height - dy, MIN_HEIGHT, bottom - HEADER_SAFE_TOP);
    frame.y = bottom - frame.height;
  }
  return frame;
}

/** The same for the one edge of a docked panel that moves. */
export function resolveDockResize(start: Frame, dock: PanelDock, dx: number, dy: number): Frame {
  if (dock === 'bottom') {
    const highest = window.innerHeight - HEADER_SAFE_TOP - EDGE_MARGIN;
    return { ...start, height: clampNumber(start.height - dy, MIN_HEIGHT, highest) };
  }
  const width = start.width + (dock === 'left' ? dx : -dx);
  return { ...start, width: clampNumber(width, MIN_WIDTH, window.innerWidth - 2 * EDGE_MARGIN) };
}

export function defaultState(): TranscriptPanelPlacement {
  const { innerWidth: W, innerHeight: H } = window;
  const width = Math.min(768, W - 32);
  const height = Math.min(520, Math.max(280, Math.round(0.4 * H)));
  return {
    frame: clampFreeFrame({ x: (W - width) / 2, y: H - 16 - height, width, height }),
    dock: 'bottom',
    minimized: false,
    maximized: false,
  };
}

const STORAGE_KEY = 'voice-transcript-panel-placement';
const DOCKS: readonly unknown[] = [null, 'left', 'right', 'bottom'];

/** Nothing when nothing was stored that can be used. */
export function readStoredState(): TranscriptPanelPlacement | undefined {
  try {
    const stored = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null') as TranscriptPanelPlacement | null;
    if (!stored || !DOCKS.includes(stored.dock)) return undefined;
    const { x, y, width, height } = stored.frame;
    if (![x, y, width, height].every(Number.isFinite)) return undefined;
    return {
      frame: { x, y, width, height },
      dock: stored.dock,
      ...(stored.lastDock && DOCKS.includes(stored.lastDock) && { lastDock: stored.lastDock }),
      minimized: stored.minimized === true,
      maximized: stored.maximized === true,
    };
  } catch {
    return undefined;
  }
}

export function storeState(placement: TranscriptPanelPlacement): void {
  try {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(placement));
  } catch (error) {
    console.warn('[TranscriptPanel] The placement holds only for now:', error);
  }
}
