import { isRichTextElement, type RichTextElement, type RichTextNode } from './value.ts';

/**
 * So many places at most do the merged cells of a table take: every reader of it lays them out. Those within one row of an
 * ordinary width don't count, for a long table may have one in each.
 */
const MOST_MERGED_PLACES = 5_000;
/** Each row of a wide table may be one merged cell. */
const WIDEST_OF_FEW_CELLS = 100;

/** Cells reach no further than the table does. Pages and models name spans of any size. */
export function withPossibleSpans(rows: RichTextNode[]): RichTextNode[] {
  const cells = rows.flatMap((row) => (isRichTextElement(row) ? row.children.filter(isRichTextElement) : []));
  if (cells.every((cell) => spanOf(cell, 'col') === 1 && spanOf(cell, 'row') === 1)) return rows;
  const widest = Math.max(cells.length, WIDEST_OF_FEW_CELLS);
  let room = MOST_MERGED_PLACES;
  const clip = (cell: RichTextNode, rowsLeft: number, isNarrow: boolean): RichTextNode => {
    if (!isRichTextElement(cell)) return cell;
    let width = Math.min(spanOf(cell, 'col'), widest);
    let height = Math.min(spanOf(cell, 'row'), rowsLeft);
    if (width * height > 1 && !(isNarrow && height === 1)) {
      room -= width * height;
      if (room < 0) width = height = 1;
    }
    return withSpan(withSpan(cell, 'col', width), 'row', height);
  };
  const possible = rows.map((row, index) => {
    if (!isRichTextElement(row)) return row;
    const width = row.children.reduce(
      (sum, cell) => sum + (isRichTextElement(cell) ? spanOf(cell, 'col') : 0),
      0,
    );
    const isNarrow = width <= WIDEST_OF_FEW_CELLS;
    const children = row.children.map((cell) => clip(cell, rows.length - index, isNarrow));
    return children.every((cell, at) => cell === row.children[at]) ? row : { ...row, children };
  });
  return possible.every((row, at) => row === rows[at]) ? rows : possible;
}

type Direction = 'col' | 'row';

const attributeOf = (cell: RichTextElement, direction: Direction) =>
  (cell.attributes as Record<string, unknown> | undefined)?.[`${direction}span`];

/** As an editor reads it: cells of pasted pages have it among their attributes. */
function spanOf(cell: RichTextElement, direction: Direction): number {
  const span = cell[`${direction}Span`] ?? attributeOf(cell, direction);
  return Math.max(Math.floor(Number(span)) || 1, 1);
}

function withSpan(cell: RichTextElement, direction: Direction, span: number): RichTextElement {
  const isTooFar = (value: unknown) => value !== undefined && !(Number(value) <= span);
  const name = `${direction}Span`;
  const clipped = isTooFar(cell[name]) ? { ...cell, [name]: span } : cell;
  if (!isTooFar(attributeOf(cell, direction))) return clipped;
  const attributes = { ...(cell.attributes as object), [`${direction}span`]: String(span) };
  return { ...clipped, attributes };
}
