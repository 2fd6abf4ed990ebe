/** One thing that was measured, told so that whoever has never seen the code understands it. */
export interface Figure {
  /** In a few words. */
  name: string;
  /** What happens meanwhile, or what the user has of it. */
  means: string;
  value: number;
  unit: 'ms' | 's' | 'MB' | 'KB' | 'bytes' | '%' | 's a minute' | 'letters';
  /** The same done in another way or by another program, in the same unit. */
  beside?: { what: string; value: number };
  /** Where the middle one of many pairs tells more than the ratio of the two values. */
  times?: number;
  /** The target, for the value itself … */
  atMost?: number;
  /** … or for how many times as much it is as what it stands beside, … */
  atMostTimes?: number;
  /** … or for how much more. */
  atMostMore?: number;
}

const HEADS = ['What', 'In plain words', 'Measured', 'Compared with', 'Target', 'Reached'];
/** How wide each column is, and the blanks between two. */
const WIDTHS = [28, 46, 10, 26, 16, 13];
const GAP = '  ';

const NOTE = `Most figures are the middle one of several. Where two things were measured in turns, × is the middle one of the pairs, and so
may differ from what the two figures beside it give.`;

export const tableHead = (): string =>
  [NOTE, '', row(HEADS), WIDTHS.map((width) => '─'.repeat(width)).join(GAP)].join('\n');

export function rowOf(figure: Figure): string {
  const { name, means, value, unit, beside } = figure;
  const other = beside ? `${amount(beside.value, unit)}: ${beside.what}` : '';
  return row([name, means, amount(value, unit), other, ...judge(figure)]);
}

/** The target, and whether what is printed reaches it. */
export function judge(figure: Figure): [string, string] {
  const { unit, beside, atMost, atMostTimes, atMostMore } = figure;
  const value = Number(number(figure.value));
  const times = Number(number(figure.times ?? figure.value / (beside?.value ?? Number.NaN)));
  const more = Number(number(figure.value - (beside?.value ?? Number.NaN)));
  if (atMost !== undefined) return [`${atMost} ${unit} or less`, answer(value <= atMost)];
  if (atMostTimes !== undefined)
    return [`${atMostTimes} times or less`, answer(times <= atMostTimes, `${number(times)} ×`)];
  if (atMostMore !== undefined)
    return [`${atMostMore} ${unit} more or less`, answer(more <= atMostMore, amount(more, unit))];
  return ['', beside ? `(${number(times)} ×)` : ''];
}

const answer = (isReached: boolean, what = '') => `${isReached ? 'yes' : 'NO'}${what && `, ${what}`}`;
const amount = (value: number, unit: string) => `${number(value)} ${unit}`;
const number = (value: number) => value.toFixed(Math.abs(value) < 10 ? 2 : Math.abs(value) < 100 ? 1 : 0);

/** Texts that are too long for their column go on in the next line. */
function row(cells: readonly string[]): string {
  const columns = cells.map((text, column) => wrap(text, WIDTHS[column] ?? 0));
  const height = Math.max(...columns.map((lines) => lines.length));
  return Array.from({ length: height }, (_, line) =>
    columns
      .map((lines, column) => (lines[line] ?? '').padEnd(WIDTHS[column] ?? 0))
      .join(GAP)
      .trimEnd(),
  ).join('\n');
}

function wrap(text: string, width: number): string[] {
  const indent = text.slice(0, text.length - text.trimStart().length);
  const lines: string[] = [];
  let line = indent;
  for (const word of text.trim().split(' ')) {
    const longer = line === indent ? line + word : `${line} ${word}`;
    if (longer.length > width && line !== indent) lines.push(line);
    line = longer.length > width && line !== indent ? indent + word : longer;
  }
  return [...lines, line];
}
