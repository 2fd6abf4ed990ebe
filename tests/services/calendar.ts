import { randomUUID } from 'node:crypto';
import type { CalendarEvent, CalendarPreferences } from '#shared/calendar/calendar-snapshot.ts';
import type { CloudAccounts, CloudUser } from './accounts.ts';
import type { ServiceServer } from './server.ts';

/**
 * Its address is that of the Orvo account too: this cloud knows no calendar under another one.
 */
interface Connection {
  /** The calendar account whose meetings are seen. */
  readonly email: string;
  /** Taken back in the calendar's own settings, of which the cloud hears only when it asks for meetings. */
  isWithdrawn: boolean;
  /**
   * Replaced as a whole by a PATCH, so an object taken from here earlier keeps its old values.
   */
  preferences: CalendarPreferences;
}

export interface CloudCalendar {
  /** What is in the calendar of everybody who has connected one. */
  readonly events: CalendarEvent[];
  readonly calendars: { id: string; name: string; color: string | null }[];
  /** By the address of the account. */
  readonly connections: Map<string, Connection>;
  /** Without the browser, for tests that are about something else. */
  connect(email: string): void;
}

/** The user's calendar, and the pages in the browser on which one lets Orvo see it, refuses, or takes that back. */
export function addCalendarRoutes(server: ServiceServer, accounts: CloudAccounts): CloudCalendar {
  /** Whoever was sent to the browser, by what the address says. */
  const asked = new Map<string, CloudUser>();
  const calendar: CloudCalendar = {
    events: [],
    calendars: [{ id: 'work', name: 'Work', color: '#4a7bd0' }],
    connections: new Map(),
    // Connecting again puts a new connection in place of the old, which clears a withdrawal and
    // brings the first preferences back.
    connect: (email) =>
      void calendar.connections.set(email, {
        email,
        isWithdrawn: false,
        preferences: { showEventsWithoutParticipants: true, visibleCalendarIds: null },
      }),
  };
  const answer = (data: object) => Response.json({ data });

  server.on(
    'POST',
    '/api/google/connect',
    accounts.asUser((user) => {
      // The browser sends no access token, so this value in the address is what leads its requests
      // back to the user.
      const state = randomUUID();
      asked.set(state, user);
      return answer({ authUrl: `${server.url}/google/consent?state=${state}` });
    }),
  );
  server.on(
    'POST',
    '/api/google/disconnect',
    accounts.asUser(({ email }) => {
      calendar.connections.delete(email);
      return answer({});
    }),
  );
  server.on(
    'GET',
    '/api/google/status',
    accounts.asUser(({ email }) => {
      // Still answers that a withdrawn calendar is connected, until a request for events has
      // removed it.
      const connection = calendar.connections.get(email);
      return answer({ connected: connection !== undefined, email: connection?.email });
    }),
  );
  server.on(
    'GET',
    '/api/google/events',
    accounts.asUser(({ email }, request) => {
      const connection = calendar.connections.get(email);
      if (!connection) return Response.json({ error: 'not_connected' }, { status: 404 });
      if (connection.isWithdrawn) {
        // The first request after a withdrawal gets a 410, and the ones after it a 404, as if
        // nothing had ever been connected.
        calendar.connections.delete(email);
        return Response.json({ error: 'permission_withdrawn' }, { status: 410 });
      }
      const { searchParams } = new URL(request.url);
      // A missing or unreadable bound becomes NaN, with which no comparison holds, so the answer
      // then has no events.
      const [from, until] = ['timeMin', 'timeMax'].map((name) => Date.parse(searchParams.get(name) ?? ''));
      // Takes whatever overlaps the span, its edges left out: for 10:00 to 11:00, a meeting from
      // 9:30 to 10:00 is absent and one from 9:30 to 10:01 is there.
      const events = calendar.events.filter(
        ({ start, end }) => Date.parse(end) > (from ?? 0) && Date.parse(start) < (until ?? 0),
      );
      // The preferences go along without being applied: events of hidden calendars are in the
      // answer as well.
      return answer({ events, calendars: calendar.calendars, preferences: connection.preferences });
    }),
  );
  server.on(
    'PATCH',
    '/api/google/preferences',
    accounts.asUser(async ({ email }, request) => {
      const connection = calendar.connections.get(email);
      if (!connection) return Response.json({ error: 'not_connected' }, { status: 404 });
      // Only the fields sent are changed. Lists aren't merged, so `visibleCalendarIds` must come
      // complete.
      connection.preferences = { ...connection.preferences, ...(await request.json()) };
      return answer({ preferences: connection.preferences });
    }),
  );

  const whoAsked = (request: Request) => asked.get(new URL(request.url).searchParams.get('state') ?? '');
  const backToOrvo = (address: string) =>
    new Response(null, { status: 302, headers: { location: `orvo://calendar/${address}` } });
  server.on('GET', '/google/consent', (request) => {
    const user = whoAsked(request);
    if (!user) return page('<p>This link is no longer valid.</p>');
    const { search } = new URL(request.url);
    // Both links carry the query on, as the page behind "Agree" needs the same `state` to find the
    // user.
    return page(`<p>Orvo wants to see the calendar of ${user.email}.</p>
      <p><a href="/google/agree${search}">Agree</a> <a href="/google/refuse${search}">Refuse</a></p>
      <p>You can also just close this page.</p>`);
  });
  server.on('GET', '/google/agree', (request) => {
    const user = whoAsked(request);
    if (!user) return page('<p>This link is no longer valid.</p>');
    // Must come before the redirect, so that the program finds the connection when the link opens
    // it.
    calendar.connect(user.email);
    return backToOrvo(`connected?email=${encodeURIComponent(user.email)}`);
  });
  server.on('GET', '/google/refuse', () => backToOrvo('failed?reason=access_denied'));

  server.on('GET', '/google/permissions', () => {
    const items = [...calendar.connections.keys()].map((email) => {
      const address = `/google/withdraw?email=${encodeURIComponent(email)}`;
      return `<li>Orvo sees the calendar of ${email}. <a href="${address}">Take that back</a></li>`;
    });
    return page(items.length > 0 ? `<ul>${items.join('')}</ul>` : '<p>Nobody sees a calendar.</p>');
  });
  server.on('GET', '/google/withdraw', ({ url }) => {
    const connection = calendar.connections.get(new URL(url).searchParams.get('email') ?? '');
    // Nothing tells the program; deleting the connection here would make the next events request a
    // 404 and not a 410.
    if (connection) connection.isWithdrawn = true;
    return page('<p>Orvo doesn’t see the calendar any more.</p>');
  });
  return calendar;
}

function page(body: string): Response {
  const headers = { 'content-type': 'text/html; charset=utf-8' };
  return new Response(`<!doctype html><title>Calendar</title><h1>Calendar</h1>${body}`, { headers });
}

/** A meeting that begins after this time, with somebody and a link. */
export function makeMeeting(title: string, startsInMs: number, lastsMs = 60 * 60_000): CalendarEvent {
  // A negative `startsInMs` makes a meeting that is under way: with -10 minutes and the usual
  // hour, it ends 50 minutes from now.
  const start = Date.now() + startsInMs;
  return {
    id: randomUUID(),
    title,
    start: new Date(start).toISOString(),
    end: new Date(start + lastsMs).toISOString(),
    allDay: false,
    calendarId: 'work',
    meetingUrl: 'https://meet.google.com/abc-defg-hij',
    participants: ['bea@example.com'],
  };
}
