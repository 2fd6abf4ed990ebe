import type { PhrasingContent } from 'mdast';
import { isRichTextElement, type RichTextElement, type RichTextNode } from './value.ts';

/**
 * A markdown table has no cells that span others. Such a cell is written with a comment that says so, and the
 * places that it covers as empty cells: the other cells stay in their columns for every reader.
 */

const SPAN_COMMENT = /^<!-- span (\d+)x(\d+) -->$/;
/** A span from outside text must not make a table of any size. */
const LARGEST_SPAN = 1000;

interface CellSpan {
  colSpan?: number;
  rowSpan?: number;
}

function readSpan(cell: RichTextElement): { columns: number; rows: number } {
  return { columns: spanOf(cell.colSpan), rows: spanOf(cell.rowSpan) };
}

function spanOf(value: unknown): number {
  const span = Math.floor(Number(value));
  return span >= 1 ? Math.min(span, LARGEST_SPAN) : 1;
}

export function readCellSpan(content: PhrasingContent[]): { span: CellSpan; content: PhrasingContent[] } {
  const last = content.at(-1);
  const match = last?.type === 'html' ? SPAN_COMMENT.exec(last.value) : null;
  if (!match) return { span: {}, content };
  const columns = spanOf(match[1]);
  const rows = spanOf(match[2]);
  return {
    span: { ...(columns > 1 && { colSpan: columns }), ...(rows > 1 && { rowSpan: rows }) },
    content: content.slice(0, -1),
  };
}

export function writeCellSpan(cell: RichTextElement): PhrasingContent[] {
  const { columns, rows } = readSpan(cell);
  return columns * rows > 1 ? [{ type: 'html', value: `<!-- span ${columns}x${rows} -->` }] : [];
}

/** Leaves out the empty cells that stand where another cell reaches. */
export function withoutCoveredCells(rows: RichTextElement[]): RichTextElement[] {
  const cells = rows.flatMap((row) => row.children as RichTextElement[]);
  if (cells.every((cell) => cell.colSpan === undefined && cell.rowSpan === undefined)) return rows;
  const covered = new Set<string>();
  return rows.map((row, rowIndex) => ({
    ...row,
    children: row.children.filter((cell, column) => {
      if (covered.has(`${rowIndex}:${column}`)) return false;
      cover(covered, cell as RichTextElement, rowIndex, column);
      return true;
    }),
  }));
}

/** The table as a full grid: each cell at its column, nothing where another one reaches. */
export function toGrid(rows: readonly RichTextNode[]): (RichTextElement | undefined)[][] {
  const covered = new Set<string>();
  return rows.filter(isRichTextElement).map((row, rowIndex) => {
    const line: (RichTextElement | undefined)[] = [];
    const skipCovered = () => {
      while (covered.has(`${rowIndex}:${line.length}`)) line.push(undefined);
    };
    for (const cell of row.children.filter(isRichTextElement)) {
      skipCovered();
      cover(covered, cell, rowIndex, line.length);
      line.push(cell);
    }
    skipCovered();
    return line;
  });
}

function cover(covered: Set<string>, cell: RichTextElement, row: number, column: number): void {
  const { columns, rows } = readSpan(cell);
  for (let down = 0; down < rows; down++) {
    for (let right = 0; right < columns; right++) {
      if (down > 0 || right > 0) covered.add(`${row + down}:${column + right}`);
    }
  }
}
