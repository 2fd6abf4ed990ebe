/*
 * Drives the detection from outside, with a fake clock, a microphone that is a plain event
 * emitter, and a calendar and recorder that each test changes as it goes. No real window opens:
 * `openAlert` notes what each alert would say and whether it was destroyed, and `asked` gathers
 * what was sent to the main window or opened outside. A test moves the clock or calls `use`, then
 * compares `shown()` for what is on screen now, or `alerts` for everything that was ever offered.
 */
import { EventEmitter } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { connectAudioSystem } from '#main/audio/capture/audio-system.ts';
import { createTestAudioSystem } from '#main/audio/capture/test-audio-system.ts';
import type { PageOptions } from '#main/foundation/app.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import type { MicrophoneUser } from '#platform/audio/audio.ts';
import type { DesktopWindow, Rectangle } from '#platform/desktop/desktop.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { type CalendarEvent, NO_CALENDAR } from '#shared/calendar/calendar-snapshot.ts';
import { IDLE_RECORDING_STATUS, type RecordingStatus } from '#shared/recording/recording-status.ts';
import type { Settings } from '#shared/settings.ts';
import { makeMeeting } from '#tests/services/calendar.ts';
import { MeetingDetection } from './meeting-detection.ts';

const MINUTE = 60_000;

let folder: string;
let microphone: EventEmitter;
/**
 * Read anew at each look into the calendar, so a test may replace the list at any time; an alert
 * already on screen reacts only after `followCalendar`.
 */
let events: CalendarEvent[];
let preferences: typeof NO_CALENDAR.preferences;
let recorder: { isLifecycleActive: boolean; onStatusChanged: typeof onStatusChanged };
let tellStatus: (phase: RecordingStatus['phase']) => void;
const onStatusChanged = (listener: (status: RecordingStatus) => void) => {
  tellStatus = (phase) => listener({ ...IDLE_RECORDING_STATUS, phase });
  return () => {};
};
/** What each alert said, by its address, and whether it is still there. */
let alerts: { says: Record<string, string>; bounds: Partial<Rectangle>; isOpen: boolean }[];
/**
 * A message to the main window adds two entries, its name and its payload, and an opened link adds
 * one. Two entries after an answer thus mean a recording without a link.
 */
let asked: unknown[];
let detection: MeetingDetection;

beforeEach(() => {
  // Comes before the detection is made, so that its interval, its timeouts and `Date.now()` all
  // follow the fake clock.
  vi.useFakeTimers({ now: new Date('2026-03-02T10:00:00Z') });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-meetings-'));
  // The settings have to be open and registered before the detection exists: its constructor
  // watches them, and `start` does nothing unless notifications are enabled.
  settingsStorage.open(folder, createSecrets(folder));
  settingsStorage.registerNamespace({
    name: 'settings',
    defaults: { meetingNotificationsEnabled: true } as Settings,
  });
  microphone = Object.assign(new EventEmitter(), { start() {}, stop() {} });
  connectAudioSystem({
    ...createTestAudioSystem().system,
    createMicrophoneActivityMonitor: () => microphone as never,
  });
  events = [];
  preferences = NO_CALENDAR.preferences;
  alerts = [];
  asked = [];
  recorder = { isLifecycleActive: false, onStatusChanged };
  // The origin isn't zero, so an alert placed without adding it would be noticed.
  const workArea = { x: 1280, y: 30, width: 1000, height: 770 };
  detection = new MeetingDetection({
    recorder,
    calendar: () => ({ ...NO_CALENDAR, events, preferences }),
    program: { platform: 'linux' } as never,
    desktop: { displays: { primary: () => ({ workArea }) } } as never,
    mainWindow: {
      showOrCreate: async () => {},
      tell: (event: string, payload: unknown) => asked.push(event, payload),
    } as never,
    openExternal: async (url) => void asked.push(url),
    openWindow: openAlert,
  });
  detection.start();
});
afterEach(() => {
  // Stops while the clock is still fake, since the interval and timeouts to be cleared belong to
  // it.
  detection.stop();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

async function openAlert({ page, bounds }: PageOptions) {
  const { view: _, ...says } = Object.fromEntries(new URL(page, 'http://x').searchParams);
  const alert = { says, bounds, isOpen: true };
  alerts.push(alert);
  const window = {
    // Listeners are dropped, so these windows never load, close or gain focus by themselves; an
    // alert goes only when the detection or its own watchdog closes it.
    on: () => () => {},
    destroy: async () => {
      alert.isOpen = false;
    },
  };
  return { window: window as unknown as DesktopWindow, sender: {} as Sender };
}

const use = async (...users: MicrophoneUser[]) => {
  microphone.emit('change', users.length > 0, users);
  // Moves no time, but lets the promise of the opened window settle, so that the alert knows its
  // window before the test goes on.
  await vi.advanceTimersByTimeAsync(0);
};
const shown = () => alerts.filter(({ isOpen }) => isOpen).map(({ says }) => says);
const chromium = { name: 'chromium' };
const zoom = { name: 'ZoomWebviewHost', bundleId: 'us.zoom.Zoom' };
/**
 * Has to count as the same program as `zoom`: otherwise the helper would be offered as a new call
 * after the first was dismissed.
 */
const zoomHelper = { name: 'zoom Helper (Renderer)', bundleId: 'us.zoom.Zoom.helper.Renderer' };

test('a call is offered once, however its programs come and go, and anew when it was over', async () => {
  await use({ name: 'audacity' });
  expect(shown()).toEqual([]);
  await use(zoom);
  expect(shown()).toEqual([{ app: 'ZoomWebviewHost' }]);
  expect(alerts[0]?.bounds).toMatchObject({ x: 1280 + 1000 - 372 - 20, y: 30 + 50 });
  detection.cancel('dismiss');
  await use(zoom, zoomHelper);
  await use();
  // After 9 s of silence the dismissal still holds, and the helper's return stops the countdown.
  // The next silence lasts 10 s, which is enough to forget it, so zoom is offered again.
  await vi.advanceTimersByTimeAsync(9000);
  await use(zoomHelper);
  expect(shown()).toEqual([]);
  await use();
  await vi.advanceTimersByTimeAsync(10_000);
  await use(zoom);
  expect(shown()).toHaveLength(1);
  await use();
  expect(shown()).toEqual([]);
});

test('who records already is offered nothing, also when the recording ends before the call', async () => {
  await use(chromium);
  tellStatus('starting');
  expect(shown()).toEqual([]);
  recorder.isLifecycleActive = true;
  // While the recorder is active, every meeting program at the microphone is marked as dealt with.
  // Zoom is therefore not offered afterwards, though it had no alert of its own.
  await use(chromium, zoom);
  recorder.isLifecycleActive = false;
  await use(zoom);
  expect(alerts).toHaveLength(1);
});

test('a meeting is announced a minute before it begins, and its recording leads there', async () => {
  const [seminar, lecture] = [makeMeeting('Seminar', 2 * MINUTE), makeMeeting('', 2 * MINUTE)];
  // The lecture stands first and begins at the same moment, yet only the seminar is to come up: a
  // mailto address leads to no meeting.
  events = [{ ...lecture, meetingUrl: 'mailto:ann@example.com' }, seminar];
  // The meeting is 61 s away here, and 46 s after the next step.
  await vi.advanceTimersByTimeAsync(MINUTE - 1000);
  expect(shown()).toEqual([]);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(shown()).toEqual([{ event: 'Seminar', app: 'Google Meet', start: seminar.start }]);
  await detection.confirm({ accountId: null });
  const { id: eventId, title, start, end, meetingUrl } = seminar;
  expect(asked).toEqual([
    'app:startRecording',
    [{ accountId: null }, { eventId, title, start, end }, { followSystemAudioSetting: true }],
    meetingUrl,
  ]);
  // The announcement knew no program, so none was marked when it was confirmed; the call is
  // recognised by its calendar event, which has been answered.
  await use(chromium);
  expect(alerts).toHaveLength(1);
});

test('a meeting that is answered in its call isn’t announced while the recording is still starting', async () => {
  events = [makeMeeting('Seminar', MINUTE / 2)];
  await use(chromium);
  expect(shown()).toMatchObject([{ event: 'Seminar' }]);
  await detection.confirm({ accountId: null });
  // The recorder stays inactive here, so the calendar goes on being checked through the start at
  // 30 s; only the remembered answer prevents a second alert.
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(alerts).toHaveLength(1);
});

test('who has gone to the meeting by the time of the answer isn’t led there again', async () => {
  events = [makeMeeting('Seminar', MINUTE / 2)];
  await vi.advanceTimersByTimeAsync(15_000);
  // The call joins the alert already on screen, which then no longer has a link to open.
  await use(chromium);
  await detection.confirm(null);
  expect(asked).toHaveLength(2);
});

// The functions read `detection` when they run; while this table is built there is none yet.
test.each([
  ['dismissed', () => detection.cancel('dismiss'), []],
  ['left alone', () => detection.cancel('timeout'), [{ event: 'Seminar', app: 'Chromium' }]],
  ['never drawn', () => vi.advanceTimersByTime(35_000), [{ event: 'Seminar', app: 'Chromium' }]],
])('the call of a meeting whose announcement was %s', async (_, end, expected) => {
  events = [makeMeeting('Long before', -10 * MINUTE), makeMeeting('Seminar', MINUTE / 2)];
  await vi.advanceTimersByTimeAsync(15_000);
  end();
  expect(shown()).toEqual([]);
  // Both meetings have begun by now, and the call is taken for the one that began last, the
  // seminar. Only a dismissal settles it; an alert that merely ran out leaves the call to be
  // offered.
  await vi.advanceTimersByTimeAsync(5 * MINUTE);
  await use(chromium);
  expect(shown()).toEqual(expected);
});

test('who declined a meeting isn’t asked again when another program uses the microphone late in its call', async () => {
  events = [makeMeeting('Seminar', MINUTE / 2)];
  await vi.advanceTimersByTimeAsync(15_000);
  detection.cancel('dismiss');
  await use(chromium);
  await vi.advanceTimersByTimeAsync(20 * MINUTE);
  // Chromium was marked when it joined the declined meeting, so this change doesn't depend on the
  // calendar still matching the call after 20 minutes.
  await use(chromium, { name: 'audacity' });
  expect(alerts).toHaveLength(1);
});

test('of two meetings at once the second is announced, too, once the alert of the first was left alone', async () => {
  events = [makeMeeting('Seminar', MINUTE / 4 + 5000), makeMeeting('Standup', MINUTE / 4 + 5000)];
  events = events.map((event) => ({ ...event, meetingUrl: `https://zoom.us/${event.title}` }));
  await vi.advanceTimersByTimeAsync(15_000);
  expect(shown()).toMatchObject([{ event: 'Seminar' }]);
  await use(zoom);
  // At 30 s the standup is 10 s past its start, but the first alert hasn't been up long enough to
  // give way. At 45 s it has, and the standup may still be announced late because it was due
  // before it began.
  await vi.advanceTimersByTimeAsync(15_000);
  expect(shown()).toMatchObject([{ event: 'Seminar' }]);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(shown()).toMatchObject([{ event: 'Standup' }]);
  // The call from before is that of the first one, so a recording still leads to the second.
  await use(zoom, zoomHelper);
  await detection.confirm(null);
  expect(asked.at(-1)).toBe('https://zoom.us/Standup');
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(alerts).toHaveLength(2);
});

test('a call that is joined while another meeting is announced is offered as its own meeting', async () => {
  events = [makeMeeting('Seminar', MINUTE / 2), makeMeeting('Standup', MINUTE / 2)];
  events = events.map((event, index) => ({
    ...event,
    meetingUrl: index ? 'https://zoom.us/j/1' : event.meetingUrl,
  }));
  await vi.advanceTimersByTimeAsync(15_000);
  // Zoom fits the standup's address and not the seminar's, so the announcement is replaced. The
  // new alert carries no `start`, since the user is in the call already.
  await use(zoom);
  expect(shown()).toEqual([{ event: 'Standup', app: 'ZoomWebviewHost' }]);
  // Left alone there, it isn't announced once more.
  detection.cancel('timeout');
  await vi.advanceTimersByTimeAsync(MINUTE);
  expect(alerts).toHaveLength(2);
});

test('the meetings of a hidden calendar are nobody’s business', async () => {
  events = [makeMeeting('Interview elsewhere', MINUTE / 2)];
  // A new object, because the old one belongs to `NO_CALENDAR`, which the other tests share.
  preferences = { ...preferences, visibleCalendarIds: [] };
  await vi.advanceTimersByTimeAsync(15_000);
  expect(shown()).toEqual([]);
  await use(chromium);
  expect(shown()).toEqual([{ app: 'Chromium' }]);
});

test('a meeting that is moved while it is announced is announced again at its new time, a cancelled one isn’t', async () => {
  const seminar = makeMeeting('Seminar', MINUTE);
  events = [seminar];
  detection.followCalendar();
  await vi.advanceTimersByTimeAsync(15_000);
  detection.followCalendar();
  expect(shown()).toHaveLength(1);
  // An appointment is known by its id and start together, so the new time closes the alert and
  // makes the meeting news again; 4 min. 15 s later it is 45 s away.
  events = [{ ...seminar, start: new Date(Date.now() + 5 * MINUTE).toISOString() }];
  detection.followCalendar();
  expect(shown()).toEqual([]);
  await vi.advanceTimersByTimeAsync(4 * MINUTE + 15_000);
  expect(shown()).toMatchObject([{ event: 'Seminar' }]);
  events = [];
  detection.followCalendar();
  expect(shown()).toEqual([]);
});

test('nothing is left of the meetings of another account, nor when the user wants no alerts', async () => {
  events = [makeMeeting('Secret', 0)];
  await use(chromium);
  expect(shown()).toEqual([{ event: 'Secret', app: 'Chromium' }]);
  events = [];
  // The alert closes without marking Chromium, and the programs last seen at the microphone are
  // checked again: the call is still on, so it is offered anew without the title.
  detection.followCalendar();
  await vi.advanceTimersByTimeAsync(0);
  expect(shown()).toEqual([{ app: 'Chromium' }]);
  // Takes effect within the call itself: the watcher stops the detection, which closes the alert,
  // so there is nothing to wait for.
  settingsStorage.set('settings', 'meetingNotificationsEnabled', false);
  expect(shown()).toEqual([]);
});
