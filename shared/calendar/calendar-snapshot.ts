export interface CalendarEvent {
  id: string;
  /** May be empty. */
  title: string;
  /** ISO 8601. */
  start: string;
  end: string;
  allDay: boolean;
  calendarId: string;
  meetingUrl: string | null;
}

/** What is known of the user's calendars: the meetings until the end of tomorrow. */
export interface CalendarSnapshot {
  signedIn: boolean;
  connected: boolean;
  /** Of the connected calendar account. */
  email?: string;
  /** One that is in two calendars is there twice. */
  events: CalendarEvent[];
  calendars: { id: string; name: string; color: string | null }[];
  preferences: {
    showEventsWithoutParticipants: boolean;
    /** Null until the user has chosen: then all of them. */
    visibleCalendarIds: string[] | null;
  };
  /** Epoch milliseconds; null before the calendar was ever asked. */
  fetchedAt: number | null;
}

export const NO_CALENDAR: CalendarSnapshot = {
  signedIn: false,
  connected: false,
  events: [],
  calendars: [],
  preferences: { showEventsWithoutParticipants: true, visibleCalendarIds: null },
  fetchedAt: null,
};

/** The calendars whose meetings are shown. */
export function getVisibleCalendarIds(snapshot: CalendarSnapshot | null | undefined): Set<string> {
  if (!snapshot) return new Set();
  const { calendars, events, preferences } = snapshot;
  const all = [...calendars.map(({ id }) => id), ...events.map(({ calendarId }) => calendarId)];
  return new Set(preferences.visibleCalendarIds ?? all);
}
