/*
 * Runs the background job module against a fake speech engine and one fake window, from creating a
 * job to the moment its note is free. That module keeps its job, note locks and cleanup in module
 * variables which nothing here resets, so a test must leave nothing active or the next
 * `createBackgroundJob` throws. `closing` decides when and how the engine lets go, and `told`
 * gathers what the window was sent.
 */
import { setImmediate as soon } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Sender } from '#bridge/server/caller.ts';
import { connectPages } from '#bridge/server/events.ts';
import { type AccountOperationContext, runWithAccountOperation } from '#main/database/operation-context.ts';
import { type PipelineService, setPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import type { BackgroundTranscriptionJob } from '#shared/recording/background-job.ts';
import * as jobs from './background-job.ts';

/**
 * While this is pending, a cancel that has reached the engine stays in its cleanup.
 */
let closing: PromiseWithResolvers<{ restartRequired: boolean }>;
let told: (BackgroundTranscriptionJob | null)[];

beforeEach(() => {
  // Only `setTimeout` is faked: the three seconds of a finished job can be skipped, while the
  // `setImmediate` behind `soon` really runs and lets waiting promise callbacks go first.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  closing = Promise.withResolvers();
  const pipeline = { cancelPipelineProcessing: () => {}, closePipeline: () => closing.promise };
  setPipelineService(pipeline as unknown as PipelineService);
  told = [];
  const page = { isDestroyed: () => false, send: (_: string, job: never) => told.push(job) };
  connectPages({ all: () => [page as unknown as Sender], main: () => null });
});

const inAccount = <T>(accountId: string | null, work: () => T): T =>
  runWithAccountOperation({ accountId } as AccountOperationContext, work);

test('there is one job for all accounts, and only its own account sees and ends it', async () => {
  const id = inAccount('ann', () => jobs.createBackgroundJob('talk.mp3', null, false, 'new-note'));
  expect(() => jobs.createBackgroundJob('other.mp3', 'note', false)).toThrow('background_job_active');
  expect(inAccount('ann', () => jobs.isBackgroundJobRunning(id))).toBe(true);
  expect(inAccount('ben', () => jobs.getAccountBackgroundJob())).toBeNull();
  await expect(inAccount('ben', () => jobs.cancelBackgroundJob(id))).rejects.toThrow(
    'background_job_account_mismatch',
  );
  // It touches no note yet, so all of them may move; from then on only the lock of its note counts.
  expect(jobs.isBackgroundMoveBlocked()).toBe(false);
  // With a note but no lock on it yet, the job blocks every move; the lock taken next narrows that
  // to its own note.
  jobs.updateBackgroundJob(id, { noteId: 'note' });
  expect(jobs.isBackgroundMoveBlocked()).toBe(true);
  const finish = inAccount('ann', () => jobs.retainBackgroundNoteWork(id, () => {}));
  expect(jobs.isBackgroundMoveBlocked()).toBe(false);
  await finish();
  jobs.updateBackgroundJob(id, { status: 'completed' });
});

test('a finished job is shown for a moment, then until its note is free', async () => {
  const id = jobs.createBackgroundJob('talk.mp3', 'note', false);
  const release = vi.fn();
  const finish = jobs.retainBackgroundNoteWork(id, release);
  jobs.updateBackgroundJob(id, { status: 'completed', progress: 100 });
  // Cancelled just too late: it stays what it is.
  await jobs.cancelBackgroundJob(id);
  // The timer fires here, but clearing the job waits for the lock, which also keeps a next job
  // out.
  await vi.advanceTimersByTimeAsync(3000);
  expect(jobs.getActiveBackgroundJob()).toMatchObject({ status: 'completed' });
  expect(() => jobs.createBackgroundJob('next.mp3', 'note', false)).toThrow('background_job_active');

  // The second call finds the lock gone from the map and only gets the same promise, so the note
  // is released once.
  await Promise.all([finish(), finish()]);
  await soon();
  expect(release).toHaveBeenCalledOnce();
  expect(told.at(-1)).toBeNull();

  // The timer of an earlier job leaves the one that has replaced it alone.
  const second = jobs.createBackgroundJob('second.mp3', 'note', false);
  jobs.updateBackgroundJob(second, { status: 'error', error: 'x' });
  // A failed job without a lock is not active, so it can be replaced before its timer has fired.
  const third = jobs.createBackgroundJob('third.mp3', 'note', false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(jobs.getActiveBackgroundJob()?.id).toBe(third);
  jobs.updateBackgroundJob(third, { status: 'completed' });
});

test('a cancelled job keeps its note until the speech engine has let go', async () => {
  const id = jobs.createBackgroundJob('talk.mp3', 'note', false);
  const release = vi.fn();
  const finish = jobs.retainBackgroundNoteWork(id, release);
  const cancels = [jobs.cancelBackgroundJob(id), jobs.cancelBackgroundJob(id)];
  // The cleanup marks the lock as pending only after its first await. Without this pause `finish`
  // would release the note at once.
  await soon();
  expect(jobs.isBackgroundJobRunning(id)).toBe(false);
  void finish();
  expect(release).not.toHaveBeenCalled();
  closing.resolve({ restartRequired: false });
  await Promise.all(cancels);
  expect(release).toHaveBeenCalledOnce();
  expect(told.map((job) => job?.status)).toEqual(['transcribing', 'cancelled']);
  expect(jobs.isBackgroundJobActive()).toBe(false);
});

// The last one: nothing works after it.
test('a speech engine that hangs holds the note, and everything else, until a restart', async () => {
  const id = jobs.createBackgroundJob('talk.mp3', 'note', false);
  const release = vi.fn();
  // Finishing frees this lock while the job is still in progress, so the same job may take another
  // one below.
  void jobs.retainBackgroundNoteWork(id, release)();
  expect(release).toHaveBeenCalledOnce();

  const finish = jobs.retainBackgroundNoteWork(id, release);
  closing.resolve({ restartRequired: true });
  await jobs.cancelBackgroundJob(id);
  // The release counted below is that of the first lock; the second stays in the map, which keeps
  // the job active.
  void finish();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(release).toHaveBeenCalledOnce();
  expect(jobs.isBackgroundJobActive()).toBe(true);
  expect(jobs.getActiveBackgroundJob()).toMatchObject({
    status: 'error',
    errorCode: 'PIPELINE_RESTART_REQUIRED',
    recoveryAction: 'restart_app',
  });
});
