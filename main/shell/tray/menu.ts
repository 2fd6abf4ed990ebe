/*
 * Builds the tray menu as plain data from one input, and leads a chosen meeting item back to its
 * meeting. The menu holds recording and a new note, then the meetings by day, then opening and
 * quitting. The link between building and choosing is the item id, so both must use the same
 * prefix, and the events given for a choice should be those the menu was built from.
 */
import type { CalendarEventNote } from '#bridge/contract/lecture-notes.ts';
import type { MenuItem } from '#platform/desktop/desktop.ts';
import type { TrayMenuLabels } from '#resources/texts/tray-menu.ts';
import type { CalendarEvent } from '#shared/calendar/calendar-snapshot.ts';
import { formatShortcut, tappedModifier } from '#shared/shortcut.ts';

type Meeting = Pick<CalendarEvent, 'id' | 'title' | 'start' | 'end'>;

export type TrayChoice = 'record' | 'newNote' | 'open' | 'quit';

export interface TrayMenuInput {
  isRecording: boolean;
  /** Null while the shortcut is off. */
  shortcut: string | null;
  /** What is left of today's and tomorrow's meetings, soonest first. */
  events: readonly Meeting[];
  /**
   * Decides where today ends, and so under which heading a meeting stands.
   */
  now: Date;
  labels: TrayMenuLabels;
  /** In which times are written. */
  locale: string;
  isMac: boolean;
}

/** More would push the way out of Orvo from small screens. */
const MAXIMUM_EVENTS = 8;

/**
 * Keeps meetings apart from the fixed items: a meeting with the id "quit" becomes "event:quit".
 */
const EVENT_PREFIX = 'event:';

export function buildTrayMenuTemplate(input: TrayMenuInput): MenuItem[] {
  const { labels } = input;
  const meetings = meetingItems(input);
  const choice = (id: TrayChoice, label: string): MenuItem => ({ id, label });
  // The second separator comes only with meetings; without them it would stand right after the
  // first.
  return [
    recordingItem(input),
    choice('newNote', labels.newNote),
    { type: 'separator' },
    ...meetings,
    ...(meetings.length > 0 ? [{ type: 'separator' } as const] : []),
    choice('open', labels.openOrvo),
    choice('quit', labels.quit),
  ];
}

function recordingItem({ isRecording, shortcut, labels, isMac }: TrayMenuInput): MenuItem {
  const id: TrayChoice = 'record';
  const label = isRecording ? labels.stopRecording : labels.startRecording;
  // An empty shortcut counts as none, like null.
  if (!shortcut) return { id, label };
  // An ordinary shortcut such as Ctrl+Alt+R goes to the menu as its accelerator.
  if (!tappedModifier(shortcut)) return { id, label, accelerator: shortcut };
  // No menu has a place for a key that is tapped twice.
  const name = formatShortcut(shortcut, isMac, { doubleTap: false });
  // "Ctrl" gives "Start recording", a tab and "Ctrl+Ctrl"; on a Mac "Option" gives two wide spaces
  // and "⌥⌥".
  return { id, label: label + (isMac ? `\u2003\u2003${name}${name}` : `\t${name}+${name}`) };
}

function meetingItems({ events, now, labels, locale }: TrayMenuInput): MenuItem[] {
  const time = new Intl.DateTimeFormat(locale, { hour: 'numeric', minute: '2-digit' });
  // Works on a copy, as setHours changes its date; the result is a number in milliseconds, for the
  // local day.
  const endOfToday = new Date(now).setHours(23, 59, 59, 999);
  // Whatever starts after today lands under tomorrow, so the events must not reach further than
  // that.
  const isToday = ({ start }: Meeting) => Date.parse(start) <= endOfToday;
  // The limit is for both days together: with six meetings today and five tomorrow, two of
  // tomorrow's are shown. Cutting at the end relies on the order of the events.
  const listed = events.slice(0, MAXIMUM_EVENTS);
  const group = (heading: 'today' | 'tomorrow', meetings: Meeting[]): MenuItem[] => {
    // A day without meetings gets no heading either.
    if (meetings.length === 0) return [];
    return [
      { id: heading, label: labels[heading], enabled: false },
      ...meetings.map(({ id, title, start }) => ({
        id: EVENT_PREFIX + id,
        label: `${time.format(new Date(start))}  ${title || labels.untitledMeeting}`,
      })),
    ];
  };
  // Filtering keeps the order of the events within each day.
  return [
    ...group('today', listed.filter(isToday)),
    ...group(
      'tomorrow',
      listed.filter((event) => !isToday(event)),
    ),
  ];
}

/** The meeting whose item was chosen. */
export function chosenMeeting(choice: string, events: readonly Meeting[]): CalendarEventNote | undefined {
  // Gives undefined for fixed items and headings, and for a meeting that is no longer among the
  // events.
  const event = events.find(({ id }) => choice === EVENT_PREFIX + id);
  // The title goes on as it is, also when empty; the text for untitled meetings is only for the
  // menu.
  return event && { eventId: event.id, title: event.title, start: event.start, end: event.end };
}
