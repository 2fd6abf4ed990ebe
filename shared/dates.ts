import type { TextLookup } from './text-lookup.ts';

/** The "YYYY-MM-DD" at the start of a stored date or date-time. */
export function toDateOnly(date: string): string {
  return date.slice(0, 10);
}

/** The calendar date where the user is, which near midnight isn't the UTC date. */
export function getLocalDateString(at: Date = new Date()): string {
  const twoDigits = (part: number) => String(part).padStart(2, '0');
  return `${at.getFullYear()}-${twoDigits(at.getMonth() + 1)}-${twoDigits(at.getDate())}`;
}

/** 2024. 5. 1 for 2024-05-01, in every language. */
export function formatDateFull(date: string): string {
  const [year, month, day] = toDateOnly(date).split('-');
  return `${year}. ${Number(month)}. ${Number(day)}`;
}

/** The heading of a day's notes. */
export function getDateLabel(date: string, t: TextLookup, now: Date = new Date()): string {
  const day = toDateOnly(date);
  if (day === getLocalDateString(now)) return t('today');
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (day === getLocalDateString(yesterday)) return t('yesterday');
  return formatDateFull(date);
}
