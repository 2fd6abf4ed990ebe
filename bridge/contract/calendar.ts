import * as v from 'valibot';
import type { CalendarSnapshot } from '#shared/calendar/calendar-snapshot.ts';
import { operation, screenDomain } from './operation.ts';

export const calendar = screenDomain<CalendarEvents>().operations({
  /** What is known already. */
  getSnapshot: operation([]).answers<CalendarSnapshot>(),
  /** Asks the calendar first; when that fails, what was known before. */
  refresh: operation([]).answers<CalendarSnapshot>(),
  /**
   * Sends the user's browser to where a calendar is connected, for the screen of that name. How it went there is told
   * as an event. Errors: "not_authenticated", "network_error", "connect_failed_" and the cloud's status.
   */
  connect: operation([v.string()]).answers<{ success: true } | { success: false; error: string }>(),
});

export interface CalendarEvents {
  updated: CalendarSnapshot;
  connectResult: { success: true; email?: string } | { success: false; reason: string };
}

const startCard = v.object({
  title: v.pipe(v.string(), v.maxLength(500)),
  countdownMs: v.pipe(v.number(), v.integer(), v.minValue(1)),
});

/** The small window that floats above all others while something is recorded, or is about to be. */
export const recordingChip = screenDomain<RecordingChipEvents>().operations({
  /** Counts down to the recording of a meeting; false when the window has to do that itself. */
  showMeetingStartCard: operation([startCard]).answers<boolean>({ windowOnly: true }),
  endMeetingStartCard: operation([]).answers<void>({ windowOnly: true }),
});

export interface RecordingChipEvents {
  /** "start": the window starts the recording. "handBack": it counts down itself from now on. */
  meetingStartCardResult: 'start' | 'cancel' | 'handBack';
  /** The user wants to see a note that the core has told of, as in a notification. Without an account: the current one. */
  openNote: { noteId: string; accountId?: string | null };
}
