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
  /** The mail addresses of everybody besides the user. */
  participants: readonly string[];
}

/** What the user wants to see of the calendars; kept with the connection, for all devices. */
export interface CalendarPreferences {
  showEventsWithoutParticipants: boolean;
  /** Null until the user has chosen: then all of them. */
  visibleCalendarIds: string[] | null;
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
  preferences: CalendarPreferences;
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

/** What the user wants to hear of: a hidden calendar may be a colleague's, or nobody else's business. */
export function getShownEvents(snapshot: CalendarSnapshot): CalendarEvent[] {
  const visible = getVisibleCalendarIds(snapshot);
  return snapshot.events.filter(({ calendarId }) => visible.has(calendarId));
}

/** The meetings to list: those that have not ended yet, in the order in which they are known. */
export function getListedEvents(snapshot: CalendarSnapshot | null | undefined, now: number): CalendarEvent[] {
  if (!snapshot?.connected) return [];
  const { showEventsWithoutParticipants } = snapshot.preferences;
  const listed = new Map<string, CalendarEvent>();
  for (const event of getShownEvents(snapshot)) {
    if (listed.has(event.id) || event.allDay) continue;
    const isMeeting = event.participants.length > 0 || event.meetingUrl !== null;
    if (!isMeeting && !showEventsWithoutParticipants) continue;
    if (Date.parse(event.end) > now) listed.set(event.id, event);
  }
  return [...listed.values()];
}
