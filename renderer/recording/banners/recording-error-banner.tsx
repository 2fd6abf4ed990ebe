/*
 * Shows the current recording error from the transcription context, worded for the reader, with a
 * restart button where the failure calls for one. Two hooks watch for the cause to pass, a
 * background job in the way or a missing microphone, and then clear the error through the same
 * `clearError` that the close button uses. The outer component decides whether and what to show;
 * the inner one is mounted only while there is an error.
 */
import { CircleAlert } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import {
  describeRecordingBlockedByJob,
  MICROPHONE_MISSING,
  recordingErrorText,
} from '#shared/recording/recording-error.ts';
import { classifyBackgroundTranscriptionError } from '#shared/recording/transcription-failure.ts';
import { failedJobTexts } from '#shared/recording/transcription-job-error.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import type { RecordingError } from '../live-recording.ts';
import { machine } from '../machine.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { useAppRestart } from '../use-app-restart.ts';
import { Banner } from './banner.tsx';

/**
 * Also the wait before the first look, since an interval doesn't fire at once.
 */
const LOOK_FOR_MICROPHONE_MS = 2000;

/** The refusal goes away by itself once the job that was in the way has ended. */
function useBlockedUntilJobEnds(isBlocked: boolean, isJobRunning: boolean, clear: () => void): void {
  // The refusal may be shown before the job is known here. Without this memory, "no job running"
  // would clear the banner at once. Blocked with no job seen keeps it; job running sets the flag;
  // job no longer running clears the error.
  const hasSeenJob = useRef(false);
  useEffect(() => {
    // Forgets the job of the last refusal, so that the next one again waits until it has seen a
    // job.
    if (!isBlocked) hasSeenJob.current = false;
    else if (isJobRunning) hasSeenJob.current = true;
    else if (hasSeenJob.current) clear();
  }, [isBlocked, isJobRunning, clear]);
}

/** The advice to connect a microphone goes away by itself once there is one. */
function useMissingUntilConnected(isMissing: boolean, clear: () => void): void {
  // Clearing the error turns `isMissing` false, which runs the cleanup and ends the looking.
  useEffect(() => {
    if (!isMissing) return;
    const look = async () => {
      const { devices } = await api.audioDevices.listInputs();
      if (devices.length > 0) clear();
    };
    // The catch belongs to a single look: a failed listing is logged and the next tick tries
    // again.
    const timer = setInterval(() => {
      look().catch((error) => console.error('[Recording] Could not list the microphones:', error));
    }, LOOK_FOR_MICROPHONE_MS);
    return () => clearInterval(timer);
  }, [isMissing, clear]);
}

/** Why a recording didn't start, ended or won't stop. */
export function RecordingErrorBanner() {
  const { error, clearError } = useTranscription();
  const { activeJob } = useBackgroundTranscription();
  // Only errors with a `raw` text are asked for their code; the other kind brings a finished
  // `message`.
  const isBlocked = error !== null && 'raw' in error && error.errorCode === 'background_job_active';
  // Both hooks come before the return for "no error", because hooks must run in the same order at
  // every render. Without an error they are given false and do nothing.
  useBlockedUntilJobEnds(isBlocked, isJobInProgress(activeJob), clearError);
  useMissingUntilConnected(
    error !== null && 'raw' in error && MICROPHONE_MISSING.test(error.raw),
    clearError,
  );
  const t = useTextLookup('transcript');
  if (!error) return null;
  return (
    <ErrorBanner
      error={error}
      text={isBlocked ? describeRecordingBlockedByJob(activeJob, t) : textOf(error, t)}
      onClose={clearError}
    />
  );
}

function textOf(error: RecordingError, t: ReturnType<typeof useTextLookup>): string {
  // A finished message is shown as it is. Otherwise the wording depends on the raw text together
  // with the phase, the code, the platform and whether this machine transcribes only in the cloud.
  if ('message' in error) return error.message;
  const { platform } = bootstrap;
  const cloudOnly = machine.isCloudTranscriptionOnly;
  return recordingErrorText(
    error.raw,
    { phase: error.during, errorCode: error.errorCode, platform, cloudOnly },
    t,
  );
}

function ErrorBanner({ error, text, onClose }: { error: RecordingError; text: string; onClose: () => void }) {
  const t = useTextLookup('emptyState');
  const { t: tCommon } = useTranslation('common');
  const raw = 'raw' in error ? error.raw : undefined;
  // An error without raw text isn't classified, so it never gets the restart button.
  const failure = raw === undefined ? undefined : classifyBackgroundTranscriptionError(raw);
  const needsRestart = failure?.recoveryAction === 'restart_app';
  // Where the text says only what to do, the title says why.
  const { title } = failedJobTexts({ errorCode: failure?.code, error: text }, t);
  // The raw text identifies the incident where there is one, otherwise the shown text does. While
  // a restart is pending, both the close button and the restart button are disabled.
  const { restartApp, restartFailed, restartPending } = useAppRestart({
    incidentKey: raw ?? text,
    source: 'RecordingErrorBanner',
  });
  return (
    <Banner
      tone="error"
      icon={<CircleAlert aria-hidden />}
      closeLabel={tCommon('closeError')}
      onClose={onClose}
      isCloseDisabled={restartPending}
    >
      {title && <p className="font-medium">{title}</p>}
      <p>{text}</p>
      {needsRestart && (
        <Button variant="outline" size="sm" className="mt-1" disabled={restartPending} onClick={restartApp}>
          {restartPending && <Spinner />}
          {t(restartPending ? 'restartingApp' : 'restartApp')}
        </Button>
      )}
      {restartFailed && (
        <p role="status" className="text-destructive text-xs">
          {t('restartAppFailed')}
        </p>
      )}
    </Banner>
  );
}
