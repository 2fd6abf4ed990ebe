/*
 * Checks the session store, the milestones, the click attribution and the conversion payload
 * against a clock that moves only when a test sets it. Plain objects and closures take the place
 * of the stored state and of the service, so a test can inspect what was written and choose each
 * reply. Only the session test touches the disk, in a temporary folder that it removes at its end.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AdHandoff, MetaRecordingAttribution } from './ad-attribution.ts';
import { AnalyticsStore } from './analytics-store.ts';
import { MarketingMilestones, type MilestoneState } from './marketing-milestones.ts';
import { conversionOf } from './product-events.ts';

const DAY = 24 * 60 * 60 * 1000;
const NOW = Date.UTC(2026, 5, 1);

beforeEach(() => {
  // Only Date is faked: timers and promises run as usual, while code that calls Date.now() reads
  // NOW.
  vi.useFakeTimers({ now: NOW, toFake: ['Date'] });
});
afterEach(() => {
  vi.useRealTimers();
});

test('a session lasts while events keep coming, across starts, and its number is when it began', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvo-analytics-'));
  const file = path.join(folder, 'analytics.json');
  const store = new AnalyticsStore(file);
  const client = store.getClientId();
  expect(store.touchSession(NOW)).toBe(NOW);
  expect(store.touchSession(NOW + 60_000)).toBe(NOW);
  // The second touch was not written, as 60,000 ms is not more than the save interval. The new
  // store therefore reads NOW as the last activity, and 120,000 ms after it is still well within
  // the half hour.
  const next = new AnalyticsStore(file);
  expect(next.getClientId()).toBe(client);
  expect(next.touchSession(NOW + 120_000)).toBe(NOW);
  expect(next.wouldStartNewSession(NOW + DAY)).toBe(true);
  expect(next.touchSession(NOW + DAY)).toBe(NOW + DAY);
  rmSync(folder, { recursive: true });
});

test('each milestone of an account is told until it is acknowledged, and never again', async () => {
  let state: MilestoneState = {};
  const sent: string[] = [];
  let isOffline = true;
  const milestones = new MarketingMilestones({
    // Hands out a copy, as AnalyticsStore does, so a change counts only once it is written back.
    read: () => structuredClone(state),
    write: (next) => {
      state = next;
    },
    async send(userId, { kind }) {
      sent.push(`${userId} ${kind}`);
      if (isOffline) throw new Error('Offline');
    },
  });
  await milestones.observe('app_started', null);
  // Every plain object inherits `toString`; the lookup must go by own keys, or this event would
  // pass for a milestone.
  await milestones.observe('toString', 'ann');
  await milestones.observe('app_started', 'ann');
  // Sends nothing: the failed attempt just before set a wait of 60 seconds, and the clock has not
  // moved.
  await milestones.observe('note_created', 'ann');
  expect(sent).toEqual(['ann first_authenticated_use']);

  vi.setSystemTime(NOW + 61_000);
  isOffline = false;
  // The second call finds both milestones pending while the first is still sending them, and must
  // skip them. Without that, each would appear twice in `sent`.
  await Promise.all([
    milestones.observe('summary_completed', 'ann'),
    milestones.observe('note_created', 'ann'),
  ]);
  await milestones.observe('summary_completed', 'ann');
  expect(sent.slice(1).sort()).toEqual(['ann first_authenticated_use', 'ann first_summary_completed']);
  expect(state.ann).toEqual({ first_authenticated_use: 'done', first_summary_completed: 'done' });
});

const TICKET = `${'a'.repeat(16)}.payload.${'b'.repeat(22)}`;
const CLICKED = NOW - 1000;
/**
 * A click is accepted only if `expiresAt` is exactly seven days after the time inside `fbc`, so
 * both derive from CLICKED.
 */
const CLICK = { fbc: `fb.1.${CLICKED}.click`, fbp: `fb.1.${CLICKED}.42`, expiresAt: CLICKED + 7 * DAY };

function attribution(replies: Response[]) {
  const state = { handoff: null as AdHandoff | null, userId: null as string | null };
  const ads = new MetaRecordingAttribution();
  // When the replies run out, a 503 follows, which is not among the refusals and so leaves the
  // ticket in place.
  const redeem = vi.fn(async () => replies.shift() ?? new Response(null, { status: 503 }));
  // Left to the test to call, since one test handles a link first and another fills the stored
  // state first.
  const configure = () =>
    ads.configure({
      read: () => state.handoff,
      write: (handoff) => {
        state.handoff = handoff;
      },
      getUserId: () => state.userId,
      redeem,
    });
  return { ads, state, redeem, configure };
}

test('links of advertisements go no further, and only a well-formed one sets its ticket', () => {
  const { ads, state, configure } = attribution([]);
  configure();
  // The first two differ in host or scheme and are left to others. The last three are consumed,
  // yet their query, path or ticket keeps them from being stored.
  for (const [link, consumed] of [
    [`orvo://note/attribution#${TICKET}`, false],
    [`other://marketing/attribution#${TICKET}`, false],
    [`orvo://marketing/attribution?x=1#${TICKET}`, true],
    [`orvo://marketing/elsewhere#${TICKET}`, true],
    ['orvo://marketing/attribution#short', true],
  ] as const) {
    expect(ads.handleLink(link, 'orvo')).toBe(consumed);
  }
  expect(state.handoff).toBeNull();
  expect(ads.handleLink(`orvo://marketing/attribution#${TICKET}`, 'orvo')).toBe(true);
  expect(state.handoff).toEqual({ ticket: TICKET, userId: null, receivedAt: NOW });
});

test('a click counts for the account that signed in with it, for seven days', async () => {
  // One millisecond off is enough for the reply to be turned down. A redemption without a click is
  // dropped, so the next call asks again and gets the good reply.
  const wrong = { ...CLICK, expiresAt: CLICK.expiresAt + 1 };
  const { ads, state, redeem, configure } = attribution([
    Response.json({ data: wrong }),
    Response.json({ data: CLICK }),
  ]);
  // The link came before anything was ready.
  ads.handleLink(`orvo://marketing/attribution#${TICKET}`, 'orvo');
  configure();
  expect(ads.waitForLaunchAccount(NOW / 1000)).toBe(true);
  state.userId = 'ann';
  ads.bindSelectedAccount();
  expect(ads.waitForLaunchAccount(NOW / 1000)).toBe(false);

  // The handoff belongs to 'ann', so this returns before any request and takes no reply from the
  // list.
  expect(await ads.identifiers('bob', NOW / 1000)).toBeNull();
  expect(await ads.identifiers('ann', NOW / 1000)).toBeNull();
  const { expiresAt: _, ...ids } = CLICK;
  // Both calls await the same redemption, which is why `redeem` has run twice in total and not
  // three times.
  const both = [ads.identifiers('ann', NOW / 1000), ads.identifiers('ann', NOW / 1000)];
  expect(await Promise.all(both)).toEqual([ids, ids]);
  // An event a minute ago precedes the click, which came one second before NOW. It gets no ids,
  // but the ticket stays.
  expect(await ads.identifiers('ann', NOW / 1000 - 60)).toBeNull();
  expect(redeem).toHaveBeenCalledTimes(2);

  // The event's time decides here, not the clock, which still stands at NOW. The moment of expiry
  // itself is already too late, and the handoff is cleared.
  expect(await ads.identifiers('ann', CLICK.expiresAt / 1000)).toBeNull();
  expect(state.handoff).toBeNull();
});

test('a ticket that was used up is forgotten', async () => {
  const { ads, state, configure } = attribution([new Response(null, { status: 410 })]);
  state.handoff = { ticket: TICKET, userId: 'ann', receivedAt: NOW };
  state.userId = 'ann';
  configure();
  // A 410 clears the handoff in memory and in the store, so no later event asks with this ticket.
  expect(await ads.identifiers('ann', NOW / 1000)).toBeNull();
  expect(state.handoff).toBeNull();
});

test('conversions are told where advertisers count them', () => {
  const event = {
    id: 'id',
    name: 'recording_started',
    properties: { context: 'other' },
    time: new Date(NOW),
    userId: 'ann',
  };
  // The event keeps its own id, and its time is given in epoch seconds, not milliseconds.
  expect(conversionOf(event, { fbc: 'click' }, 'win32')).toEqual({
    event_name: 'OrvoRecordingStarted',
    event_id: 'id',
    event_time: NOW / 1000,
    action_source: 'other',
    user_data: {
      external_id: ['49915e0d7d4b402e3017d010bc1c0e83cac6c797d6c16e66340fe3268693a6a1'],
      fbc: 'click',
    },
    custom_data: { platform: 'windows' },
  });
  expect(conversionOf(event, null, 'linux')).toBeNull();
  expect(conversionOf({ ...event, name: 'note_created' }, null, 'darwin')).toBeNull();
});
