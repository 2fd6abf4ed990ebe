import { cutText } from '../texts/cut-text.ts';
import type { TextLookup } from '../texts/text-lookup.ts';
import type { BackgroundTranscriptionJob } from './background-job.ts';

export interface BackgroundJobProgress {
  status: string;
  /** Whole per cent, 0 to 100. */
  progress: number;
  fileName: string;
  /** The file being worked on, when the job has several. */
  batch?: { current: number; total: number } | undefined;
}

/** The record of a job as its texts need it. */
export function progressOfJob({
  status,
  progress,
  fileName,
  batch,
}: BackgroundTranscriptionJob): BackgroundJobProgress {
  if (!batch) return { status, progress, fileName };
  const working = batch.files.findIndex((file) => file.status === 'transcribing');
  const total = batch.files.length;
  return { status, progress, fileName, batch: { current: working < 0 ? total : working + 1, total } };
}

const LONGEST_CHIP_NAME = 15;

/** The place in the batch, for a job with several files. */
export function backgroundJobBatch({ batch }: BackgroundJobProgress, t: TextLookup): string | undefined {
  return batch && t('audioBatchProgress', { ...batch });
}

/** What the job is doing, and how far it is: a download says so only once it has begun to arrive. */
export function backgroundJobStatus({ status, progress }: BackgroundJobProgress, t: TextLookup): string {
  if (status !== 'downloading') return `${t('backgroundTranscribing')} ${progress}%`;
  return progress > 0 ? `${t('downloadingAudio')} ${progress}%` : t('downloadingAudio');
}

/** The chip in the title bar has little room: a short name, and what matters most about the progress. */
export function backgroundJobChip(
  job: BackgroundJobProgress,
  t: TextLookup,
): { name: string; status: string } {
  const { fileName, progress } = job;
  const name = cutText(fileName, LONGEST_CHIP_NAME, '...');
  if (job.status === 'downloading') return { name, status: backgroundJobStatus(job, t) };
  return { name, status: [backgroundJobBatch(job, t), `${progress}%`].filter(Boolean).join(' · ') };
}
