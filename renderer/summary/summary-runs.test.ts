/*
 * Drives `SummaryRuns` with hand-made stream events and checks the status, text, failure and
 * reports that come out. Events go in through captured listeners, the stored text is a promise
 * that a test settles itself, and `told` collects saves and reports in the order they come. The
 * runs and these records are set up anew before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { SummaryStreamEvents } from '#shared/notes/summary.ts';
import { type SummaryReport, SummaryRuns } from './summary-runs.ts';

let runs: SummaryRuns;
let stored: PromiseWithResolvers<void>;
let told: string[];
const listeners: Partial<Record<keyof SummaryStreamEvents, (event: never) => void>> = {};
const report: SummaryReport = {
  completed: (length) => told.push(`completed ${length}`),
  failed: (stage) => told.push(`failed: ${stage}`),
  left: (length) => told.push(`left ${length}`),
};

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  told = [];
  stored = Promise.withResolvers();
  const listen = (kind: keyof SummaryStreamEvents) => (listener: (event: never) => void) => {
    listeners[kind] = listener;
    return () => {};
  };
  runs = new SummaryRuns({
    events: {
      onSummaryStatus: listen('summaryStatus'),
      onSummaryChunk: listen('summaryChunk'),
      onSummaryError: listen('summaryError'),
      onSummaryDone: listen('summaryDone'),
    },
    readStored: () => stored.promise,
    onSaved: () => told.push('saved'),
  });
});

const note = { accountId: null, noteId: 'biology' };
const ofSummary = { ...note, componentId: 's', componentType: 'summary' };
/**
 * Ties an event's shape to its kind for the caller. The cast is needed because listeners for
 * different kinds sit in one record.
 */
const emit = <Kind extends keyof SummaryStreamEvents>(kind: Kind, event: SummaryStreamEvents[Kind]) =>
  listeners[kind]?.(event as never);
const status = () => runs.statusOf(null, 'biology');
const start = (request: () => Promise<unknown>) => runs.start(null, 'biology', report, request);

test('whoever comes later sees what was written until then, up to the stored text', async () => {
  // No `start` comes first: a chunk alone opens a run, and `fullContent` supplies the words
  // written before it. Runs belong to account and note together, so 'ann' sees none.
  emit('summaryChunk', { ...ofSummary, content: 'sugar', fullContent: 'Light makes sugar' });
  expect(status()).toBe('streaming');
  expect(runs.textOf(null, 'biology')).toBe('Light makes sugar');
  expect(runs.statusOf('ann', 'biology')).toBeUndefined();
  emit('summaryDone', ofSummary);
  // The run outlives the writing, as 'saved', until the stored text has been read. No report is
  // told, because no `start` gave one.
  expect(status()).toBe('saved');
  stored.resolve();
  await vi.waitFor(() => expect(status()).toBeUndefined());
  expect(told).toEqual(['saved']);
});

test('a failure waits for somebody to tell, unless nobody has asked for the summary', async () => {
  await start(async () => {});
  emit('summaryError', { ...note, error: 'No model' });
  expect([status(), runs.failureOf(null, 'biology')]).toEqual([undefined, 'No model']);
  await start(async () => {});
  expect(runs.failureOf(null, 'biology')).toBeUndefined();
  // An automatic failure ends the run and is reported like the first, but leaves nothing in
  // `failureOf`. The first stayed there until the next `start` cleared it.
  emit('summaryError', { ...note, error: 'No model', automatic: true });
  expect([status(), runs.failureOf(null, 'biology')]).toEqual([undefined, undefined]);
  expect(told).toEqual(['failed: stream', 'failed: stream']);
});

test('a request that is refused ends, but for one that finds another summary on its way', async () => {
  const refuse = (message: string) => start(() => Promise.reject(new Error(message))).catch(() => {});
  await refuse('No content available to summarize');
  expect(status()).toBeUndefined();
  // This refusal is reported too, with the stage 'stream', but the run stays, as the other summary
  // is still being written.
  await refuse('SUMMARY_ALREADY_RUNNING');
  expect(status()).toBe('');
  expect(told).toEqual(['failed: source_validation', 'failed: stream']);
});

test('the note is left when none of its screens is there any more', async () => {
  await start(async () => {});
  const leave = runs.follow(null, 'biology');
  leave();
  const leaveAgain = runs.follow(null, 'biology');
  // Leaving and following again at once, as when one screen replaces another, must not count as
  // leaving. The wait gives a delayed report the time to show up.
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(told).toEqual([]);
  emit('summaryChunk', { ...ofSummary, content: 'Light', fullContent: 'Light' });
  leaveAgain();
  // The report carries the length written so far, 5 for 'Light'. Leaving doesn't end the run,
  // which goes on streaming.
  await vi.waitFor(() => expect(told).toEqual(['left 5']));
  expect(status()).toBe('streaming');
});
