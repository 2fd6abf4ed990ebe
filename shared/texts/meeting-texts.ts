import type { TextLookup } from './text-lookup.ts';

export type WaitingMeeting =
  /** The recording is about to start by itself. */
  | { countdownMs: number }
  | {
      /** The meeting's start as the user reads a clock. */
      startTime: string;
      hasBegun: boolean;
      startsByItself: boolean;
    };

/** What the banner of a note says while it waits for its meeting. */
export function waitingMeetingTexts(meeting: WaitingMeeting, t: TextLookup): { title: string; body: string } {
  if ('countdownMs' in meeting) {
    const seconds = Math.max(1, Math.ceil(meeting.countdownMs / 1000));
    return { title: t('calendar.countdownTitle'), body: t('calendar.countdownBody', { seconds }) };
  }
  const { startTime, hasBegun, startsByItself } = meeting;
  if (hasBegun) return { title: t('calendar.inProgressTitle'), body: t('calendar.inProgressBody') };
  const bodyKey = startsByItself ? 'calendar.waitingBody' : 'calendar.waitingBodyManual';
  return { title: t('calendar.waitingTitle'), body: t(bodyKey, { time: startTime }) };
}

/** The alert names the meeting and the app where it takes place, as far as they are known. */
export function meetingAlertTexts(
  alert: { eventTitle?: string | null; appName?: string | null; context?: string | null },
  t: TextLookup,
): { title: string; subtitle: string } {
  const inNotion = alert.context === 'notion';
  return {
    title: alert.eventTitle || t(inNotion ? 'meetingAlert.notionTitle' : 'meetingAlert.title'),
    subtitle: alert.appName || t(inNotion ? 'meetingAlert.notionDescription' : 'meetingAlert.description'),
  };
}
