/** Why a recording can't start while a recording of another note is being written down. */
export const RECORDING_BLOCKED_BY_BACKGROUND_JOB = 'Background transcription is running';

export type BackgroundJobType = 'new-note' | 'existing-note' | 'diarize-note';

export type BackgroundJobStatus =
  'downloading' | 'transcribing' | 'saving' | 'completed' | 'error' | 'cancelled';

/** What a job or one of its files failed with. */
export interface BackgroundJobFailure {
  error: string;
  errorCode?: string;
  recoveryAction?: 'retry' | 'restart_app';
}

export interface BackgroundJobFile {
  fileName: string;
  status: 'pending' | 'transcribing' | 'completed' | 'error' | 'skipped';
  /** What it was written into. */
  noteId?: string;
  error?: string;
  errorCode?: string;
}

export interface BackgroundJobBatch {
  /** A note for each file, or one for all. */
  mode: 'separate' | 'merge';
  files: BackgroundJobFile[];
}

/** The one long piece of transcription that the program does beside everything else. */
export interface BackgroundTranscriptionJob extends Partial<BackgroundJobFailure> {
  id: string;
  /** Null is the signed-out device; absent for work outside every account. */
  accountId?: string | null;
  /** What the user is shown: a file, a video's title, a note. */
  fileName: string;
  /** Null until a new note exists. */
  noteId: string | null;
  jobType: BackgroundJobType;
  status: BackgroundJobStatus;
  /** Whole per cent, 0 to 100. */
  progress: number;
  useDiarization: boolean;
  /** The transcript so far, on one line. */
  streamingText?: string;
  /** Only of an import with several files. */
  batch?: BackgroundJobBatch;
}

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
