import { safeParse } from 'valibot';
import {
  type CalendarEventDraft,
  COMPOSE_CALENDAR_EVENT_TOOL_NAME,
  COMPOSE_GMAIL_TOOL_NAME,
  calendarEventDraftSchema,
  type GmailDraft,
  gmailComposeUrl,
  gmailDraftSchema,
  googleCalendarUrl,
} from '#shared/chat/tools/drafts.ts';

/** A draft, and the address that opens it filled in. */
export type DraftLink =
  | { app: 'gmail'; draft: GmailDraft; url: string }
  | { app: 'googleCalendar'; draft: CalendarEventDraft; url: string };

/** Nothing for other tools, and for what is no draft. */
export function draftLink(toolName: string, input: unknown, timeZone: string): DraftLink | undefined {
  if (toolName === COMPOSE_GMAIL_TOOL_NAME) {
    const { success, output } = safeParse(gmailDraftSchema, input);
    return success ? { app: 'gmail', draft: output, url: gmailComposeUrl(output) } : undefined;
  }
  if (toolName === COMPOSE_CALENDAR_EVENT_TOOL_NAME) {
    const { success, output } = safeParse(calendarEventDraftSchema, input);
    return success
      ? { app: 'googleCalendar', draft: output, url: googleCalendarUrl(output, timeZone) }
      : undefined;
  }
  return undefined;
}

/** "Mon, Mar 2, 14:00 – 15:30". Days alone for events without a time. */
export function eventTime({ start, end }: CalendarEventDraft, locale: string): string {
  const isAllDay = !start.includes('T');
  const format = new Intl.DateTimeFormat(locale, {
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    ...(!isAllDay && { hour: 'numeric', minute: '2-digit' }),
    // Both are written as they stand, wherever this computer is.
    timeZone: 'UTC',
  });
  const [from, to] = [start, end].map((time) => new Date(isAllDay ? time : `${time}Z`)) as [Date, Date];
  return from.getTime() === to.getTime() ? format.format(from) : format.formatRange(from, to);
}
