/*
 * Feeds a status reader invented engine states under a clock set by hand, and checks when a
 * failing transfer is shown as an error. The reader must hear every state through follow, because
 * it measures from those moments and not from the first look.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SyncProfile } from './profile.ts';
import { SyncStatusReader } from './status.ts';

/** What the engine says of itself, as it was seen to; really to wait for half a minute each time would take too long. */
let engine = { connected: false, dataFlowStatus: {}, lastSyncedAt: new Date(0) };
let waiting = 0;
let reader: SyncStatusReader;

beforeEach(() => {
  // Only Date is replaced, so promises and real timers go on as usual.
  vi.useFakeTimers({ toFake: ['Date'], now: 1_000_000 });
  const database = {
    get connected() {
      return engine.connected;
    },
    get currentStatus() {
      return engine;
    },
    getUploadQueueStats: async () => ({ count: waiting, size: null }),
  };
  reader = new SyncStatusReader({
    store: { database, dataStore: { getOptional: async () => null } },
    claims: { read: () => ({}) },
    files: { progress: () => ({}) },
    options: {},
  } as unknown as SyncProfile);
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * What a change doesn't name stays as it was: the download error lasts through all reconnections
 * below.
 */
function say(change: Partial<typeof engine>): void {
  engine = { ...engine, ...change };
  reader.follow(engine as never);
}
async function shown(): Promise<unknown> {
  const { connected, dataFlowError } = await reader.getStatus();
  return dataFlowError ? { connected, ...dataFlowError } : { connected };
}
const pass = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

test('a download that fails again and again shows at the first look, a lost network doesn’t', async () => {
  const failure = { dataFlowStatus: { downloadError: new Error('This row fits nowhere') } };
  say({ connected: true });
  say({ connected: false, ...failure });
  for (let attempt = 0; attempt < 7; attempt++) {
    pass(5);
    say({ connected: true });
    say({ connected: false });
  }
  // The error counts from the first reconnection, at 5 seconds, and it is now 39: 34 seconds of
  // failure. The last disconnection was 4 seconds ago, which still passes for a pause, so
  // connected is true.
  pass(4);
  expect(await shown()).toEqual({ connected: true, download: 'This row fits nowhere' });

  // On the train. Back at home the old error stands until the first download has ended.
  pass(3600);
  expect(await shown()).toEqual({ connected: false });
  // The long absence starts the count anew, so the old error shows only after another 31 seconds.
  say({ connected: true });
  expect(await shown()).toEqual({ connected: true });
  pass(31);
  expect(await shown()).toMatchObject({ download: 'This row fits nowhere' });
  say({ dataFlowStatus: {}, lastSyncedAt: new Date() });
  expect(await shown()).toEqual({ connected: true });
});

test('an upload error is over when nothing waits any more and something has come since', async () => {
  waiting = 1;
  say({ connected: true, dataFlowStatus: { uploadError: new Error('HTTP 503') } });
  pass(31);
  expect(await shown()).toMatchObject({ upload: 'HTTP 503' });
  // An empty queue isn't enough: lastSyncedAt must also differ from the value remembered with the
  // error.
  waiting = 0;
  expect(await shown()).toMatchObject({ upload: 'HTTP 503' });
  say({ lastSyncedAt: new Date() });
  expect(await shown()).toEqual({ connected: true });
});
