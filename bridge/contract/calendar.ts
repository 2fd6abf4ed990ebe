import * as v from 'valibot';
import type { CalendarSnapshot } from '#shared/calendar/calendar-snapshot.ts';
import { operation, programDomain } from './operation.ts';

const preferences = v.object({
  showEventsWithoutParticipants: v.optional(v.boolean()),
  visibleCalendarIds: v.optional(v.nullable(v.array(v.string()))),
});

const meeting = v.object({ eventId: v.string(), start: v.string(), end: v.string() });

/** The meetings of the account on screen. */
export const calendar = programDomain<CalendarEvents>().operations({
  /** What is known already. */
  getSnapshot: operation([]).answers<CalendarSnapshot>(),
  /** Asks the calendar first; when that fails, what was known before. */
  refresh: operation([]).answers<CalendarSnapshot>(),
  /**
   * Sends the user's browser to where a calendar is connected, for the screen of that name. How it went there is told
   * as an event. Errors: "not_authenticated", "network_error", "connect_failed_" and the cloud's status.
   */
  connect: operation([v.optional(v.string())]).answers<{ success: true } | { success: false; error: string }>(
    { insideOnly: true },
  ),
  /** Fails when the cloud doesn't take them; windows have then been shown the change and the way back. */
  setPreferences: operation([preferences]).answers<CalendarSnapshot>(),
  disconnect: operation([]).answers<CalendarSnapshot>({ insideOnly: true }),
  /** The mail addresses of those who take part besides the user, also after the meeting. */
  listParticipants: operation([meeting]).answers<readonly string[]>(),
});

export interface CalendarEvents {
  updated: CalendarSnapshot;
  connectResult: { success: true; email?: string } | { success: false; reason: string };
}
