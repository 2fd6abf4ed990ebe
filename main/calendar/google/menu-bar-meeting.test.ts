/*
 * Checks the menu bar text for meetings placed at offsets from one fixed noon: wording, rounding,
 * shortened titles and the end of the day.
 */
import { expect, test } from 'vitest';
import { NO_CALENDAR } from '#shared/calendar/calendar-snapshot.ts';
import { makeMeeting } from '#tests/services/calendar.ts';
import { formatMenuBarMeeting } from './menu-bar-meeting.ts';

// Noon plus 15 hours is 03:00 tomorrow, hence the empty text; 90 minutes are 1.5 hours and round
// up to 2.
test.each([
  [-30, 'Physics', 'Physics · now'],
  [59, 'Physics', 'Physics · in 59 min.'],
  [61, 'Physics', 'Physics · in 1 hr.'],
  [90, '', 'in 2 hr.'],
  [5, 'Introduction to the theory of everything', 'Introduction to the theory of… · in 5 min.'],
  [15 * 60, 'Tomorrow', ''],
])('in %i minutes: the menu bar says “%s”', (minutes, title, text) => {
  const now = new Date(2026, 4, 4, 12, 0);
  const at = (offset: number) => new Date(now.getTime() + offset * 60_000).toISOString();
  const event = { ...makeMeeting(title, 0), start: at(minutes), end: at(minutes + 60) };
  expect(formatMenuBarMeeting({ ...NO_CALENDAR, connected: true, events: [event] }, now, 'en')).toBe(text);
});
