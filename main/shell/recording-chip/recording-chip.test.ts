/*
 * Runs the recording chip service against simulated windows, displays, pointer and recorder, under
 * a fake clock. Before a test a new service is started on fresh variables, and the test then
 * steers it by changing `pointer`, `displays` or `status` and by calling `tellStatus` or
 * `tellOfDisplays`. What comes back is read from three places: the windows in `small`, the
 * messages and notifications in `asked`, and the callbacks that `offer` notes. Time moves only
 * through `pass`, so a change that the service acts on later shows after the next `pass`.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PageOptions } from '#main/foundation/app.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import {
  type RecordingOrchestrator,
  setRecordingOrchestrator,
} from '#main/speech/recording/recording-orchestrator.ts';
import type { Display, Point, Rectangle, WindowEvents } from '#platform/desktop/desktop.ts';
import { nearestDisplay } from '#platform/desktop/linux/displays.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { Emitter } from '#shared/emitter.ts';
import { IDLE_RECORDING_STATUS, type RecordingStatus } from '#shared/recording/recording-status.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import type { Settings } from '#shared/settings.ts';
import { WINDOW_STATE } from '../windows/window-state.ts';
import { RecordingChipService } from './recording-chip-service.ts';

/** A window that does as it is told, at once. */
class TestWindow {
  readonly events = new Emitter<WindowEvents>();
  place: Rectangle;
  isShown = false;
  hasFocus = false;

  constructor(place: Rectangle) {
    this.place = place;
  }

  on<E extends keyof WindowEvents>(event: E, listener: (payload: WindowEvents[E]) => void) {
    // Small windows have loaded by the time that somebody listens.
    if (event === 'loaded') queueMicrotask(() => listener(undefined as never));
    return this.events.on(event, listener);
  }
  bounds = () => this.place;
  isVisible = () => this.isShown;
  isFocused = () => this.hasFocus;
  isMinimised = () => false;
  /**
   * Moving, showing and hiding change the fields without an event; a test that wants the service
   * to hear of a focus change has to call `focus`.
   */
  async setBounds(place: Rectangle) {
    this.place = place;
  }
  async showWithoutFocus() {
    this.isShown = true;
  }
  async hide() {
    this.isShown = false;
  }
  async destroy() {
    this.isShown = false;
  }
  focus(hasFocus: boolean) {
    // Set before the event goes out, so that a listener which asks `isFocused` gets the new
    // answer.
    this.hasFocus = hasFocus;
    this.events.emit(hasFocus ? 'focused' : 'blurred', undefined);
  }
}

/**
 * Displays are 1000 wide, so `screen(0, …)` and `screen(1000, …)` lie side by side and x = 1000 is
 * the first column of the second. The work area is the whole display, which keeps expected places
 * simple to calculate.
 */
const screen = (x: number, isPrimary: boolean): Display => {
  const bounds = { x, y: 0, width: 1000, height: 800 };
  return { id: x + 1, bounds, workArea: bounds, scaleFactor: 1, isPrimary };
};

let folder: string;
let main: TestWindow;
let small: Map<string, TestWindow>;
let doWindowsCome: boolean;
let displays: Display[];
let tellOfDisplays: () => void;
let pointer: Point;
let status: RecordingStatus;
let tellStatus: (change: Partial<RecordingStatus>) => void;
let asked: unknown[];
let chip: RecordingChipService;

beforeEach(() => {
  // Comes before the service is made, so that the timers it sets belong to the fake clock.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-chip-'));
  settingsStorage.open(folder, createSecrets(folder));
  const transcription = defaultTranscriptionSettings('linux');
  const defaults = { recordingChipEnabled: true, transcription, language: 'en' } as Settings;
  settingsStorage.registerNamespace({ name: 'settings', defaults });
  settingsStorage.registerNamespace(WINDOW_STATE);

  status = IDLE_RECORDING_STATUS;
  const recorder: Partial<RecordingOrchestrator> = {
    getStatus: () => status,
    getSessionAccountId: () => 'ann',
    onStatusChanged(listener) {
      // Exists only once the service has subscribed. The status is replaced before the listener
      // runs, so `getStatus` agrees with what the listener is handed; changes add up, and a
      // `noteId` stays until a test resets `status`.
      tellStatus = (change) => {
        status = { ...status, ...change };
        listener(status);
      };
      return () => {};
    },
  };
  setRecordingOrchestrator(recorder as RecordingOrchestrator);

  main = new TestWindow({ x: 1100, y: 100, width: 500, height: 400 });
  main.isShown = true;
  small = new Map();
  doWindowsCome = true;
  displays = [screen(0, true), screen(1000, false)];
  pointer = { x: 5, y: 5 };
  asked = [];
  chip = new RecordingChipService({
    program: {} as never,
    mainWindow: {
      get: () => main,
      onCreated: () => () => {},
      showOrCreate: async () => main,
      tell: (event: string, payload: unknown) => asked.push(event, payload),
    } as never,
    desktop: {
      displays: {
        all: () => displays,
        primary: () => displays[0],
        nearestTo: (place: Rectangle) => nearestDisplay(displays, place),
        pointer: async () => ({ ...pointer, isOnWindow: true }),
        onChanged(listener: () => void) {
          tellOfDisplays = listener;
          return () => {};
        },
      },
      notifications: {
        isSupported: async () => true,
        show: async ({ title, onClick }: { title: string; onClick: () => void }) =>
          asked.push(title, onClick),
      },
    } as never,
    openWindow: async ({ page, bounds }: PageOptions) => {
      // A promise that never settles: the window is asked for and neither comes nor fails, which
      // leaves the card to its own patience timer.
      if (!doWindowsCome) await new Promise(() => {});
      const window = new TestWindow(bounds as Rectangle);
      // Kept under the page's `view` parameter, so a window opened again for the same view takes
      // the place of the earlier one. The base address only lets a relative page be parsed.
      small.set(new URL(page, 'http://x').searchParams.get('view') ?? '', window);
      return { window: window as never, sender: { isDestroyed: () => true } as never };
    },
  });
  chip.start();
});
afterEach(async () => {
  // The service stops while the fake clock it ran under is still in place, and the settings folder
  // goes last.
  await chip.stop();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/**
 * The async form also lets promises settle between timers, so `pass(0)` is enough where the
 * service has only to finish awaiting something.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);
const shown = () => [...small].filter(([, { isShown }]) => isShown).map(([view]) => view);

/** Asks for a card, and notes what becomes of it. */
function offer(title?: string): string[] {
  const told: string[] = [];
  const meeting = {
    title: title ?? '',
    countdownMs: 10_000,
    onCancel: () => told.push('cancelled'),
    onHandBack: () => told.push('handed back'),
  };
  // Without a title nothing is spread, and the request has no `meeting`: that is the card of the
  // shortcut.
  const isShown = chip.showStartCard({ start: () => told.push('started'), ...(title && { meeting }) });
  // The caller gets the live array, which fills as time passes, so it is to be read after `pass`.
  return isShown ? told : ['no card'];
}

test('a card starts its recording by itself, but not while the user points at it', async () => {
  // The main window spans x 1100 to 1600, hence the second display; this point is on it, near the
  // right edge where the card comes up.
  pointer = { x: 1900, y: 180 };
  // It has come under a pointer that rests.
  const first = offer();
  await pass(6000);
  expect([shown(), first]).toEqual([['recording-preview'], ['started']]);
  tellStatus({ phase: 'starting' });
  tellStatus({ phase: 'recording' });
  expect(chip.startCardView()).toMatchObject({ state: 'started' });
  await pass(3000);
  expect([chip.startCardView(), shown()]).toEqual([null, ['recording-chip']]);
  tellStatus({ phase: 'idle' });

  const second = offer('Seminar');
  await pass(1000);
  // Five pixels of movement turn a resting pointer into one that points at the card, and the
  // countdown is held.
  pointer = { x: 1905, y: 180 };
  await pass(60_000);
  expect(chip.startCardView()).toMatchObject({
    state: 'configuring',
    startsAt: null,
    meetingTitle: 'Seminar',
  });
  pointer = { x: 5, y: 5 };
  // Leaving the card begins a new, short countdown instead of going on with the roughly 9 of 10
  // seconds that were left. The start has to fall between 1900 and 2400 ms after the pointer has
  // gone.
  await pass(1900);
  expect(second).toEqual([]);
  await pass(500);
  expect(second).toEqual(['started']);
});

test.each([
  ['its window doesn’t come', () => pass(3000), 'started', 'handed back'],
  ['the main window comes to the front', () => main.focus(true), 'started', 'handed back'],
  ['the user presses the shortcut again', () => chip.cancelStartCard(), undefined, 'cancelled'],
  ['something else is recorded', () => tellStatus({ phase: 'starting' }), undefined, undefined],
  ['the meeting has moved', () => chip.endMeetingStartCard(), 'started', undefined],
])('no recording is lost with a card: %s', async (_, happen, ofShortcut, ofMeeting) => {
  // The case's title decides this, so the words here and in the table have to change together.
  doWindowsCome = !_.includes('window doesn’t come');
  for (const [title, expected] of [
    [undefined, ofShortcut],
    ['Seminar', ofMeeting],
  ]) {
    main.focus(false);
    // Set without telling the listener: the phase left by the previous round must not count as a
    // recording under way when the next card is offered.
    status = IDLE_RECORDING_STATUS;
    const told = offer(title);
    await pass(doWindowsCome ? 500 : 0);
    await happen();
    // Longer than the 10-second countdown of a meeting, so a timer left running after the card has
    // ended would add a second entry to `told`.
    await pass(20_000);
    expect(told).toEqual(expected ? [expected] : []);
    chip.cancelStartCard();
  }
});

test('a recording that doesn’t begin brings the window in which one sees why', async () => {
  offer();
  await pass(5500);
  tellStatus({ phase: 'starting', noteId: 'lecture' });
  // Idle after `starting` means that the recording had begun to start and gave up; idle without it
  // would leave the card waiting.
  tellStatus({ phase: 'idle' });
  await pass(0);
  expect(asked).toEqual(['recordingChip:openNote', { noteId: 'lecture', accountId: 'ann' }]);
  status = IDLE_RECORDING_STATUS;
  const showOrCreate = vi.spyOn(chip, 'openRecordingNote');
  offer();
  // The first part outlasts the countdown, the second the wait for a start of which the recorder
  // never says anything.
  await pass(5500 + 8000);
  expect(showOrCreate).toHaveBeenCalledTimes(1);
});

test('the chip stays where it was put, on a display that there is, while the main window is away', async () => {
  main.focus(true);
  tellStatus({ phase: 'recording' });
  await pass(1000);
  expect(shown()).toEqual([]);
  main.focus(false);
  await pass(1000);
  expect(shown()).toEqual(['recording-chip']);
  const window = small.get('recording-chip') as TestWindow;
  // 2000 is the right edge of the second display, on which the main window lies, so x is 1952.
  expect(window.place).toMatchObject({ x: 2000 - 32 - 16, y: 160 });

  // A mere press doesn't put it anywhere.
  pointer = { x: 1960, y: 170 };
  chip.beginDrag(pointer);
  await pass(0);
  // One pixel from where it was pressed is still a press, so no place is stored.
  chip.endDrag({ x: 1961, y: 170 });
  expect(settingsStorage.get('windowState', 'recordingChip')).toBeUndefined();
  pointer = { x: 1060, y: 570 };
  // The grip is 8 right of and 10 below the chip's corner (1952, 160). With the pointer at (1060,
  // 570) the corner lands on (1052, 560).
  chip.beginDrag({ x: 1960, y: 170 });
  await pass(0);
  chip.endDrag();
  expect(window.place).toMatchObject({ x: 1052, y: 560 });
  displays = [screen(0, true)];
  tellOfDisplays();
  await pass(0);
  // The stored place is on the display that has gone, so the chip takes the default place on the
  // remaining one. The stored place is kept, which is why the chip returns to it below.
  expect(window.place).toMatchObject({ x: 1000 - 32 - 16, y: 160 });
  displays = [screen(0, true), screen(1000, false)];
  tellOfDisplays();
  await pass(0);
  expect(window.place).toMatchObject({ x: 1052, y: 560 });

  // No time passes before the check: switching the setting off has to hide the chip at once and
  // refuse new cards.
  settingsStorage.set('settings', 'recordingChipEnabled', false);
  expect([shown(), offer()]).toEqual([[], ['no card']]);
});

test('a lost microphone is told of once, unless it comes back or Orvo is in front', async () => {
  const lose = (since: number) => tellStatus({ micDisconnection: { since, deviceName: null } });
  tellStatus({ phase: 'recording' });
  lose(1);
  await pass(10_000);
  tellStatus({ micDisconnection: null });
  await pass(20_000);
  main.focus(true);
  lose(2);
  await pass(20_000);
  expect(asked).toEqual([]);
  main.focus(false);
  lose(3);
  // The same `since` is the same loss, told twice. A notification adds two entries to `asked`, its
  // title and its click handler, so two entries mean one notification.
  lose(3);
  await pass(60_000);
  expect(asked).toEqual(['Microphone disconnected', expect.any(Function)]);
});
