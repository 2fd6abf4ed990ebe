import type { TextLookup } from './text-lookup.ts';

/** The "YYYY-MM-DD" at the start of a stored date or date-time. */
export function toDateOnly(date: string): string {
  // A row that others wrote may hold a number, or nothing.
  return String(date ?? '').slice(0, 10);
}

/** The calendar date where the user is, which near midnight isn't the UTC date. */
export function getLocalDateString(at: Date = new Date()): string {
  const twoDigits = (part: number) => String(part).padStart(2, '0');
  return `${at.getFullYear()}-${twoDigits(at.getMonth() + 1)}-${twoDigits(at.getDate())}`;
}

/** 2024. 5. 1 for 2024-05-01, in every language. */
export function formatDateFull(date: string): string {
  const [year, month, day] = toDateOnly(date).split('-');
  if (!month || !day) return toDateOnly(date);
  return `${year}. ${Number(month)}. ${Number(day)}`;
}

/** 05.01 for 2024-05-01. */
export function formatDateCompact(date: string): string {
  return toDateOnly(date).slice(5).replace('-', '.');
}

/** A zone at the end of a date-time: Z, +09:00 or +0900. */
const TIMEZONE_SUFFIX_PATTERN = /(?:Z|[+-]\d{2}:?\d{2})$/;

/** The database writes "YYYY-MM-DD HH:MM:SS" in UTC without saying so. */
export function parseSqliteDatetime(text: string): Date {
  const written = String(text ?? '').replace(' ', 'T');
  return new Date(TIMEZONE_SUFFIX_PATTERN.test(written) ? written : `${written}Z`);
}

/** Further back than any zone's yesterday. */
const LONG_PAST_MS = 4 * 24 * 60 * 60 * 1000;

/** The heading of a day's notes. */
export function getDateLabel(date: string, t: TextLookup, now: Date = new Date()): string {
  const day = toDateOnly(date);
  // A long list has thousands of days, and dates where the user is are slow to work out.
  if (now.getTime() - Date.parse(day) > LONG_PAST_MS) return formatDateFull(date);
  if (day === getLocalDateString(now)) return t('today');
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (day === getLocalDateString(yesterday)) return t('yesterday');
  return formatDateFull(date);
}
