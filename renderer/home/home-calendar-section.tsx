/*
 * Shows the upcoming meetings on the home page, or a card for connecting a calendar. The snapshot
 * decides which: nothing is drawn until it has been fetched once, and then its `connected` flag
 * picks the list or the card. The list splits the events at the end of today and draws each part
 * as an `EventGroup`, where a click on an event opens its note. One value of `now` runs through
 * the filtering, the split and the badges, so they can't disagree within a render.
 */
import { SlidersHorizontal, Video } from 'lucide-react';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { openSettingsDialog } from '#renderer/foundation/settings/open-settings.ts';
import { Button } from '#renderer/kit/button.tsx';
import { GoogleCalendarIcon } from '#renderer/kit/google-calendar-icon.tsx';
import { useNow } from '#renderer/kit/use-now.ts';
import { useOpenCalendarEventNote } from '#renderer/notes/use-open-calendar-event-note.ts';
import { ConnectCalendarButton } from '#renderer/recording/meetings/connect-calendar-button.tsx';
import { useCalendar } from '#renderer/recording/meetings/use-calendar.ts';
import {
  type CalendarEvent,
  type CalendarSnapshot,
  getListedEvents,
} from '#shared/calendar/calendar-snapshot.ts';

/** What comes next: the meetings of today and tomorrow, or the way to have them here. */
export function HomeCalendarSection() {
  const snapshot = useCalendar();
  // Before the calendar was ever asked, nobody knows whether there is one.
  if (!snapshot || snapshot.fetchedAt === null) return null;
  return snapshot.connected ? <Meetings snapshot={snapshot} /> : <ConnectCard />;
}

/**
 * Mounted only for a connected calendar. With no events in either group, the heading and the
 * settings button stay and a line of text says that nothing is coming up.
 */
function Meetings({ snapshot }: { snapshot: CalendarSnapshot }) {
  const { t } = useTranslation('layout');
  const now = useNow();
  const openNote = useOpenCalendarEventNote();
  // Renames `id` to the `eventId` that the note opener takes. `void` drops the promise, since a
  // click handler has no use for it.
  const open = ({ id, title, start, end }: CalendarEvent) =>
    void openNote({ eventId: id, title, start, end });
  // Calendars without a colour are left out by returning an empty list to `flatMap`. A lookup then
  // gives undefined, no inline colour is set, and the dot keeps its `bg-primary` class. `as const`
  // makes each pair a tuple, which the `Map` constructor needs.
  const colors = useMemo(
    () => new Map(snapshot.calendars.flatMap(({ id, color }) => (color ? [[id, color] as const] : []))),
    [snapshot],
  );
  // `setHours` works in local time and returns milliseconds, so the day ends at the user's
  // midnight and not at that of UTC.
  const endOfToday = new Date(now).setHours(23, 59, 59, 999);
  // An event that starts at 23:30 today goes to 'today', one at 00:15 to 'tomorrow'. Whatever
  // starts later lands in 'tomorrow' as well, so `getListedEvents` has to set the far limit.
  // `Object.groupBy` leaves out a key without members, hence the defaults.
  const { today = [], tomorrow = [] } = Object.groupBy(getListedEvents(snapshot, now), ({ start }) =>
    Date.parse(start) <= endOfToday ? 'today' : 'tomorrow',
  );
  // What both groups share; only the label and the events differ.
  const group = { now, calendarColors: colors, onEventClick: open };
  return (
    <section className="grid grid-cols-1 gap-2" aria-labelledby="upcoming-meetings">
      <div className="flex items-center justify-between px-1">
        <h2 id="upcoming-meetings" className="font-semibold text-sm leading-7">
          {t('calendar.title')}
        </h2>
        <Button
          variant="ghost"
          size="sm"
          className="text-muted-foreground"
          onClick={() => openSettingsDialog('calendar')}
        >
          <SlidersHorizontal aria-hidden />
          {t('calendar.calendarsFilter')}
        </Button>
      </div>
      {today.length + tomorrow.length === 0 && (
        <p className="px-1 text-muted-foreground text-sm">{t('calendar.noUpcoming')}</p>
      )}
      {today.length > 0 && <EventGroup label={t('calendar.today')} events={today} {...group} />}
      {tomorrow.length > 0 && <EventGroup label={t('calendar.tomorrow')} events={tomorrow} {...group} />}
    </section>
  );
}

export function EventGroup({
  label,
  events,
  now,
  calendarColors,
  onEventClick,
}: {
  label: string;
  /**
   * Drawn in the order given; the ids serve as React keys and must not repeat.
   */
  events: readonly CalendarEvent[];
  /**
   * In milliseconds since the epoch. An event that starts at or before it gets the badge. The end
   * isn't looked at, so the caller has to leave out events that are over.
   */
  now: number;
  /** By the calendar's id. */
  calendarColors: ReadonlyMap<string, string>;
  onEventClick: (event: CalendarEvent) => void;
}) {
  const { t, i18n } = useTranslation('layout');
  // The language decides between 12 and 24 hours: five past two in the afternoon is "2:05 PM" in
  // American English and "14:05" in German. One formatter serves all rows of a render.
  const clock = new Intl.DateTimeFormat(i18n.language, { hour: 'numeric', minute: '2-digit' });
  // `format` throws a RangeError for an invalid date, so the start and end of an event must be
  // readable as dates.
  const timeOf = (text: string) => clock.format(new Date(text));
  return (
    <div>
      <h3 className="px-3 py-1 font-medium text-muted-foreground text-xs">{label}</h3>
      {events.map((event) => (
        <button
          key={event.id}
          type="button"
          onClick={() => onEventClick(event)}
          className="flex w-full items-center gap-3 rounded-md px-3 py-1.5 text-left outline-none hover:bg-accent/60 focus-visible:ring-2 focus-visible:ring-ring"
        >
          <span
            className="size-2 shrink-0 rounded-full bg-primary"
            style={{ backgroundColor: calendarColors.get(event.calendarId) }}
          />
          <span className="min-w-0 flex-1">
            <span className="block truncate text-sm">{event.title || t('calendar.untitledEvent')}</span>
            <span className="block text-muted-foreground text-xs tabular-nums">
              {timeOf(event.start)} – {timeOf(event.end)}
            </span>
          </span>
          {Date.parse(event.start) <= now && (
            <span className="shrink-0 rounded-full bg-primary/12 px-2 py-0.5 font-medium text-primary text-xs">
              {t('calendar.now')}
            </span>
          )}
          {event.meetingUrl && (
            <Video className="size-4 shrink-0 text-muted-foreground" strokeWidth={1.75} aria-hidden />
          )}
        </button>
      ))}
    </div>
  );
}

/**
 * Stands in place of the list once a fetch has shown that no calendar is connected.
 */
function ConnectCard() {
  const { t } = useTranslation('layout');
  return (
    <section className="flex items-center gap-4 rounded-xl border bg-card p-4">
      <GoogleCalendarIcon className="size-9 shrink-0" />
      <div className="min-w-0 flex-1">
        <h2 className="font-medium text-sm">{t('calendar.syncTitle')}</h2>
        <p className="text-muted-foreground text-sm">{t('calendar.syncDescription')}</p>
      </div>
      <ConnectCalendarButton source="home" />
    </section>
  );
}
