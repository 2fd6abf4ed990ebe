/*
 * Draws a table with the browser's own table tags, inside a frame that scrolls sideways. Widths,
 * heights and spans are read from stored fields and turned into numbers; zero or something
 * unreadable leaves the attribute out, so that the browser decides. How borders meet is chosen
 * once for the whole table from its size, while each cell sets the sides of its own.
 */
import type { CSSProperties } from 'react';
import { isRichTextElement, type RichTextElement, type RichTextNode } from '#shared/rich-text/value.ts';
import type { ElementViewProps } from './element-view.ts';

const MOST_JOINED_BORDERS = 50_000;
/**
 * A missing, zero or unreadable `colSpan` counts as one column, and so does a node that is no
 * element.
 */
const widthOf = (cell: RichTextNode) => (isRichTextElement(cell) && Number(cell.colSpan)) || 1;

/**
 * The look of a table's borders. Joining them takes a browser time for each place of the table, also where there is no cell:
 * half a minute for a wide row over thousands of short ones.
 */
export function tableBorders({ children }: RichTextElement): string {
  const widths = children.map((row) =>
    isRichTextElement(row) ? row.children.reduce((sum, cell) => sum + widthOf(cell), 0) : 0,
  );
  // The widest row times the number of rows, gaps included: one row of 100 cells above 600 rows of
  // a single cell makes 100 × 601 = 60,100 places, so the borders stay separate although there are
  // only 700 cells. `reduce` also avoids spreading a very long list into the arguments of
  // `Math.max`; a table without rows gives 0.
  const places = widths.reduce((most, width) => Math.max(most, width), 0) * widths.length;
  return places > MOST_JOINED_BORDERS ? 'border-separate border-spacing-0' : 'border-collapse';
}

export function TableElementStatic({ element, attributes, children }: ElementViewProps) {
  // A width of 0 leaves the column to the browser: of `[0, 200, 0]` only the second is fixed. With
  // nothing but zeros the column group is left out altogether.
  const columns = Array.isArray(element.colSizes) ? (element.colSizes as number[]) : [];
  return (
    <div
      {...attributes}
      className="my-4 overflow-x-auto"
      style={{ paddingLeft: Number(element.marginLeft) || undefined }}
    >
      <table className={`w-full table-fixed ${tableBorders(element)}`}>
        {columns.some((width) => width > 0) && (
          <colgroup>
            {columns.map((width, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is its position
              <col key={index} style={{ width: width || undefined }} />
            ))}
          </colgroup>
        )}
        <tbody>{children}</tbody>
      </table>
    </div>
  );
}

export function TableRowElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <tr {...attributes} style={{ height: Number(element.size) || undefined }}>
      {children}
    </tr>
  );
}

interface BorderSide {
  size?: number;
  color?: string;
  style?: string;
}

/**
 * The keys are the names under which a cell stores its sides, the values what completes `border`
 * to a style property, as in `borderTop`.
 */
const SIDES = { top: 'Top', right: 'Right', bottom: 'Bottom', left: 'Left' } as const;

function cellStyle(cell: RichTextElement): CSSProperties {
  const borders = (cell.borders ?? {}) as Record<string, BorderSide | undefined>;
  const style: Record<string, unknown> = { minWidth: 120, maxWidth: 240 };
  // A `background` could also name a picture to load, in more ways than a filter knows.
  if (typeof cell.background === 'string') style.backgroundColor = cell.background;
  for (const [side, name] of Object.entries(SIDES)) {
    const border = borders[side];
    // A side without an entry keeps the border from the cell's class. An entry without a size
    // gives 1px, and size 0 gives `0px none`, which takes the class's border away; where borders
    // are joined, the neighbouring cell's line can still show there.
    if (border)
      style[`border${name}`] =
        `${Number(border.size ?? 1)}px ${border.size === 0 ? 'none' : 'solid'} var(--border)`;
  }
  return style;
}

export function TableCellElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <td
      {...attributes}
      className="border border-border px-3 py-2 align-top"
      colSpan={Number(element.colSpan) || undefined}
      rowSpan={Number(element.rowSpan) || undefined}
      style={cellStyle(element)}
    >
      {children}
    </td>
  );
}

export function TableCellHeaderElementStatic({ element, attributes, children }: ElementViewProps) {
  return (
    <th
      {...attributes}
      className="border border-border px-3 py-2 text-left align-top font-normal"
      colSpan={Number(element.colSpan) || undefined}
      rowSpan={Number(element.rowSpan) || undefined}
      style={cellStyle(element)}
    >
      {children}
    </th>
  );
}
