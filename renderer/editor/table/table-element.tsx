/*
 * Draws tables and their cells in the editor, with a floating toolbar to add or delete rows and
 * columns or to remove the table. GfmTableFloatingToolbar mounts TableToolbar only while its table
 * is selected, and the ref to its frame serves both as the popover's anchor and as the target of
 * the visibility check. The row and column buttons pass the editor alone, so they depend on the
 * selection still being in the table; removing the table goes by its element instead.
 */
import {
  deleteColumn,
  deleteRow,
  getColSpan,
  getRowSpan,
  insertTableColumn,
  insertTableRow,
} from '@platejs/table';
import { ArrowDown, ArrowLeft, ArrowRight, ArrowUp, type LucideIcon, Trash2, X } from 'lucide-react';
import type { SlateEditor } from 'platejs';
import { useEditorReadOnly, useEditorRef, useEditorSelector, useSelected } from 'platejs/react';
import { Toolbar } from 'radix-ui';
import { type RefObject, useEffect, useRef, useState } from 'react';
import { Popover, PopoverAnchor, PopoverContent } from '#renderer/kit/popover.tsx';
import { scrollerAround } from '../note-editor-registry.ts';
import { toolbarKeys } from '../toolbar/reach-toolbar.ts';
import { ToolbarButton, ToolbarGroup } from '../toolbar/toolbar.tsx';
import type { ElementViewProps } from '../views/element-view.ts';
import { tableBorders } from '../views/table-view.tsx';

/** All cells look alike here, whatever sizes and colours are stored with them. */
export function GfmTableElement({ element, attributes, children }: ElementViewProps) {
  return (
    <div {...attributes} className="overflow-x-auto py-5">
      <GfmTableFloatingToolbar element={element}>
        <table className={`w-full table-auto ${tableBorders(element)}`}>
          <tbody>{children}</tbody>
        </table>
      </GfmTableFloatingToolbar>
    </div>
  );
}

interface CellProps extends ElementViewProps {
  isHeader: boolean;
}

/**
 * Both kinds of cell are drawn here and differ only in their tag. The classes for left alignment
 * and normal weight take back the centred bold text that browsers give a th.
 */
export function GfmTableCellElementBase({ element, attributes, children, isHeader }: CellProps) {
  const Cell = isHeader ? 'th' : 'td';
  return (
    <Cell
      {...attributes}
      className="border border-border bg-background px-3 py-2 text-left align-top font-normal [th]:*:m-0"
      colSpan={getColSpan(element as never)}
      rowSpan={getRowSpan(element as never)}
    >
      {children}
    </Cell>
  );
}

export function GfmTableCellElement(props: ElementViewProps) {
  return <GfmTableCellElementBase {...props} isHeader={false} />;
}

export function GfmTableCellHeaderElement(props: ElementViewProps) {
  return <GfmTableCellElementBase {...props} isHeader />;
}

interface TableAction {
  label: string;
  icon: LucideIcon;
  run(editor: SlateEditor): void;
}

/**
 * Without an option the library inserts after the current row, so only "before" has to be said.
 * The labels double as React keys and must differ within a list.
 */
const ROW_ACTIONS: TableAction[] = [
  { label: 'Insert row before', icon: ArrowUp, run: (editor) => insertTableRow(editor, { before: true }) },
  { label: 'Insert row after', icon: ArrowDown, run: (editor) => insertTableRow(editor) },
  { label: 'Delete row', icon: X, run: deleteRow },
];

const COLUMN_ACTIONS: TableAction[] = [
  {
    label: 'Insert column before',
    icon: ArrowLeft,
    run: (editor) => insertTableColumn(editor, { before: true }),
  },
  { label: 'Insert column after', icon: ArrowRight, run: (editor) => insertTableColumn(editor) },
  { label: 'Delete column', icon: X, run: deleteColumn },
];

/** Only the table that has the caret needs the toolbar, and a note may have a thousand. */
export function GfmTableFloatingToolbar({
  element,
  children,
}: Pick<ElementViewProps, 'element' | 'children'>) {
  const frame = useRef<HTMLDivElement>(null);
  // An unselected table pays for this one subscription; the hooks that follow the editor and the
  // scroll position live in TableToolbar and start when it mounts.
  const isSelected = useSelected();
  return (
    <>
      <div ref={frame}>{children}</div>
      {isSelected && <TableToolbar element={element} table={frame} />}
    </>
  );
}

interface TableToolbarProps {
  element: ElementViewProps['element'];
  table: RefObject<HTMLElement | null>;
}

function TableToolbar({ element, table }: TableToolbarProps) {
  const editor = useEditorRef();
  const isReadOnly = useEditorReadOnly();
  const isCollapsed = useEditorSelector((current) => current.api.isCollapsed(), []);
  const isInView = useIsInView(table);
  // This has to stay below the hooks, which must run in every render. An expanded selection, such
  // as one across several cells, hides the toolbar too.
  if (isReadOnly || !isCollapsed || !isInView) return null;
  const deleteTable = () => {
    // Looked up at the click, as edits further up may have moved the table since it was drawn.
    // Without a path nothing is removed, but the editor still gets the focus back.
    const path = editor.api.findPath(element as never);
    if (path) editor.tf.removeNodes({ at: path });
    editor.tf.focus();
  };
  // The popover is open for as long as it is mounted; showing and hiding is done by the return
  // above and by the parent. It is not modal and does not take the focus on opening, so the user
  // can go on typing in the cell.
  return (
    <Popover modal={false} open>
      <PopoverAnchor virtualRef={table as RefObject<HTMLElement>} />
      <PopoverContent
        className="z-40 w-auto p-1 print:hidden"
        collisionPadding={{ bottom: coveredBelow(table.current) }}
        contentEditable={false}
        onOpenAutoFocus={(event) => event.preventDefault()}
        side="bottom"
      >
        <Toolbar.Root {...toolbarKeys(editor)} aria-label="Table" className="flex items-center">
          <ToolbarGroup>{ROW_ACTIONS.map((action) => actionButton(editor, action))}</ToolbarGroup>
          <ToolbarGroup>{COLUMN_ACTIONS.map((action) => actionButton(editor, action))}</ToolbarGroup>
          <ToolbarGroup>
            <ToolbarButton aria-label="Delete table" onClick={deleteTable} tooltip="Delete table">
              <Trash2 aria-hidden />
            </ToolbarButton>
          </ToolbarGroup>
        </Toolbar.Root>
      </PopoverContent>
    </Popover>
  );
}

/**
 * Preventing the default of mouse down keeps focus and selection in the editor, and run needs that
 * selection to know which row or column is meant.
 */
function actionButton(editor: SlateEditor, { label, icon: Icon, run }: TableAction) {
  return (
    <ToolbarButton
      aria-label={label}
      key={label}
      onClick={() => run(editor)}
      onMouseDown={(event) => event.preventDefault()}
      tooltip={label}
    >
      <Icon aria-hidden />
    </ToolbarButton>
  );
}

/** How much of the window's lower end the note's own controls take. */
function coveredBelow(table: HTMLElement | null): number {
  // Without a table or a scroller around it nothing is taken to be covered.
  const scroller = table && scrollerAround(table);
  if (!scroller) return 0;
  const { bottom } = scroller.getBoundingClientRect();
  // In a window 900 high, a scroller that ends at 880 with a bottom scroll padding of 60px gives
  // 20 + 60 = 80. A padding of "auto" parses to NaN and counts as 0.
  return (
    window.innerHeight - bottom + (Number.parseFloat(getComputedStyle(scroller).scrollPaddingBottom) || 0)
  );
}

/** Whether any part of the table is inside the editor's scroller; true until that is known. */
function useIsInView(target: RefObject<HTMLElement | null>): boolean {
  const [isInView, setIsInView] = useState(true);
  useEffect(() => {
    const root = target.current && scrollerAround(target.current);
    // Without a scroller there is nothing to measure against, so the state stays true and the
    // toolbar is not held back.
    if (!target.current || !root) return;
    // With the scroller as root, a table scrolled out of it counts as gone even where that spot
    // still lies inside the window.
    const observer = new IntersectionObserver(([entry]) => setIsInView(entry?.isIntersecting ?? true), {
      root,
      threshold: [0, 0.1],
    });
    observer.observe(target.current);
    // Runs when the toolbar unmounts, for instance when the caret leaves the table, so no observer
    // outlives it.
    return () => observer.disconnect();
  }, [target]);
  return isInView;
}
