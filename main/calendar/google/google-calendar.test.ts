/*
 * Tests the calendar service and its connection to the browser against a test cloud that can
 * refuse, drop or delay requests. Before each test come a fresh folder for settings, a cloud with
 * two meetings, a signed-in account and a page that keeps the results of connecting. The calendar
 * itself isn't connected yet; tests do that in the cloud when they need it. They then compare the
 * service's snapshot with the requests the cloud has received and with what the page was told.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { signInForTest } from '#main/accounts/sign-in/test-sign-in.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import type { CalendarSnapshot } from '#shared/calendar/calendar-snapshot.ts';
import type { Settings } from '#shared/settings.ts';
import { makeMeeting } from '#tests/services/calendar.ts';
import { apiRefusal, type Cloud, hotelLoginPage, startCloud } from '#tests/services/cloud.ts';
import { CalendarConnection } from './calendar-connection.ts';
import { GoogleCalendarService } from './google-calendar-service.ts';

const ANN = 'ann@example.com';

let cloud: Cloud;
let folder: string;
/**
 * The service asks for it anew each time, so a test signs out by setting it to null.
 */
let account: AuthService | null;
let service: GoogleCalendarService;
let told: unknown[];

beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'orvo-calendar-'));
  settingsStorage.open(folder, createSecrets(folder));
  // Null means that no choice of calendars waits on this computer to be moved to the cloud.
  const defaults = { calendar: { visibleCalendarIds: null } } as Settings;
  settingsStorage.registerNamespace({ name: 'settings', defaults });
  cloud = await startCloud();
  // The cloud may have null for what an event doesn’t say.
  const talk = { ...makeMeeting('Talk', 120_000), participants: null, allDay: null, meetingUrl: null };
  // The second meeting has null for three fields, which the schema must turn into defaults or
  // accept; otherwise 'Talk' would be missing from the titles below.
  cloud.calendar.events.push(makeMeeting('Seminar', 60_000), talk as never);
  account = signInForTest(cloud, folder, ANN);
  service = new GoogleCalendarService(() => account);
  told = [];
  const page = {
    id: 1,
    isDestroyed: () => false,
    send: (event: string, payload: unknown) => {
      // Other events, such as `calendar:updated`, also arrive here and are left out, so that
      // `told` can be compared as a whole.
      if (event === 'calendar:connectResult') told.push(payload);
    },
  } as Sender;
  connectPages({ all: () => [page], main: () => page });
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(async () => {
  connectPages(null);
  await cloud.stop();
  rmSync(folder, { recursive: true });
});

const titles = ({ events }: CalendarSnapshot = service.peekSnapshot()) => events.map(({ title }) => title);

test('whoever asks meanwhile shares one question, and a failure leaves what was known', async () => {
  expect(await service.refresh()).toMatchObject({ signedIn: true, connected: false });
  cloud.calendar.connect(ANN);
  // Empties the log, so that the count below leaves out the first refresh.
  cloud.requests.splice(0);
  const answers = await Promise.all([service.refresh(), service.refresh()]);
  expect(answers.map(titles)).toEqual([
    ['Seminar', 'Talk'],
    ['Seminar', 'Talk'],
  ]);
  // One question for the status and one for the events; two separate refreshes would make four.
  expect(cloud.requests).toHaveLength(2);
  // A lost connection, a refusal and a page that isn't the API's each make the reading fail in
  // another place, yet the snapshot stays.
  for (const trouble of ['drop', apiRefusal(500), hotelLoginPage()] as const) {
    cloud.disturb('/api/google/events', trouble);
    expect(titles(await service.refresh())).toEqual(['Seminar', 'Talk']);
  }
  // The dates don't matter: the meeting is in the snapshot, so its participants come from there
  // without a request.
  const seminar = { eventId: cloud.calendar.events[0]?.id ?? '', start: '2026-03-02', end: '2026-03-03' };
  expect(await service.listParticipants(seminar)).toEqual(['bea@example.com']);

  const connection = cloud.calendar.connections.get(ANN);
  Object.assign(connection ?? {}, { isWithdrawn: true });
  // A withdrawn permission is no failure: the meetings go, but the user stays signed in. Only the
  // end of the session, below, changes that.
  expect(await service.refresh()).toMatchObject({ signedIn: true, connected: false, events: [] });
  cloud.accounts.endSessions(ANN);
  expect(await service.refresh()).toMatchObject({ signedIn: false, connected: false });
});

test('the meetings of an account go with it, also those that come late', async () => {
  cloud.calendar.connect(ANN);
  await service.refresh();
  const reply = Promise.withResolvers<void>();
  // Holds back the status until the test lets go, so that the account changes while a refresh is
  // under way.
  cloud.on('GET', '/api/google/status', async () => {
    await reply.promise;
    return Response.json({ data: { connected: true } });
  });
  const late = service.refresh();
  // The first request is that of the finished refresh, the second that of the late one. Only now
  // is it surely on its way.
  await vi.waitFor(() => expect(cloud.received('GET', '/api/google/status')).toHaveLength(2));
  // Must come before `changeAccount`, which starts a refresh at once and would otherwise read
  // Ann's calendar again.
  account = null;
  service.changeAccount();
  expect(titles()).toEqual([]);
  reply.resolve();
  // The late refresh finds its turn ended and answers with a refresh for the present account, here
  // nobody.
  expect(await late).toMatchObject({ signedIn: false, events: [] });
  expect(titles()).toEqual([]);
});

test('a choice of calendars shows at once, goes back when it is refused, and moves to the cloud once', async () => {
  cloud.calendar.connect(ANN);
  settingsStorage.set('settings', 'calendar.visibleCalendarIds', ['work']);
  cloud.disturb('/api/google/preferences', apiRefusal(503));
  const shown = ({ preferences }: CalendarSnapshot) => preferences.visibleCalendarIds;
  // In the first round the cloud refuses the move with 503, so the choice is still shown but stays
  // on this computer. In the second the move succeeds and the local choice is cleared.
  for (const kept of [['work'], null]) {
    expect(shown(await service.refresh())).toEqual(['work']);
    expect(settingsStorage.get('settings', 'calendar.visibleCalendarIds')).toEqual(kept);
  }
  const seen: unknown[] = [];
  service.onSnapshotChanged(() => seen.push(shown(service.peekSnapshot())));
  cloud.disturb('/api/google/preferences', apiRefusal(400));
  await expect(service.setPreferences({ visibleCalendarIds: [] })).rejects.toThrow('failed: 400');
  expect(shown(await service.setPreferences({ visibleCalendarIds: ['home'] }))).toEqual(['home']);
  // The refused change shows [] and then goes back to ['work']. The accepted one shows ['home']
  // once, since the cloud's answer says the same and so is no news.
  expect(seen).toEqual([[], ['work'], ['home']]);
  expect(await service.disconnect()).toMatchObject({ connected: false });
});

test('a calendar counts as connected when the cloud says so, not when some page in the browser does', async () => {
  const opened: string[] = [];
  const openExternalHttps = async (address: string) => void opened.push(address);
  // Two delays allow three attempts, and a millisecond each keeps the test short.
  const connection = new CalendarConnection({ calendar: service, openExternalHttps, retryDelaysMs: [1, 1] });
  const tries = () => cloud.received('POST', '/api/google/connect').length;
  // Nobody waits for a calendar.
  connection.handleLink('orvo://calendar/failed?reason=x');
  connection.handleLink('orvo://calendar/connected?email=eve@example.com');

  // Two refusals with 503 use up both retries, so the third attempt opens the page, and it is
  // opened once.
  cloud.disturb('/api/google/connect', apiRefusal(503), 2);
  expect(await connection.connect('home')).toEqual({ success: true });
  expect([tries(), opened]).toEqual([3, [expect.stringContaining('/google/consent')]]);
  connection.handleLink('orvo://calendar/connected?email=eve@example.com');
  await service.refreshAnew();
  // The link claimed a connection, but the cloud knew of none, so the screen goes on waiting and
  // hears nothing.
  expect(told).toEqual([]);
  cloud.calendar.connect(ANN);
  connection.handleLink('orvo://calendar/connected');
  // The address is the one the cloud gives, not eve's from the link. It is told once, although
  // both the changed snapshot and the link make the connection look, because the first look ends
  // the waiting.
  await vi.waitFor(() => expect(told).toEqual([{ success: true, email: ANN }]));

  cloud.calendar.connections.clear();
  await service.refreshAnew();
  // The success above ended the waiting. Without a new attempt the failed link would tell nobody.
  await connection.connect('home');
  connection.handleLink('orvo://calendar/failed?reason=access_denied');
  expect(told.at(-1)).toEqual({ success: false, reason: 'access_denied' });

  cloud.disturb('/api/google/connect', apiRefusal(400));
  // A status below 500 isn't tried again. The cloud refuses just once here, so a second attempt
  // would have succeeded.
  expect(await connection.connect('home')).toEqual({ success: false, error: 'connect_failed_400' });
  // Three drops cover the first attempt and both retries; without a status the error is
  // `network_error`.
  cloud.disturb('/api/google/connect', 'drop', 3);
  expect(await connection.connect('home')).toEqual({ success: false, error: 'network_error' });
  account = null;
  expect(await connection.connect('home')).toEqual({ success: false, error: 'not_authenticated' });
});
