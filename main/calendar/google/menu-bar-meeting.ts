/*
 * Turns a calendar snapshot into one line of text: it takes the first listed event that starts by
 * the end of the local day, counts the minutes left and words them in the given language.
 */
import { type CalendarSnapshot, getListedEvents } from '#shared/calendar/calendar-snapshot.ts';
import { cutText } from '#shared/texts/cut-text.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';
import { MENU_BAR_TITLE_LENGTH } from '../constants.ts';

/** "Physics · in 5 min."; empty when no meeting comes today. */
export function formatMenuBarMeeting(
  snapshot: CalendarSnapshot,
  now: Date,
  language: SupportedUiLanguage,
): string {
  const endOfToday = new Date(now).setHours(23, 59, 59, 999);
  const next = getListedEvents(snapshot, now.getTime()).find(({ start }) => Date.parse(start) <= endOfToday);
  if (!next) return '';
  // Rounds up, so 20 seconds before the start it still says 1 minute, and “now” comes only at the
  // start itself.
  const minutes = Math.ceil((Date.parse(next.start) - now.getTime()) / 60_000);
  const start = relativeStart(minutes, language);
  if (next.title === '') return start;
  return `${cutText(next.title, MENU_BAR_TITLE_LENGTH).replace(/\s+…$/, '…')} · ${start}`;
}

function relativeStart(minutes: number, language: SupportedUiLanguage): string {
  const format = new Intl.RelativeTimeFormat(language, { numeric: 'auto', style: 'short' });
  if (minutes <= 0) return format.format(0, 'second');
  // Hours are rounded to the nearest: 61 minutes give 1, 90 give 2.
  return minutes < 60 ? format.format(minutes, 'minute') : format.format(Math.round(minutes / 60), 'hour');
}
