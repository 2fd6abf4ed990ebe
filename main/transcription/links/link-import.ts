import { rm } from 'node:fs/promises';
import path from 'node:path';
import type { LinkAudioRequest } from '#bridge/contract/media-links.ts';
import { runAccountBackgroundOperation } from '#main/database/operation-context.ts';
import { classifyAnalyticsError, type EventProperties, trackEvent } from '#main/telemetry/analytics.ts';
import { runAudioImportJob } from '../imports/audio-import.ts';
import { createBackgroundJob, isBackgroundJobRunning, updateBackgroundJob } from '../jobs/background-job.ts';

/** The background job that makes a note of the sound behind a link: its download, then the import of any file. */

const CANCEL_CHECK_MS = 1000;
/** A virus scanner may still look at the file. */
const REMOVAL = { recursive: true, force: true, maxRetries: 5, retryDelay: 200 } as const;

/** A failed download, as the job tells it. */
export interface DownloadFailure {
  readonly error: string;
  readonly errorCode?: string;
}

export const AUDIO_FAILED_TEXT = '오디오를 가져오지 못했습니다. 잠시 후 다시 시도해 주세요.';

export interface DownloadedAudio {
  readonly filePath: string;
  readonly title: string;
  /** Holds the file alone, and goes with it. */
  readonly workDir: string;
}

/** Begins the job and answers at once. */
export function startLinkJob(
  siteName: string,
  { diarizationEnabled }: LinkAudioRequest,
  run: (jobId: string) => Promise<void>,
  failure: DownloadFailure,
): { jobId: string } {
  const jobId = createBackgroundJob(siteName, null, diarizationEnabled, 'new-note', 'downloading');
  runAccountBackgroundOperation(() => run(jobId)).catch((error) => {
    console.error('[Audio import] Account background operation failed:', error);
    if (isBackgroundJobRunning(jobId)) updateBackgroundJob(jobId, { status: 'error', ...failure });
  });
  return { jobId };
}

export interface LinkImport {
  readonly source: 'youtube' | 'instagram';
  /** Begins the lines in the log. */
  readonly log: string;
  /** `signal` fires when the job is cancelled. */
  download(onProgress: (percent: number) => void, signal: AbortSignal): Promise<DownloadedAudio>;
  describeFailure(error: unknown): { job: DownloadFailure; event?: EventProperties };
}

export async function runLinkImport(
  jobId: string,
  { language, diarizationEnabled }: LinkAudioRequest,
  { source, log, download, describeFailure }: LinkImport,
): Promise<void> {
  if (!isBackgroundJobRunning(jobId)) return;
  trackEvent('import_setup_started', { stage: 'download', source });
  const cancelling = new AbortController();
  const watch = setInterval(() => {
    if (!isBackgroundJobRunning(jobId)) cancelling.abort();
  }, CANCEL_CHECK_MS);
  let audio: DownloadedAudio;
  try {
    audio = await download((percent) => {
      if (isBackgroundJobRunning(jobId)) updateBackgroundJob(jobId, { progress: Math.round(percent) });
    }, cancelling.signal);
  } catch (error) {
    if (!isBackgroundJobRunning(jobId)) return;
    console.error(`${log} audio download failed:`, error);
    const { job, event } = describeFailure(error);
    const error_kind = classifyAnalyticsError(error);
    trackEvent('import_setup_failed', { stage: 'download', source, error_kind, ...event });
    updateBackgroundJob(jobId, { status: 'error', ...job });
    return;
  } finally {
    clearInterval(watch);
  }

  const { filePath, title, workDir } = audio;
  try {
    if (!isBackgroundJobRunning(jobId)) return;
    updateBackgroundJob(jobId, { fileName: title, status: 'transcribing', progress: 0 });
    // With the extension, which the note's title goes without: the title itself may have dots.
    const file = { filePath, fileName: title + path.extname(filePath) };
    const target = { kind: 'new-note', mode: 'separate' } as const;
    await runAudioImportJob(jobId, [file], target, { language, useDiarization: diarizationEnabled, source });
  } catch (error) {
    console.error(`${log} transcription failed:`, error);
  } finally {
    await removeWorkDir(workDir);
  }
}

/** What can't be removed is left to the system, which empties its folder of temporary files. */
export async function removeWorkDir(workDir: string): Promise<void> {
  await rm(workDir, REMOVAL).catch(() => {});
}
