import { createDomainHandlers } from '#bridge/server/registry.ts';
import type { CalendarConnection } from './google/calendar-connection.ts';
import type { GoogleCalendarService } from './google/google-calendar-service.ts';
import type { MeetingDetection } from './meetings/meeting-detection.ts';

export function setupCalendarHandlers(calendar: GoogleCalendarService, connection: CalendarConnection): void {
  createDomainHandlers('calendar', {
    getSnapshot() {
      calendar.refreshIfStale();
      return calendar.peekSnapshot();
    },
    refresh: () => calendar.refresh(),
    connect: (_caller, source = 'unknown') => connection.connect(source),
    setPreferences: (_caller, changes) => calendar.setPreferences(changes),
    disconnect: () => calendar.disconnect(),
    listParticipants: (_caller, meeting) => calendar.listParticipants(meeting),
  });
}

/** The alert's own page is the only one that speaks for it. */
export function setupMeetingAlertHandlers(detection: MeetingDetection): void {
  createDomainHandlers('meetingAlert', {
    reportStage: ({ sender }, stage) => detection.alertOf(sender)?.reportStage(stage),
    async confirm({ sender }, destination) {
      if (detection.alertOf(sender)) await detection.confirm(destination ?? null);
    },
    cancel({ sender }, reason = 'dismiss') {
      if (detection.alertOf(sender)) detection.cancel(reason);
    },
    setListOpen: ({ sender }, isOpen) => detection.alertOf(sender)?.setListOpen(isOpen),
    hold: ({ sender }, isHeld) => detection.alertOf(sender)?.hold(isHeld),
    async openSettings({ sender }) {
      if (detection.alertOf(sender)) await detection.openSettings();
    },
  });
}
