import type { SupportedUiLanguage } from '#shared/ui-language.ts';

export interface CalendarEvent {
  id: string;
  /** May be empty. */
  title: string;
  /** ISO 8601. */
  start: string;
  end: string;
}

export interface CalendarSnapshot {
  events: CalendarEvent[];
}

/** Without a sign-in no calendar can be connected. */
export const googleCalendarService = {
  /** What is known already, without asking the calendar. */
  peekSnapshot: (): CalendarSnapshot | null => null,
  onSnapshotChanged:
    (_listener: () => void): (() => void) =>
    () => {},
};

/** The meetings that have not ended yet, up to the end of tomorrow. */
export function getListedEvents(_snapshot: CalendarSnapshot | null, _now: Date): CalendarEvent[] {
  return [];
}

/** "Physics · in 5 min"; empty when no meeting comes today. */
export function formatMenuBarMeeting(
  _snapshot: CalendarSnapshot | null,
  _now: Date,
  _language: SupportedUiLanguage,
): string {
  return '';
}
