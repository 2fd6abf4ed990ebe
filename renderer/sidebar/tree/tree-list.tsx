import { defaultRangeExtractor, type Range, useVirtualizer } from '@tanstack/react-virtual';
import { useCallback, useContext, useEffect, useMemo, useRef } from 'react';
import { Scroller, useOffsetIn } from '#renderer/kit/scroller.ts';
import { SidebarGroupLabel, SidebarMenu } from '#renderer/kit/sidebar.tsx';
import { NewFolderField } from '../folders/new-folder-field.tsx';
import { TreeItem } from '../rows/tree-item.tsx';
import { useSidebarTreeController } from './tree-controller.tsx';
import type { TreeRow } from './tree-rows.ts';

const ROW_HEIGHT = 28;
const DATE_HEIGHT = 32;

/** Drawn above and below what is seen, so that quick scrolling shows no gaps. */
const OVERSCAN_ROWS = 4;

/** The rows of one section of a tree. Only those near the view exist, so thousands of notes scroll as ten do. */
export function TreeList({
  rows,
  label,
  overId,
  tabStopId,
  selectedRowId,
}: {
  rows: readonly TreeRow[];
  label: string;
  overId: string | null;
  tabStopId: string | null;
  /** The row of the open note, if there is one. */
  selectedRowId: string | undefined;
}) {
  const { addingFolderParentId } = useSidebarTreeController();
  const scroller = useContext(Scroller);
  const list = useRef<HTMLUListElement>(null);
  const scrollMargin = useOffsetIn(scroller, list);

  // The row that has the keyboard, and the one being typed into, stay when they are scrolled away.
  const kept = useMemo(() => {
    const isKept = (row: TreeRow) =>
      row.key === tabStopId || (row.kind === 'newFolder' && row.parentNodeId === addingFolderParentId);
    return rows.flatMap((row, index) => (isKept(row) ? index : []));
  }, [rows, tabStopId, addingFolderParentId]);
  const rangeExtractor = useCallback(
    (range: Range) => {
      const seen = defaultRangeExtractor(range);
      const others = kept.filter((index) => index < (seen[0] ?? 0) || index > (seen.at(-1) ?? -1));
      return others.length > 0 ? [...seen, ...others].sort((a, b) => a - b) : seen;
    },
    [kept],
  );
  // Held as they are: with new ones the place of every row is worked out again, at each scroll.
  const getItemKey = useCallback((index: number) => rows[index]?.key ?? index, [rows]);
  const estimateSize = useCallback(
    (index: number) => (rows[index]?.kind === 'date' ? DATE_HEIGHT : ROW_HEIGHT),
    [rows],
  );
  const virtualizer = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize,
    getItemKey,
    overscan: OVERSCAN_ROWS,
    scrollMargin,
    rangeExtractor,
    scrollPaddingStart: ROW_HEIGHT,
    scrollPaddingEnd: ROW_HEIGHT,
    // Both sections hear each scroll: drawing at once in the first would make the second lay out the page again.
    useFlushSync: false,
  });

  // A note that was opened elsewhere, such as a new one, may lie far from what is seen.
  const selectedIndex = useMemo(
    () => rows.findIndex((row) => row.key === selectedRowId),
    [rows, selectedRowId],
  );
  const latestIndex = useRef(selectedIndex);
  latestIndex.current = selectedIndex;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another note moves the view, not a row above it
  useEffect(() => {
    if (latestIndex.current >= 0) virtualizer.scrollToIndex(latestIndex.current, { align: 'auto' });
  }, [selectedRowId]);

  return (
    <SidebarMenu
      ref={list}
      role="tree"
      aria-label={label}
      className="relative block"
      style={{ height: virtualizer.getTotalSize() }}
    >
      {virtualizer.getVirtualItems().map(({ index, key, start }) => {
        const row = rows[index];
        if (!row) return null;
        const offset = start - scrollMargin;
        if (row.kind === 'node') {
          return (
            <TreeItem
              key={key}
              node={row.node}
              level={row.level}
              position={row.position}
              siblingCount={row.siblingCount}
              // Others needn't know, and so aren't drawn again while something is dragged over them.
              overId={overId === row.key ? overId : null}
              isTabStop={row.key === tabStopId}
              offset={offset}
            />
          );
        }
        return (
          <li key={key} role="none" className="absolute inset-x-0" style={{ top: offset }}>
            {row.kind === 'date' ? (
              <SidebarGroupLabel className="text-[11px] uppercase tracking-wide">
                {row.label}
              </SidebarGroupLabel>
            ) : (
              <NewFolderField parent={row.parentNodeId} level={row.level} />
            )}
          </li>
        );
      })}
    </SidebarMenu>
  );
}
