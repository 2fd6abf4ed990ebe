import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';

const MAX_FRAMES = 12;
/** New rows are measured once they are drawn, which moves the end again. */
const SETTLED_FRAMES = 3;
const SETTLED_PX = 1;
/** A reader this near the end hasn't left it. */
const NEAR_END_PX = 48;

const distanceFromEnd = ({ scrollHeight, scrollTop, clientHeight }: Element) =>
  scrollHeight - scrollTop - clientHeight;

/**
 * Keeps a list that grows at its end until the reader goes up, and again once they have come back. `content` is
 * whatever makes it grow.
 */
export function usePinnedEnd(
  scroller: RefObject<HTMLElement | null>,
  {
    isLive,
    isHeld,
    content,
  }: { isLive: boolean /** Nothing moves meanwhile. */; isHeld: boolean; content: unknown },
): void {
  const isStuck = useRef(false);
  const isPinning = useRef(false);
  const cancel = useRef<() => void>(() => {});

  const pin = useCallback(() => {
    cancel.current();
    let [frame, frames, settled] = [0, 0, 0];
    isPinning.current = true;
    const end = () => {
      cancelAnimationFrame(frame);
      isPinning.current = false;
    };
    cancel.current = end;
    const step = () => {
      const area = scroller.current;
      if (!area || !isStuck.current) return end();
      settled = distanceFromEnd(area) < SETTLED_PX ? settled + 1 : 0;
      area.scrollTop = area.scrollHeight;
      if (++frames >= MAX_FRAMES || settled >= SETTLED_FRAMES) end();
      else frame = requestAnimationFrame(step);
    };
    step();
  }, [scroller]);
  useEffect(() => () => cancel.current(), []);

  // The last lines come a moment after the recording has ended.
  useLayoutEffect(() => {
    if (isLive) isStuck.current = true;
  }, [isLive]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever is new moves the end
  useLayoutEffect(() => {
    if (isStuck.current && !isHeld) pin();
  }, [pin, isLive, isHeld, content]);

  useEffect(() => {
    const area = scroller.current;
    if (!area) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    let lastTop = area.scrollTop;
    const follow = () => {
      if (timer !== undefined || !(isLive || isStuck.current)) return;
      // Once the frame is drawn: asked for earlier, the place would make the page lay out twice.
      timer = setTimeout(() => {
        timer = undefined;
        const isGoingUp = area.scrollTop < lastTop;
        lastTop = area.scrollTop;
        // A list that has just grown is far from its end too, though nobody has left it.
        if (distanceFromEnd(area) <= NEAR_END_PX) isStuck.current = true;
        else if (isGoingUp && !isPinning.current) isStuck.current = false;
      });
    };
    // Also while the list is being moved to its end.
    const leave = ({ deltaY }: WheelEvent) => {
      if (deltaY < 0) isStuck.current = false;
    };
    // In another size the same lines end elsewhere, though nobody has left their end.
    const resized = new ResizeObserver(() => {
      if (isStuck.current && !isHeld) pin();
    });
    resized.observe(area);
    area.addEventListener('scroll', follow, { passive: true });
    area.addEventListener('wheel', leave, { passive: true });
    return () => {
      clearTimeout(timer);
      resized.disconnect();
      area.removeEventListener('scroll', follow);
      area.removeEventListener('wheel', leave);
    };
  }, [scroller, isLive, isHeld, pin]);
}
