/*
 * Drives MeetingWait through a meeting of one hour with a clock made of plain numbers. Each look
 * is handed its time, so no test has to wait or fake timers. The calendar's answer, the card and
 * the user's permission are variables that a test sets before or between looks, and the mocks show
 * what the wait did in return.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { type CalendarSnapshot, NO_CALENDAR } from '#shared/calendar/calendar-snapshot.ts';
import { MeetingWait, type Surroundings } from './meeting-wait.ts';

/**
 * The begin of the meeting. All times are seconds from here: at(-120) is 09:58:00 and at(60) is
 * 10:01:00.
 */
const START = Date.parse('2026-03-02T10:00:00Z');
const at = (seconds: number) => START + seconds * 1000;
const iso = (seconds: number) => new Date(at(seconds)).toISOString();

const event = {
  id: 'seminar',
  title: 'Seminar',
  start: iso(0),
  end: iso(3600),
  allDay: false,
  calendarId: 'work',
  meetingUrl: null,
};
const snapshot: CalendarSnapshot = { ...NO_CALENDAR, signedIn: true, connected: true, events: [event] };
const note = {
  calendar_event_id: 'seminar',
  calendar_event_start: iso(0),
  calendar_event_end: iso(3600),
  channel_id: null,
  components: [],
};
/**
 * The usual case, in which the meeting may be recorded by itself. Tests spread it and change one
 * thing.
 */
const around: Surroundings = {
  note,
  snapshot,
  isRecording: false,
  isStarting: false,
  isRecordingThisNote: false,
};

/**
 * Stays pending until a test resolves it, so the test decides when the calendar answers.
 */
let refreshed: PromiseWithResolvers<void>;
let isCardShown: boolean;
let needs: ConstructorParameters<typeof MeetingWait>[0];
let isAllowed: boolean;

beforeEach(() => {
  refreshed = Promise.withResolvers();
  isCardShown = false;
  isAllowed = true;
  needs = {
    refreshCalendar: () => refreshed.promise,
    // Read when the card is asked for, so a test can change isCardShown between two countdowns.
    showCard: async () => isCardShown,
    endCard: vi.fn(),
    startRecording: vi.fn(),
    onStartedByItself: vi.fn(),
    mayRecordByItself: () => isAllowed,
    stopRecordingByItself() {
      isAllowed = false;
    },
  };
});
/**
 * Lets pending promise callbacks run, since setImmediate fires after them. Without it the next
 * look would not yet know that the calendar has answered or that the card is shown.
 */
const settle = () => new Promise((resolve) => setImmediate(resolve));

test('a note that waits for its meeting is recorded ten seconds after its begin, once the calendar was asked again', async () => {
  const wait = new MeetingWait(needs);
  expect(wait.look(at(-120), around)).toMatchObject({ kind: 'waiting', recordsByItself: true });
  // The ten seconds run from the first look after the begin, not from the begin itself: here from
  // 1 to 11.
  expect(wait.look(at(1))).toEqual({ kind: 'countdown', seconds: 10 });
  // The time is up, but the calendar hasn't answered, so the view stays at its lowest value of 1.
  expect(wait.look(at(11))).toEqual({ kind: 'countdown', seconds: 1 });
  expect(needs.startRecording).not.toHaveBeenCalled();
  refreshed.resolve();
  await settle();
  wait.look(at(12));
  expect(needs.startRecording).toHaveBeenCalledTimes(1);
  // The start at 12 opened a window of 30 seconds, so a recording seen at 13 counts as started by
  // the countdown.
  expect(wait.look(at(13), { ...around, isRecording: true, isRecordingThisNote: true })).toBeNull();
  expect(needs.onStartedByItself).toHaveBeenCalledTimes(1);
  // For good.
  expect(wait.look(at(60), around)).toBeNull();
});

test('a calendar that never answers keeps no meeting from being recorded', () => {
  const wait = new MeetingWait(needs);
  wait.look(at(-5), around);
  // The countdown ends at 10, and five more seconds are granted to the calendar: 14 is still too
  // early, 15 is not.
  for (const seconds of [0, 14]) wait.look(at(seconds));
  expect(needs.startRecording).not.toHaveBeenCalled();
  wait.look(at(15));
  expect(needs.startRecording).toHaveBeenCalledTimes(1);
});

test.each([
  ['opened after its begin', 60, {}, { kind: 'in-progress' }],
  ['of a team space', -60, { note: { ...note, channel_id: 'team' } }, { recordsByItself: false }],
  ['without a calendar', -60, { snapshot: NO_CALENDAR }, { recordsByItself: false }],
  ['deleted from the calendar', -60, { snapshot: { ...snapshot, events: [] } }, null],
  [
    'in a hidden calendar',
    -60,
    { snapshot: { ...snapshot, preferences: { ...snapshot.preferences, visibleCalendarIds: [] } } },
    null,
  ],
  ['recorded already', 60, { note: { ...note, components: [{ component_type: 'recording' }] } }, null],
  ['over', 3601, {}, null],
] as const)('a meeting %s never starts by itself', async (_, seconds, change, view) => {
  refreshed.resolve();
  const wait = new MeetingWait(needs);
  const first = wait.look(at(seconds), { ...around, ...(change as Partial<Surroundings>) });
  if (view) expect(first).toMatchObject(view);
  else expect(first).toBeNull();
  // Looks without surroundings keep the changed ones. A countdown wrongly begun at 90 would end at
  // 100, so the look at 105 would start the recording and be caught.
  for (const later of [90, 105]) {
    wait.look(at(later));
    await settle();
  }
  expect(needs.startRecording).not.toHaveBeenCalled();
});

test('the card above all windows decides while it shows, and hands the countdown back when it has to go', async () => {
  isCardShown = true;
  refreshed.resolve();
  const wait = new MeetingWait(needs);
  wait.look(at(-5), around);
  wait.look(at(0));
  await settle();
  // Far past the end at 10, yet nothing starts, because a shown card leaves the decision to the
  // user.
  wait.look(at(30));
  expect(needs.startRecording).not.toHaveBeenCalled();

  // Otherwise the new countdown would put up a card again and wait for it.
  isCardShown = false;
  wait.takeCardResult('handBack');
  // Counted afresh from 31 to 41, hence the recording at 42.
  expect(wait.look(at(31))).toEqual({ kind: 'countdown', seconds: 10 });
  await settle();
  wait.look(at(42));
  expect(needs.startRecording).toHaveBeenCalledTimes(1);
});

test('closing the card means no', async () => {
  isCardShown = true;
  const wait = new MeetingWait(needs);
  wait.look(at(-5), around);
  wait.look(at(0));
  // The card must count as shown first; a result that comes earlier is ignored.
  await settle();
  wait.takeCardResult('cancel');
  expect([wait.look(at(1)), isAllowed]).toEqual([null, false]);
});

test('a card is taken back when the meeting was moved meanwhile', async () => {
  isCardShown = true;
  const wait = new MeetingWait(needs);
  wait.look(at(-5), around);
  wait.look(at(0));
  await settle();
  // Same id, ten minutes later. At 2 the begin lies ahead again, so the countdown is dropped and
  // its card with it.
  const moved = { ...event, start: iso(600), end: iso(4200) };
  expect(wait.look(at(2), { ...around, snapshot: { ...snapshot, events: [moved] } })).toMatchObject({
    kind: 'waiting',
    startsAt: at(600),
  });
  expect(needs.endCard).toHaveBeenCalledTimes(1);
});
