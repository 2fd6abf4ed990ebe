import { randomUUID } from 'node:crypto';
import { safeBroadcast } from '#bridge/server/events.ts';
import type { NoteWorkAccount } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import { CodedError } from '#shared/coded-error.ts';
import { Emitter } from '#shared/emitter.ts';
import {
  type BackgroundJobStatus,
  type BackgroundJobType,
  type BackgroundTranscriptionJob,
  isJobInProgress,
} from '#shared/recording/background-job.ts';
import { cancelAudioImport } from '../files/audio-decoder.ts';

/**
 * The one long piece of transcription that the whole program does at a time, whichever account began it: an import, a
 * saved recording written down again, its speakers told apart.
 */

/** How long windows see how a job has ended. */
const FINISHED_JOB_SHOWN_MS = 3000;

/** The lock of a job on its note. It outlives the job's own code until the speech engine has let go of the note. */
interface RetainedWork {
  readonly accountId: NoteWorkAccount;
  readonly release: () => void;
  readonly released: PromiseWithResolvers<void>;
  isFinished: boolean;
  isCleanupPending: boolean;
  /** The engine hangs and may still write: the note stays locked until the program was started anew. */
  isRestartRequired: boolean;
}

interface Cleanup {
  readonly done: Promise<void>;
  readonly blocksAllMoves: boolean;
}

let job: BackgroundTranscriptionJob | null = null;
let cleanup: Cleanup | null = null;
/** The last one that the program itself has ended. */
let endedJobId: string | null = null;
const retained = new Map<string, RetainedWork>();

const events = new Emitter<{ ended: undefined }>();

const runningAccount = () => getAccountOperationContext()?.accountId;

export function createBackgroundJob(
  fileName: string,
  noteId: string | null,
  useDiarization: boolean,
  jobType: BackgroundJobType = 'existing-note',
  initialStatus: BackgroundJobStatus = 'transcribing',
): string {
  if (isBackgroundJobActive()) throw new CodedError('background_job_active');
  const id = randomUUID();
  const accountId = runningAccount();
  job = {
    id,
    ...(accountId !== undefined && { accountId }),
    fileName,
    noteId,
    jobType,
    status: initialStatus,
    progress: 0,
    useDiarization,
  };
  console.log(
    `[BackgroundTranscription] Job created: ${id} (${fileName}, diarization=${Boolean(useDiarization)})`,
  );
  tellWindows();
  return id;
}

/** Work that may have been cancelled meanwhile asks `isBackgroundJobRunning` first: this changes any job with the id. */
export function updateBackgroundJob(
  jobId: string,
  update: Partial<Omit<BackgroundTranscriptionJob, 'id'>>,
): void {
  if (job?.id !== jobId) return;
  job = { ...job, ...update };
  const { status } = job;
  tellWindows();
  if (isJobInProgress(job)) return;
  console.log(`[BackgroundTranscription] Job ${status}: ${jobId}`);
  setTimeout(() => void clearFinishedJob(jobId), FINISHED_JOB_SHOWN_MS).unref();
  tellWhenEnded();
}

/** Hears when nothing of a job is left. */
export function onBackgroundJobEnded(listener: () => void): () => void {
  return events.on('ended', listener);
}

function tellWhenEnded(): void {
  if (!isBackgroundJobActive()) events.emit('ended', undefined);
}

async function clearFinishedJob(jobId: string): Promise<void> {
  await retained.get(jobId)?.released.promise;
  if (job?.id !== jobId || isJobInProgress(job) || retained.has(jobId)) return;
  job = null;
  tellWindows();
}

/** Done once nothing of the job runs any more. A job that is over stays as it has ended. */
export async function cancelBackgroundJob(jobId: string): Promise<void> {
  if (job?.id !== jobId) return;
  if (job.accountId !== runningAccount()) throw new CodedError('background_job_account_mismatch');
  await cancel(job);
}

/** For notes that are about to close, of one account or all: they would stay open for as long as the job works. */
export async function endBackgroundJob(accountId?: string | null): Promise<void> {
  if (!job || (accountId !== undefined && job.accountId !== accountId)) return;
  const work = retained.get(job.id);
  endedJobId = job.id;
  await cancel(job);
  if (work && !work.isRestartRequired) await work.released.promise;
}

async function cancel(cancelled: BackgroundTranscriptionJob): Promise<void> {
  if (cleanup) return cleanup.done;
  if (!isJobInProgress(cancelled)) return;
  const { id: jobId } = cancelled;
  console.log(`[BackgroundTranscription] Cancelling job: ${jobId}`);
  const work = retained.get(jobId);
  const blocksAllMoves = !work && !isNewNoteToCome(cancelled);
  cleanup = { done: cleanUp(jobId, work), blocksAllMoves };
  await cleanup.done;
}

async function cleanUp(jobId: string, work: RetainedWork | undefined): Promise<void> {
  // The caller keeps the promise of this first.
  await null;
  if (work) work.isCleanupPending = true;
  let isRestartRequired = false;
  try {
    cancelAudioImport(jobId);
    getPipelineService().cancelPipelineProcessing(jobId);
    isRestartRequired = (await getPipelineService().closePipeline(jobId)).restartRequired;
  } catch (error) {
    console.error('[BackgroundTranscription] Failed to close pipeline after cancel:', error);
    isRestartRequired = Boolean(work);
  }
  cleanup = null;
  if (work) {
    work.isCleanupPending = false;
    work.isRestartRequired = isRestartRequired;
    releaseIfDone(jobId, work);
  }
  updateBackgroundJob(
    jobId,
    isRestartRequired
      ? {
          status: 'error',
          error: 'Native pipeline load is wedged',
          errorCode: 'PIPELINE_RESTART_REQUIRED',
          recoveryAction: 'restart_app',
        }
      : // It may have written its last word meanwhile.
        { status: job?.status === 'completed' ? 'completed' : 'cancelled' },
  );
}

/**
 * Keeps the job's lock on its note, right after it was taken. The job calls the answer when its work is over; that
 * completes when the note is free.
 */
export function retainBackgroundNoteWork(jobId: string, release: () => void): () => Promise<void> {
  const accountId = runningAccount();
  if (job?.id !== jobId || !job.noteId || retained.has(jobId) || job.accountId !== accountId) {
    throw new CodedError('background_job_work_mismatch');
  }
  const work: RetainedWork = {
    accountId,
    release,
    released: Promise.withResolvers(),
    isFinished: false,
    isCleanupPending: false,
    isRestartRequired: false,
  };
  retained.set(jobId, work);
  return () => {
    work.isFinished = true;
    releaseIfDone(jobId, work);
    return work.released.promise;
  };
}

function releaseIfDone(jobId: string, work: RetainedWork): void {
  if (!work.isFinished || work.isCleanupPending || work.isRestartRequired) return;
  // A job with several notes holds one after the other.
  if (retained.get(jobId) !== work) return;
  retained.delete(jobId);
  work.release();
  work.released.resolve();
  tellWhenEnded();
}

/** Whether any account's job runs, is being cleaned up after, or holds a note: nothing else may use the engine. */
export function isBackgroundJobActive(): boolean {
  return retained.size > 0 || cleanup !== null || isJobInProgress(job);
}

/** Whether the work of this job shall go on; asked between its steps. */
export function isBackgroundJobRunning(jobId: string): boolean {
  return job?.id === jobId && isJobInProgress(job) && cleanup === null && job.accountId === runningAccount();
}

export function getActiveBackgroundJob(): BackgroundTranscriptionJob | null {
  return job && structuredClone(job);
}

/** Orvo was quit or its user signed out, and nobody was asked about the job. */
export function wasEndedUnasked(jobId: string): boolean {
  return jobId === endedJobId;
}

/** What the windows of the running account may see. */
export function getAccountBackgroundJob(): BackgroundTranscriptionJob | null {
  return job && job.accountId === runningAccount() ? structuredClone(job) : null;
}

/** Asked before notes move between stores. A job that has locked its note blocks the move of that note alone. */
export function isBackgroundMoveBlocked(): boolean {
  if (!isBackgroundJobActive()) return false;
  if (cleanup?.blocksAllMoves) return true;
  if (isJobInProgress(job) && !retained.has(job.id) && !isNewNoteToCome(job)) return true;
  return [...retained.values()].some(({ accountId }) => accountId === undefined);
}

/** It touches no note that could move. */
function isNewNoteToCome({ jobType, accountId, noteId }: BackgroundTranscriptionJob): boolean {
  return jobType === 'new-note' && accountId !== undefined && !noteId;
}

function tellWindows(): void {
  safeBroadcast('backgroundTranscription:changed', getActiveBackgroundJob());
}
