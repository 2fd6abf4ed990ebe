import { getAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import type { Core, Room } from '#main/foundation/room.ts';
import { getRecordingOrchestrator } from '#main/speech/recording/recording-orchestrator.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import { CALENDAR_POLL_MS } from './constants.ts';
import { CalendarConnection } from './google/calendar-connection.ts';
import { GoogleCalendarService, setCalendarService } from './google/google-calendar-service.ts';
import { MeetingDetection } from './meetings/meeting-detection.ts';
import { setupCalendarHandlers, setupMeetingAlertHandlers } from './operations.ts';

let opened: ReturnType<typeof open>;

/** The user's meetings, and who offers to record them. */
export const calendar: Room = {
  name: 'calendar',
  open(core) {
    opened = open(core);
  },
  operations() {
    setupCalendarHandlers(opened.service, opened.connection);
    setupMeetingAlertHandlers(opened.detection);
  },
  services: [
    { name: 'calendar', moment: 'withWindow', start: (core) => follow(core, opened) },
    { name: 'meetingDetection', moment: 'whenIdle', start: () => opened.detection.start() },
  ],
  cleanUps: { meetingDetection: () => opened.detection.stop() },
};

function open(core: Core) {
  const { accounts, openExternalHttps } = core;
  const service = new GoogleCalendarService(() => {
    // An account that is being signed out is off the screen before its session ends.
    const accountId = accounts.selectedUserId;
    return accountId === null ? null : (getAccountAuthServices()?.get(accountId) ?? null);
  });
  setCalendarService(service);
  const connection = new CalendarConnection({ calendar: service, openExternalHttps });
  const detection = new MeetingDetection({
    ...core,
    recorder: getRecordingOrchestrator(),
    calendar: () => service.peekSnapshot(),
  });
  return { service, connection, detection };
}

function follow(core: Core, { service, connection, detection }: ReturnType<typeof open>): void {
  core.onDeepLink((url) => connection.handleLink(url));
  core.accounts.onSelected(() => {
    connection.forget();
    service.changeAccount();
  });
  service.onSnapshotChanged(() => detection.followCalendar());
  const refreshWith = (window: DesktopWindow) => window.on('focused', () => service.refreshIfStale());
  const { windows } = core.desktop;
  windows.all().forEach(refreshWith);
  windows.onCreated(refreshWith);
  setInterval(() => void service.refresh(), CALENDAR_POLL_MS).unref();
  void service.refresh();
}
