import { createDomainHandlers } from '#bridge/server/registry.ts';
import { type CalendarSnapshot, NO_CALENDAR } from '#shared/calendar/calendar-snapshot.ts';
import type { SupportedUiLanguage } from '#shared/ui-language.ts';

/** Without a sign-in no calendar can be connected. */
export const googleCalendarService = {
  /** What is known already, without asking the calendar. */
  peekSnapshot: (): CalendarSnapshot | null => null,
  onSnapshotChanged:
    (_listener: () => void): (() => void) =>
    () => {},
};

export function setupCalendarHandlers(): void {
  createDomainHandlers('calendar', {
    getSnapshot: () => NO_CALENDAR,
    refresh: () => NO_CALENDAR,
    connect: () => ({ success: false, error: 'network_error' }),
  });
}

/** "Physics · in 5 min"; empty when no meeting comes today. */
export function formatMenuBarMeeting(
  _snapshot: CalendarSnapshot | null,
  _now: Date,
  _language: SupportedUiLanguage,
): string {
  return '';
}
