import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';

/** Where the pill floats that tells of a recording elsewhere: in the window's corner, but over nothing that is needed. */

const MARGIN = 24;
const GAP = 8;

export interface DockedRoom {
  bottom: number;
  right: number;
}

const docked = new Set<DockedRoom>();
const controls = new Set<HTMLElement>();
const listeners = new Set<() => void>();

function tell(): void {
  for (const listener of [...listeners]) listener();
}

/** Keeps the pill away from what a screen has docked at the window's edges. */
export function useOverlayClearance({ bottom, right }: DockedRoom): void {
  useEffect(() => {
    const room = { bottom, right };
    docked.add(room);
    tell();
    return () => {
      docked.delete(room);
      tell();
    };
  }, [bottom, right]);
}

/** The `ref` of controls that the pill mustn't cover: it goes above them. */
export function keepInReach(element: HTMLElement | null): (() => void) | undefined {
  if (!element) return undefined;
  controls.add(element);
  tell();
  return () => {
    controls.delete(element);
    tell();
  };
}

/** From the window's lower right corner, for a pill that is on the page. */
export function useOverlayPlace(pill: RefObject<HTMLElement | null>, isShown: boolean): DockedRoom {
  const [place, setPlace] = useState<DockedRoom>({ bottom: MARGIN, right: MARGIN });
  useLayoutEffect(() => {
    if (!isShown) return;
    const place = () => {
      const { offsetWidth: width = 0, offsetHeight: height = 0 } = pill.current ?? {};
      const next = placeOverlay(
        { width, height },
        [...docked],
        [...controls].map((element) => element.getBoundingClientRect()),
        { width: window.innerWidth, height: window.innerHeight },
      );
      setPlace((before) => (before.bottom === next.bottom && before.right === next.right ? before : next));
    };
    const sizes = new ResizeObserver(place);
    const follow = () => {
      sizes.disconnect();
      // Each tells its size at once, and so has the pill placed.
      for (const element of [pill.current, ...controls]) if (element) sizes.observe(element);
      place();
    };
    follow();
    listeners.add(follow);
    window.addEventListener('resize', place);
    return () => {
      listeners.delete(follow);
      window.removeEventListener('resize', place);
      sizes.disconnect();
    };
  }, [pill, isShown]);
  return place;
}

type Size = Record<'width' | 'height', number>;
type Box = Record<'left' | 'right' | 'top' | 'bottom', number>;

export function placeOverlay(
  pill: Size,
  rooms: readonly DockedRoom[],
  boxes: readonly Box[],
  window: Size,
): DockedRoom {
  const right = MARGIN + Math.max(0, ...rooms.map((room) => room.right));
  let bottom = MARGIN + Math.max(0, ...rooms.map((room) => room.bottom));
  // From below, for above one of them there may be the next.
  for (const box of boxes.toSorted((one, other) => other.bottom - one.bottom)) {
    const lower = window.height - bottom;
    const isBeside = box.right <= window.width - right - pill.width || box.left >= window.width - right;
    if (isBeside || box.top >= lower + GAP || box.bottom <= lower - pill.height) continue;
    bottom = window.height - box.top + GAP;
  }
  return { bottom, right };
}
