/** Why a recording can't start while a recording of another note is being written down. */
export const RECORDING_BLOCKED_BY_BACKGROUND_JOB = 'Background transcription is running';

/** A job in one of these is over. */
export const TERMINAL_BACKGROUND_JOB_STATUSES: readonly string[] = ['completed', 'error', 'cancelled'];

export function isJobInProgress<Job extends { status: string }>(job: Job | null | undefined): job is Job {
  return Boolean(job) && !TERMINAL_BACKGROUND_JOB_STATUSES.includes(job?.status ?? '');
}

/** Whether the window tells of it outside its note; the separation of speakers shows there only. */
export function isGlobalBackgroundJob<Job extends { status: string; jobType: string }>(
  job: Job | null | undefined,
): job is Job {
  return isJobInProgress(job) && job.jobType !== 'diarize-note';
}
