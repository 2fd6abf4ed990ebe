/**
 * Turns a stored date into the words shown for it: a prompt, a name for a day next to now, or the
 * date in the reader's locale.
 */
const DAY_NAMES = new Map([
  [-1, 'Yesterday'],
  [0, 'Today'],
  [1, 'Tomorrow'],
]);

function readDay(date: string): Date {
  // "2026-03-04" alone would be read as midnight in Greenwich, which is the day before in the Americas.
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(date) ?? [];
  // Date counts months from 0, so "2026-03-04" becomes (2026, 2, 4).
  return day ? new Date(Number(year), Number(month) - 1, Number(day)) : new Date(date);
}

export function dateLabel(date: unknown, now = new Date()): string {
  if (typeof date !== 'string' || date === '') return 'Pick a date';
  const day = readDay(date);
  if (Number.isNaN(day.getTime())) return date;
  // Date carries over the ends of months: on 1 March the offset -1 asks for day 0, the last of
  // February.
  const name = [...DAY_NAMES].find(
    ([offset]) =>
      new Date(now.getFullYear(), now.getMonth(), now.getDate() + offset).toDateString() ===
      day.toDateString(),
  )?.[1];
  return name ?? day.toLocaleDateString(undefined, { day: 'numeric', month: 'long', year: 'numeric' });
}
