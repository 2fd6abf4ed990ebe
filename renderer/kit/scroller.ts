import { createContext, useLayoutEffect, useState } from 'react';

/** The element that scrolls the long lists inside it. */
export const Scroller = createContext<HTMLElement | null>(null);

/** How far the list begins below the top of what scrolls; what is above it may grow and shrink. */
export function useOffsetIn(scroller: HTMLElement | null, list: { current: HTMLElement | null }): number {
  const [offset, setOffset] = useState(0);
  useLayoutEffect(() => {
    const content = scroller?.firstElementChild;
    if (!scroller || !content) return;
    const measure = () => {
      if (!list.current) return;
      const top = list.current.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
      setOffset(Math.round(top + scroller.scrollTop));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(content);
    return () => observer.disconnect();
  }, [scroller, list]);
  return offset;
}
