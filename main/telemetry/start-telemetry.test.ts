/*
 * Drives telemetry as a whole, from tracked events and captured errors to the requests that reach
 * a local test cloud. The tests share that cloud, one program and the module state of the clients,
 * so their order matters: the first needs a program without services, the second sets them and
 * starts the clients, and the later ones rely on that. What arrived stays recorded, which is why
 * checks look for names or count from an earlier number.
 */
import { homedir } from 'node:os';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { runWithAccountOperation } from '#main/database/operation-context.ts';
import { networkFetch } from '#main/foundation/network/network-fetch.ts';
import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { createTestProgram, type TestProgram } from '#main/foundation/test-program.ts';
import { type Cloud, startCloud } from '#tests/services/cloud.ts';
import { metaRecordingAttribution } from './ad-attribution.ts';
import { trackEvent } from './analytics.ts';
import { captureError, captureErrorOncePerWindow, recordStartupIncident } from './error-reports.ts';
import { reportHttpResponseFailure, reportNetworkException } from './failure-reports.ts';
import { readPostHogFlag, shutdownPostHog } from './posthog.ts';
import { identifyPostHogUser } from './product-events.ts';
import { loadTelemetry, startTelemetry } from './start-telemetry.ts';

/** The machine may be busy with other tests. */
const soon = <T>(check: () => T) => vi.waitFor(check, { timeout: 20_000, interval: 10 });

let cloud: Cloud;
let orvo: TestProgram;

beforeAll(async () => {
  cloud = await startCloud();
  orvo = createTestProgram();
});
afterAll(async () => {
  // The client ends while the cloud still answers, so that events left over have somewhere to go.
  await shutdownPostHog(1000);
  orvo.remove();
  await cloud.stop();
});

/**
 * Reads the cloud anew at each call, so it can be polled until an event has arrived.
 */
const named = (name: string) => cloud.telemetry.productEvents().filter(({ event }) => event === name);
const errors = () =>
  named('$exception').map(({ properties }) => {
    const [first] = properties.$exception_list as { type: string; value: string }[];
    return { message: first?.value, ...properties };
  });

test('nothing leaves the machine where no service is set', async () => {
  startTelemetry(orvo.program);
  await loadTelemetry(0);
  trackEvent('note_created');
  captureError(new Error('Broken'));
  // That nothing comes can't be waited for, so a stray request gets a short while to show itself.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(cloud.requests).toEqual([]);
});

test('events go to both services, each with what it may know', async () => {
  // From here on the services are set, for the later tests too.
  settingsStorage.setAll(SERVICES_NAMESPACE.name, { ...cloud.settings });
  startTelemetry(orvo.program);
  // Before the client is loaded, as at a real start.
  trackEvent('note_created', { source: 'sidebar', folder: null });
  // The event is waiting for the client, which `loadTelemetry` brings.
  expect(cloud.telemetry.productEvents()).toEqual([]);
  await loadTelemetry(0);
  identifyPostHogUser('user-1');
  // Zero is passed on purpose: the web events are checked further down for a time above zero.
  trackEvent('note_opened', { engagement_time_msec: 0 });
  runWithAccountOperation(
    // Work of another account, started before the user switched.
    { accountId: 'user-2', auth: { getCurrentUserId: () => 'user-2' } } as never,
    () => trackEvent('summary_completed', { context: 'live' }),
  );

  await soon(() => expect(named('summary_completed')).toHaveLength(1));
  const system = { platform: process.platform, arch: process.arch };
  const [created] = named('note_created');
  // Tracked before anybody signed in, so it carries the id of the device. The owner is fixed when
  // an event is captured, not when it is sent.
  expect(created?.distinct_id).toMatch(/^[0-9a-f]{32}$/);
  expect(created?.properties).toMatchObject({
    app_version: '0.1.0',
    source: 'sidebar',
    ...system,
    $os: 'Linux',
  });
  expect(named('note_opened')[0]?.distinct_id).toBe('user-1');
  // The owner comes from the account context, although user-1 was the one identified at that
  // moment.
  expect(named('summary_completed')[0]?.distinct_id).toBe('user-2');

  await soon(() => expect(cloud.telemetry.webEvents()).toHaveLength(4));
  const web = cloud.telemetry.webEvents();
  // All web events must share one session and, below, one client id, whoever was signed in.
  const sessions = new Set(web.map(({ events }) => events[0]?.params.session_id));
  expect(sessions.size).toBe(1);
  expect(new Set(web.map(({ client_id }) => client_id)).size).toBe(1);
  expect(web.find(({ events }) => events[0]?.name === 'note_created')).toEqual({
    client_id: expect.stringMatching(/^[0-9a-f-]{36}$/),
    user_location: { country_id: 'KR', region_id: 'KR-11' },
    events: [
      {
        name: 'note_created',
        params: {
          source: 'sidebar',
          ...system,
          session_id: expect.any(Number),
          engagement_time_msec: expect.any(Number),
        },
      },
    ],
  });
  expect(web.every(({ events }) => Number(events[0]?.params.engagement_time_msec) > 0)).toBe(true);
  // One lookup of the location serves all these events.
  expect(cloud.received('GET', '/api/analytics/geo')).toHaveLength(1);
});

test('errors are told once, without paths, and only when somebody can mend them', async () => {
  // The path goes in twice, within the message and as a property, because each is scrubbed in its
  // own way.
  const secretFile = `${homedir()}/Patients/Kim.pdf`;
  captureError(new Error(`Can't read ${secretFile}`), { file: secretFile });
  // An aborted operation is no fault, so this error is missing from the list below.
  captureError(Object.assign(new Error('Stopped'), { name: 'AbortError' }));
  // The two lines differ only in their last character, after more than 600 others, and count as
  // the same error: one report is expected.
  for (const ending of ['a', 'b']) console.error(`[Notes] ${'x'.repeat(600)}${ending}`);
  // Only the first wording is expected as a report; the second counts as noise, so a loose match
  // on the words would fail here.
  for (const wording of ['Connection closed', 'The connection was closed early']) console.error(wording);
  console.error('[PostHog] complains');
  captureErrorOncePerWindow('key', new Error('Once'));
  captureErrorOncePerWindow('key', new Error('Once'));
  // The report takes its message from the error, and the text given first becomes
  // `failure_context`. A second call returns the same incident and reports nothing new.
  const incident = recordStartupIncident('The start failed', new Error('No database'));
  expect(recordStartupIncident('Again')).toBe(incident);

  // Each is sent by a request of its own, so they may arrive in another order.
  const told = () => errors().map(({ message }) => String(message).slice(0, 40));
  // Eight errors and log lines went in before the repeated incident. The abort, the second long
  // line, the second closed connection, the client's own complaint and the repeated key add
  // nothing.
  await soon(() => expect(told()).toHaveLength(5));
  expect(told().sort()).toEqual([
    "Can't read <home>/…",
    'Connection closed',
    'No database',
    'Once',
    `[Notes] ${'x'.repeat(32)}`,
  ]);
  const withMessage = (start: string) => errors().find(({ message }) => String(message).startsWith(start));
  expect(withMessage("Can't read")).toMatchObject({ file: '<home>/…', orvo_explicit_error: true });
  expect(withMessage('No database')).toMatchObject({
    incident_id: incident,
    failure_context: 'The start failed',
  });
  // Searches the whole of what was sent, so a path left in a stack or any other property would be
  // found too.
  expect(JSON.stringify(cloud.telemetry.productEvents())).not.toContain('Patients');
});

test('failed requests are reported by their kind, and being offline is not', async () => {
  // Reports of the earlier tests are still there, so only those after this number count.
  const before = errors().length;
  const context = { operation: 'share.create', service: 'orvo-api' } as const;
  const answer = async (status: number) => {
    cloud.on(
      'GET',
      `/api/status/${status}`,
      () => new Response(null, { status, headers: { server: 'gate' } }),
    );
    return reportHttpResponseFailure(context, await networkFetch(`${cloud.url}/api/status/${status}`));
  };
  const kinds = [];
  for (const status of [500, 500, 403, 403, 429, 404]) kinds.push(await answer(status));
  // Each answer gets its kind, also where no report follows: the second 403 is still `auth`.
  expect(kinds).toEqual(['backend_5xx', 'backend_5xx', 'auth', 'auth', 'rate_limited', 'invalid_response']);

  // Nothing is expected to listen on this port, so the connection is refused, which looks like
  // being offline.
  const refused = await networkFetch('http://127.0.0.1:1').catch((error) => error);
  expect(reportNetworkException(context, refused)).toBe('client_network');
  // Parsing HTML as JSON gives the error that an unreadable answer would cause.
  const unreadable = await new Response('<html>').json().catch((error) => error);
  expect(reportNetworkException(context, unreadable)).toBe('invalid_response');

  // Of the six answers, the second 403 and the 404 add no report, which leaves four. The refused
  // connection adds none and the unreadable answer one: five in all.
  await soon(() => expect(errors()).toHaveLength(before + 5));
  const reported = errors().slice(before);
  expect(
    reported.map(({ message, http_status_code }: Record<string, unknown>) => [message, http_status_code]),
  ).toEqual([
    ['[Network] Backend request failed', 500],
    ['[Network] Backend request failed', 500],
    ['[Network] Backend request rejected', 403],
    ['[Network] Backend request rejected', 429],
    ['[Network] Invalid backend response', undefined],
  ]);
  expect(reported[2]).toMatchObject({
    network_kind: 'auth',
    network_operation: 'share.create',
    http_from_orvo_api: true,
    http_server_header: 'gate',
  });
});

test('error reporting gets scrubbed events, and other requests carry nothing of it', async () => {
  // This is the same module that the start of error reporting set up, so its client receives the
  // errors below.
  const sentry = await import('@sentry/node');
  // The request and the log line after it become breadcrumbs of the next event, which is how the
  // secret and the mail address could get out.
  await networkFetch(`${cloud.url}/web/collect?api_secret=hidden&v=2`, { method: 'POST' });
  console.log('Signed in as ann@example.com');
  // One event is expected from three errors: the second is a repetition, and the third is an
  // ignored kind.
  for (const message of ['Broken', 'Broken', 'fetch failed']) sentry.captureException(new Error(message));
  await sentry.flush(2000);

  const events = cloud.telemetry.errorEvents();
  expect(events.map(({ exception }) => exception.values[0]?.value)).toEqual(['Broken']);
  const text = JSON.stringify(events);
  // The address itself must remain, which shows that the breadcrumb is there and only its secret
  // was taken out.
  expect(text).toContain(`${cloud.url}/web/collect`);
  expect(text).toContain('Signed in as [email]');
  for (const hidden of ['hidden', 'ann@', 'web-secret', process.cwd()]) expect(text).not.toContain(hidden);
  // Such headers would carry our tracing to services that the user chose.
  const traced = cloud.requests.filter(
    ({ headers }) => headers.has('sentry-trace') || headers.has('baggage'),
  );
  expect(traced).toEqual([]);
});

test('a start that an advertisement led to waits for somebody to sign in', async () => {
  // The user of the earlier tests has to go first: a launch that has a user is sent at once and
  // waits for nobody.
  identifyPostHogUser(null);
  const ticket = `${'a'.repeat(16)}.payload.${'b'.repeat(22)}`;
  // The link that Orvo was started with comes a little later than this.
  startTelemetry(orvo.program);
  metaRecordingAttribution.handleLink(`orvo://marketing/attribution#${ticket}`, 'orvo');
  trackEvent('app_started');
  trackEvent('note_closed');
  // This event was tracked after the launch and isn't held, so once it is there, a launch that
  // wasn't held has had its chance to arrive.
  await soon(() => expect(named('note_closed')).toHaveLength(1));
  expect(named('app_started')).toHaveLength(1);
  identifyPostHogUser('user-3');
  // The newest launch is the one that was held, now under the user who signed in.
  await soon(() => expect(named('app_started').at(-1)?.distinct_id).toBe('user-3'));
});

test('feature flags are read for whoever is signed in', async () => {
  // The payload is stored as JSON text and comes back parsed. A flag whose value is the name of a
  // variant counts as enabled.
  cloud.telemetry.flags.chat = { value: 'second', payload: '{"size":2}' };
  cloud.telemetry.flags.old = { value: false };
  expect(await readPostHogFlag('chat')).toEqual({ enabled: true, payload: { size: 2 } });
  expect(await readPostHogFlag('old')).toMatchObject({ enabled: false });
  // An unknown flag gives undefined, which callers can tell from one that is switched off.
  expect(await readPostHogFlag('unknown')).toBeUndefined();
});
