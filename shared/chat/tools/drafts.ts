import * as v from 'valibot';

/**
 * Drafts of mails and events, and the addresses that open them filled in. The core checks an address while the model can
 * still shorten the draft, and the card that opens it makes the same one.
 */

export const COMPOSE_GMAIL_TOOL_NAME = 'composeGmail';
export const COMPOSE_CALENDAR_EVENT_TOOL_NAME = 'composeCalendarEvent';

const addresses = v.optional(v.pipe(v.array(v.string()), v.description('Email addresses.')));

export const gmailDraftSchema = v.strictObject({
  to: addresses,
  cc: addresses,
  subject: v.string(),
  body: v.pipe(v.string(), v.description('Plain text. Line breaks are kept.')),
});
export type GmailDraft = v.InferOutput<typeof gmailDraftSchema>;

const time = (description: string) =>
  v.pipe(
    v.string(),
    v.regex(/^\d{4}-\d{2}-\d{2}(T\d{2}:\d{2})?$/),
    v.check(exists, 'there is no such day or time'),
    v.description(description),
  );

/** "2025-02-30" would be taken for a day in March. */
function exists(value: string): boolean {
  const time = new Date(value.includes('T') ? `${value}Z` : value);
  return !Number.isNaN(time.valueOf()) && time.toISOString().startsWith(value);
}

export const calendarEventDraftSchema = v.pipe(
  v.strictObject({
    title: v.string(),
    start: time("Local time in the user's time zone, YYYY-MM-DDTHH:mm; or YYYY-MM-DD for an all-day event."),
    end: time('Same form as start. For an all-day event, the last day it covers.'),
    details: v.optional(v.string()),
    location: v.optional(v.string()),
    guests: addresses,
  }),
  v.check(
    ({ start, end }) => start.length === end.length,
    'start and end must both be dates or both be date-times',
  ),
);
export type CalendarEventDraft = v.InferOutput<typeof calendarEventDraftSchema>;

export const gmailComposeUrl = ({ to, cc, subject, body }: GmailDraft): string =>
  linkTo('https://mail.google.com/mail/', {
    view: 'cm',
    fs: '1',
    to: to?.join(','),
    cc: cc?.join(','),
    su: subject,
    body,
  });

export const googleCalendarUrl = (event: CalendarEventDraft, timeZone: string): string =>
  linkTo('https://calendar.google.com/calendar/render', {
    action: 'TEMPLATE',
    text: event.title,
    dates: `${calendarDate(event.start)}/${calendarDate(event.end, true)}`,
    ctz: timeZone,
    details: event.details,
    location: event.location,
    add: event.guests?.join(','),
  });

function linkTo(base: string, parameters: Readonly<Record<string, string | undefined>>): string {
  const url = new URL(base);
  for (const [name, value] of Object.entries(parameters)) if (value) url.searchParams.set(name, value);
  return url.href;
}

/** A draft ends with the last day that it covers, the calendar with the day after. */
function calendarDate(value: string, isEnd = false): string {
  if (value.includes('T')) return `${value.replace(/[-:]/g, '')}00`;
  const day = new Date(value);
  if (isEnd) day.setUTCDate(day.getUTCDate() + 1);
  return day.toISOString().slice(0, 10).replaceAll('-', '');
}
