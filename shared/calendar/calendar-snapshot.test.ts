/*
 * Pins down which meetings `getListedEvents` keeps, with 09:00 UTC of one fixed day as now. Each
 * case lays its changes over one shared snapshot, whose events stand for the different rules, and
 * compares the remaining ids in order.
 */
import { expect, test } from 'vitest';
import {
  type CalendarEvent,
  type CalendarSnapshot,
  getListedEvents,
  NO_CALENDAR,
} from './calendar-snapshot.ts';

/**
 * Months count from zero, so this is 2 March; hour 24 rolls over to midnight of the 3rd.
 */
const at = (hour: number) => new Date(Date.UTC(2026, 2, 2, hour)).toISOString();
const event = (id: string, from: number, to: number, more: Partial<CalendarEvent> = {}): CalendarEvent => ({
  id,
  title: id,
  start: at(from),
  end: at(to),
  allDay: false,
  calendarId: 'work',
  meetingUrl: 'https://meet.example',
  participants: [],
  ...more,
});
const snapshot: CalendarSnapshot = {
  ...NO_CALENDAR,
  connected: true,
  events: [
    event('over', 8, 9),
    event('under way', 8, 10),
    event('holiday', 0, 24, { allDay: true }),
    event('focus', 11, 12, { meetingUrl: null }),
    event('lunch', 12, 13, { meetingUrl: null, participants: ['ann@example.com'] }),
    event('later', 14, 15),
    event('later', 14, 15, { calendarId: 'copy' }),
    event('private', 15, 16, { calendarId: 'home' }),
  ],
};
const list = (
  changes: Partial<CalendarSnapshot>,
  preferences: Partial<CalendarSnapshot['preferences']> = {},
) =>
  getListedEvents(
    { ...snapshot, ...changes, preferences: { ...snapshot.preferences, ...preferences } },
    Date.parse(at(9)),
  ).map(({ id }) => id);

test('meetings are listed until they end, each once, from the calendars that are shown', () => {
  // "over" ends exactly at now and drops out, since an end has to be later than now. The two
  // "later" share an id, so only the first stays.
  expect(list({})).toEqual(['under way', 'focus', 'lunch', 'later', 'private']);
  // "focus" has neither link nor participants; "lunch" stays for its participant alone.
  expect(list({}, { showEventsWithoutParticipants: false, visibleCalendarIds: ['work'] })).toEqual([
    'under way',
    'lunch',
    'later',
  ]);
  expect(list({ connected: false })).toEqual([]);
});
