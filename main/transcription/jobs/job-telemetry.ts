/*
 * Reports how imports, batches of files and speaker jobs went, as analytics events made of codes,
 * counts and timings. Failures and batches are told in one call from what the caller hands over,
 * while import timings may also come from the running pipeline's metrics. A speaker job is
 * followed over time instead: starting its telemetry sets a sentinel and a repeating timer, and
 * both stay until the caller calls `finish`.
 */
import { clearSttSessionSentinel, setSttSessionSentinel } from '#main/speech/pipeline/pipeline-safety.ts';
import { getPipelineService } from '#main/speech/pipeline/pipeline-service.ts';
import {
  STT_HEALTH_SAMPLE_INTERVAL_MS,
  SttHealthMonitor,
  setSttCrashContext,
} from '#main/speech/recording/stt-health-monitor.ts';
import { currentTranscriptionMode } from '#main/speech/transcription-mode.ts';
import { classifyAnalyticsError, trackDiagnosticEvent, trackEvent } from '#main/telemetry/analytics.ts';
import type { BackgroundJobBatch } from '#shared/recording/background-job.ts';
import type { TranscriptionMode } from '#shared/recording/transcription-settings.ts';
import { backgroundJobFailureProps } from './job-errors.ts';

/** What the developers learn of imports and background jobs: how they went, never what was said. */

/** Where the files came from. */
export type ImportSource = 'audio_upload' | (string & {});
export type ImportStage = 'setup' | 'transcription';

const round = (value: number, decimals: number) => Number(value.toFixed(decimals));

/**
 * Values that aren't known are left out of the answer instead of being set to undefined.
 */
export function failureAnalyticsProps(
  error: unknown,
  transcriptionMode: TranscriptionMode,
  useDiarization: boolean,
  measuredDiskFreeBytes?: number,
) {
  // Takes whatever was thrown, as long as it isn't null or undefined, which can't be destructured.
  const { message, availableBytes } = error as { message?: string; availableBytes?: unknown };
  const { errorCode } = backgroundJobFailureProps(message ?? '', transcriptionMode);
  // A number the error itself carries wins over the measured one, even when it is 0.
  const freeBytes = typeof availableBytes === 'number' ? availableBytes : measuredDiskFreeBytes;
  return {
    diarization_enabled: useDiarization,
    ...(errorCode && { error_code: errorCode }),
    ...(freeBytes !== undefined && { disk_free_bytes: freeBytes }),
  };
}

/**
 * The mode falls back to the one current at the time of this call, so a caller whose import began
 * under another mode has to pass it. Without `useDiarization` the event lacks the error code and
 * the free disk space too, even if `diskFreeBytes` was given.
 */
export function trackImportFailure(
  error: unknown,
  stage: ImportStage,
  source: ImportSource,
  transcriptionMode: TranscriptionMode = currentTranscriptionMode(),
  useDiarization?: boolean,
  diskFreeBytes?: number,
): void {
  trackEvent('import_failed', {
    error_kind: classifyAnalyticsError(error),
    transcription_mode: transcriptionMode,
    stage,
    source,
    ...(useDiarization !== undefined &&
      failureAnalyticsProps(error, transcriptionMode, useDiarization, diskFreeBytes)),
  });
}

/** `audioSeconds` is known where a cloud wrote; else the speech engine has counted. */
export function importTimingProps(startedAt: number, audioSeconds?: number) {
  const duration_ms = Date.now() - startedAt;
  // Zero seconds count as known; only undefined leads to the pipeline's own count.
  if (audioSeconds !== undefined) return { duration_ms, audio_seconds: round(audioSeconds, 1), rtf: null };
  const { pushedSeconds, rtf } = getPipelineService().getPipelineMetrics();
  return { duration_ms, audio_seconds: round(pushedSeconds, 1), rtf: rtf === null ? null : round(rtf, 2) };
}

export type BatchEnding = 'finished' | 'interrupted' | 'cancelled' | 'stopped';

/**
 * A cancelled or interrupted batch is told as cancelled even if files were completed. Otherwise
 * the counts decide: 2 of 3 completed is partial, 0 of 3 is failed. An empty batch is completed,
 * because 0 equals 0 is checked before the test for none.
 */
export function trackBatchFinished(
  { mode, files }: BackgroundJobBatch,
  target: { kind: 'new-note' | 'existing-note' },
  ending: BatchEnding,
): void {
  const count = (status: string) => files.filter((file) => file.status === status).length;
  const completed = count('completed');
  const isCancelled = ending === 'cancelled' || ending === 'interrupted';
  trackEvent('audio_import_batch_finished', {
    mode,
    target: target.kind === 'existing-note' ? 'existing_note' : 'new_note',
    file_count: files.length,
    completed_count: completed,
    failed_count: count('error'),
    skipped_count: count('skipped'),
    outcome: isCancelled
      ? 'cancelled'
      : completed === files.length
        ? 'completed'
        : completed === 0
          ? 'failed'
          : 'partial',
  });
}

export interface DiarizeJobContext {
  note_id: string;
  transcription_mode: TranscriptionMode;
  server_type: string;
  gpu_device: string;
}

/**
 * Mind the units: `audioSeconds` is in seconds, `retranscribedMs` in milliseconds, so 1500 is sent
 * as 1.5.
 */
export interface DiarizeJobResult {
  outcome: 'failed' | 'completed' | 'aborted';
  errorKind: string | null;
  audioSeconds: number;
  rtf: number | null;
  speakers: number;
  retranscribedMs: number;
}

/** Watches the machine while a saved note's speakers are told apart; a crash meanwhile is told at the next start. */
export function startDiarizeJobTelemetry(
  jobId: string,
  context: DiarizeJobContext,
): { finish(result: DiarizeJobResult): void } {
  const startedAt = Date.now();
  const monitor = new SttHealthMonitor({ ...context, diarization: true, system_audio: false }, startedAt);
  // A sentinel that can't be set is only logged, so that the job goes on and the crash context is
  // still updated.
  const tick = () => {
    monitor.sampleResources();
    const snapshot = monitor.sessionSnapshot(Date.now());
    try {
      setSttSessionSentinel({ ...snapshot, phase: 'diarizing', sessionId: jobId });
    } catch (error) {
      console.error('[Transcription] A crash would not be noticed:', error);
    }
    setSttCrashContext(snapshot.context);
  };
  // The first tick doesn't wait for the interval, so a crash soon after the start is covered too.
  tick();
  const timer = setInterval(tick, STT_HEALTH_SAMPLE_INTERVAL_MS);
  let isFinished = false;
  return {
    finish(result) {
      // A second call does nothing, which keeps it to one summary for a job.
      if (isFinished) return;
      isFinished = true;
      // A tick after this would set the sentinel again, and a job that ended normally would look
      // like a crash.
      clearInterval(timer);
      const { context: eventContext } = monitor.sessionSnapshot(Date.now());
      clearSttSessionSentinel();
      setSttCrashContext(null);
      trackDiagnosticEvent('stt_diarize_job_summary', {
        ...eventContext,
        outcome: result.outcome,
        error_kind: result.errorKind,
        duration_s: round((Date.now() - startedAt) / 1000, 1),
        audio_seconds: round(result.audioSeconds, 1),
        rtf: result.rtf === null ? null : round(result.rtf, 2),
        speakers: result.speakers,
        retranscribed_s: round(result.retranscribedMs / 1000, 1),
        ...monitor.resourcePeaks(),
      });
    },
  };
}
