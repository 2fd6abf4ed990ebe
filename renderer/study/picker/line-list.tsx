import { type ReactNode, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { cn } from '#renderer/kit/class-names.ts';

/** Drawn above and below what is seen, so that quick scrolling shows no gaps. */
const MARGIN = 200;

/** Where each line begins, and last where all end. */
function placesOf<Line>(lines: readonly Line[], heightOf: (line: Line) => number): Float64Array {
  const places = new Float64Array(lines.length + 1);
  let end = 0;
  for (const [index, line] of lines.entries()) {
    end += heightOf(line);
    places[index + 1] = end;
  }
  return places;
}

/** The line at this height. */
function lineAt(places: Float64Array, top: number): number {
  let [low, high] = [0, places.length - 1];
  while (low < high) {
    const middle = (low + high + 1) >> 1;
    if ((places[middle] ?? 0) <= top) low = middle;
    else high = middle - 1;
  }
  return low;
}

/**
 * A long list whose lines have known heights. Only those near the view exist, and working out which takes no time worth
 * speaking of: the whole list may be another one at each key.
 */
export function LineList<Line>({
  topic,
  lines,
  heightOf,
  draw,
  className,
}: {
  /** A list about something else is read from its top. */
  topic: string;
  lines: readonly Line[];
  heightOf: (line: Line) => number;
  draw: (line: Line) => ReactNode;
  className: string;
}) {
  const scroller = useRef<HTMLDivElement>(null);
  const [top, setTop] = useState(0);
  const scrolled = useRef(0);
  const [height, setHeight] = useState(0);
  const places = useMemo(() => placesOf(lines, heightOf), [lines, heightOf]);
  const [shownTopic, setShownTopic] = useState(topic);
  if (shownTopic !== topic) {
    setShownTopic(topic);
    setTop(0);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each topic
  useLayoutEffect(() => {
    // Asked for needlessly, it would have everything laid out at once.
    if (scrolled.current > 0) scroller.current?.scrollTo(0, 0);
  }, [topic]);
  useLayoutEffect(() => {
    const element = scroller.current as HTMLDivElement;
    const observer = new ResizeObserver(() => setHeight(element.clientHeight));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);

  const first = lineAt(places, top - MARGIN);
  const last = lineAt(places, top + height + MARGIN);
  return (
    <div
      ref={scroller}
      className={cn('overflow-y-auto', className)}
      onScroll={({ currentTarget }) => {
        scrolled.current = currentTarget.scrollTop;
        setTop(currentTarget.scrollTop);
      }}
    >
      <div className="relative" style={{ height: places.at(-1) }}>
        {lines.slice(first, last + 1).map((line, index) => {
          const place = places[first + index] ?? 0;
          return (
            <div
              // The rows stay and say something else: making new ones at each key takes longer.
              // biome-ignore lint/suspicious/noArrayIndexKey: a row keeps nothing of the line that it showed
              key={first + index}
              className="absolute inset-x-0 top-0"
              style={{ height: heightOf(line), transform: `translateY(${place}px)` }}
            >
              {draw(line)}
            </div>
          );
        })}
      </div>
    </div>
  );
}
