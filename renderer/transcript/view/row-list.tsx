import { defaultRangeExtractor, type Range, useVirtualizer, type Virtualizer } from '@tanstack/react-virtual';
import { type ReactNode, type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react';
import { useNextRowFocus } from '#renderer/kit/use-next-row-focus.ts';
import type { TranscriptRow } from './rows.ts';

export type RowVirtualizer = Virtualizer<HTMLDivElement, Element>;

/** Drawn above and below what is seen, so that quick scrolling shows no gaps. */
const OVERSCAN_ROWS = 6;
const NEAR_END_PX = 48;
/** Of a row without its text: its margins, and the line with the time. */
const ROW_FRAME_HEIGHT = 36;
const LINE_HEIGHT = 24;
const SIDE_PADDING = 40;
const LETTER_WIDTH = 7.2;
/** Korean, Chinese and Japanese letters are about twice as wide. */
const WIDE_LETTER = /[\u1100-\u11ff\u2e80-\ud7af\uf900-\ufaff]/;

/** So near the truth that the scroll bar doesn't jump as rows are drawn and measured. */
function estimateHeight({ group, section }: TranscriptRow, width: number): number {
  const segments = group?.segments ?? section.segments ?? [];
  const length =
    segments.reduce((sum, { text }) => sum + text.length + 1, 0) || section.originalText?.length || 0;
  const isWide = WIDE_LETTER.test(segments[0]?.text ?? section.originalText ?? '');
  const lines = Math.ceil((length * LETTER_WIDTH * (isWide ? 1.8 : 1)) / Math.max(100, width - SIDE_PADDING));
  return ROW_FRAME_HEIGHT + Math.max(1, lines) * LINE_HEIGHT;
}

/** Only the rows near the view exist, so a lecture of three hours scrolls as a short talk does. */
export function useRowVirtualizer(
  rows: readonly TranscriptRow[],
  scroller: RefObject<HTMLDivElement | null>,
  /** A row that stays when it is scrolled away: it is being typed into. */
  keptIndex: number,
): RowVirtualizer {
  const [width, setWidth] = useState(0);
  // Held as they are: with new ones the place of every row is worked out again, at each scroll.
  const getItemKey = useCallback((index: number) => rows[index]?.key ?? index, [rows]);
  const estimateSize = useCallback(
    (index: number) => estimateHeight(rows[index] as TranscriptRow, width),
    [rows, width],
  );
  const rangeExtractor = useCallback(
    (range: Range) => {
      const seen = defaultRangeExtractor(range);
      if (keptIndex < 0 || seen.includes(keptIndex)) return seen;
      return [...seen, keptIndex].sort((a, b) => a - b);
    },
    [keptIndex],
  );
  const virtualizer = useVirtualizer<HTMLDivElement, Element>({
    count: rows.length,
    getScrollElement: () => scroller.current,
    estimateSize,
    getItemKey,
    overscan: OVERSCAN_ROWS,
    rangeExtractor,
    useAnimationFrameWithResizeObserver: false,
  });
  useLayoutEffect(() => {
    const area = scroller.current;
    if (!area) return;
    const observer = new ResizeObserver(() => setWidth(area.clientWidth));
    observer.observe(area);
    setWidth(area.clientWidth);
    return () => observer.disconnect();
  }, [scroller]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: in another width every text breaks elsewhere
  useLayoutEffect(() => {
    const offset = virtualizer.scrollOffset ?? 0;
    const seen = offset + (virtualizer.scrollRect?.height ?? 0);
    const isAtEnd = seen >= virtualizer.getTotalSize() - NEAR_END_PX;
    // A place between two rows counts as the lower one's.
    const first = virtualizer.getVirtualItemForOffset(offset + 1)?.index;
    virtualizer.measure({ keepMeasured: true });
    if (offset <= 0 || first === undefined) return;
    // The reader stays where they were.
    if (isAtEnd) virtualizer.scrollToIndex(rows.length - 1, { align: 'end' });
    else virtualizer.scrollToIndex(first, { align: 'start' });
  }, [width]);
  return virtualizer;
}

export function RowList({
  rows,
  virtualizer,
  children,
}: {
  rows: readonly TranscriptRow[];
  virtualizer: RowVirtualizer;
  children: (index: number) => ReactNode;
}) {
  const list = useRef<HTMLDivElement>(null);
  const focusHandlers = useNextRowFocus(rows, list);
  return (
    <div
      ref={list}
      className="relative w-full"
      style={{ height: virtualizer.getTotalSize() }}
      {...focusHandlers}
    >
      {virtualizer.getVirtualItems().map(({ index, key, start }) => (
        <div
          key={key}
          ref={virtualizer.measureElement}
          data-index={index}
          className="absolute inset-x-0 top-0"
          style={{ transform: `translateY(${start}px)` }}
        >
          {children(index)}
        </div>
      ))}
    </div>
  );
}
