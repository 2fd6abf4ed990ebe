/*
 * Holds the background job of the shown account and shares it, with the actions on it, through a
 * context. Its state comes from two sources: a read on request and the change events. A version
 * counter settles which of them is newer. Events also pass through useJobEnds, which shows the
 * toasts and tells the readers of a note that its transcript and recording have changed. The
 * import dialogs are rendered here too, so they outlive the controls that open them.
 */
import { lazy, type ReactNode, Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { AccountId } from '#renderer/foundation/navigation/location.ts';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import {
  notifyRecordingChanged,
  notifyTranscriptChanged,
} from '#renderer/foundation/reads/change-notices.ts';
import { showErrorToast, showSuccessToast, showSuccessToastWithAction } from '#renderer/kit/toast.tsx';
import {
  type BackgroundTranscriptionJob,
  TERMINAL_BACKGROUND_JOB_STATUSES,
} from '#shared/recording/background-job.ts';
import { jobErrorText } from '#shared/recording/transcription-job-error.ts';
import {
  type BackgroundTranscription,
  BackgroundTranscriptionContext,
  completedJobToast,
} from '../background-transcription.ts';
import { machine } from '../machine.ts';

/**
 * React's lazy expects a default export, so the named one is wrapped. The code is loaded when the
 * dialog is first rendered.
 */
const AudioUploadDialog = lazy(async () => ({
  default: (await import('./audio-upload-dialog.tsx')).AudioUploadDialog,
}));

const UploadToNoteDialog = lazy(async () => ({
  default: (await import('./import-dialogs.tsx')).UploadToNoteDialog,
}));

const BATCH_RESULT_MS = 8000;

function announce(noteId: string, accountId: AccountId): void {
  notifyTranscriptChanged(noteId, accountId);
  notifyRecordingChanged(noteId, accountId);
}

/** Toasts for the end of a job, once for each end. */
function useJobEnds(openMonitorDialog: () => void) {
  const t = useTextLookup('emptyState');
  // The ref lets the callback below keep one identity and still use the current texts. The
  // subscribing effect depends on that callback, so a new one would reset the job and subscribe
  // again.
  const latest = useRef({ t, openMonitorDialog });
  latest.current = { t, openMonitorDialog };
  const lastEnd = useRef('');
  return useCallback((job: BackgroundTranscriptionJob): boolean => {
    const isOver = TERMINAL_BACKGROUND_JOB_STATUSES.includes(job.status);
    // Names one end of one job, such as "j1 completed " for id j1. The same end reported twice
    // gives the same text and is told once; a job in progress gives '' and so clears the memory.
    const end = !isOver ? '' : `${job.id} ${job.status} ${job.error ?? ''}`;
    const isNew = end !== '' && end !== lastEnd.current;
    lastEnd.current = end;
    if (!isNew) return false;
    const { t, openMonitorDialog } = latest.current;
    const { status, batch, noteId, error } = job;
    if (status === 'error' && error) showErrorToast(jobErrorText(job, t, machine.isCloudTranscriptionOnly));
    // Only a newly completed job yields true, which makes the caller keep it as completedJob. A
    // cancelled one passes without a toast.
    if (status !== 'completed') return false;
    if (batch) {
      const completed = batch.files.filter((file) => file.status === 'completed');
      showSuccessToastWithAction(
        t('audioBatchResult', { completed: completed.length, total: batch.files.length }),
        t('viewAudioBatchResults'),
        openMonitorDialog,
        { id: completedJobToast(job.id), duration: BATCH_RESULT_MS },
      );
      // In a batch each finished file can have its own note, so each of those is announced.
      for (const file of completed) if (file.noteId) announce(file.noteId, job.accountId);
    } else {
      showSuccessToast(t('transcriptionCompletedToast'), { id: completedJobToast(job.id) });
      if (noteId) announce(noteId, job.accountId);
    }
    return true;
  }, []);
}

/** The one background job, as far as it is the shown account's. Another account gets a provider of its own. */
export function BackgroundTranscriptionProvider({ children }: { children: ReactNode }) {
  const accountId = useAccountId();
  const [activeJob, setActiveJob] = useState<BackgroundTranscriptionJob | null>(null);
  const [completedJob, setCompletedJob] = useState<BackgroundTranscriptionJob | null>(null);
  const [monitorDialogOpen, setMonitorDialogOpen] = useState(false);
  const openMonitorDialog = useCallback(() => setMonitorDialogOpen(true), []);
  // The setter is declared further down, which works because this runs only after the render is
  // through.
  const closeUpload = useCallback(() => setUploadNoteId(null), []);
  const closeMonitorDialog = useCallback(() => setMonitorDialogOpen(false), []);
  // Not with the controls that open it: they make way for the transcript as soon as there is one.
  const [uploadNoteId, setUploadNoteId] = useState<string | null>(null);
  const tellEnd = useJobEnds(openMonitorDialog);
  /** An answer that was asked for before the last event is old. */
  const version = useRef(0);

  const refreshActiveJob = useCallback(async () => {
    // If this read takes number 4 and an event then raises the counter to 5, the answer no longer
    // matches and is dropped.
    const asked = ++version.current;
    try {
      const job = await api.backgroundTranscription.getActive();
      if (asked === version.current) setActiveJob(job?.accountId === accountId ? job : null);
    } catch (error) {
      console.error('[BackgroundTranscription] The running job could not be read:', error);
    }
  }, [accountId]);

  useEffect(() => {
    // Runs again for a change of account, so nothing of the previous account's job stays visible.
    setActiveJob(null);
    setCompletedJob(null);
    setMonitorDialogOpen(false);
    void refreshActiveJob();
    const stop = api.backgroundTranscription.onChanged((job) => {
      // This comes before the counter is raised, so another account's event does not void a read
      // that is under way.
      if (job && job.accountId !== accountId) return;
      version.current++;
      // A null names no account and therefore passes the check above. Failed jobs and batches are
      // kept; others are let go.
      if (!job) {
        // How it ended is still to be read.
        setActiveJob((held) => (held && (held.status === 'error' || held.batch) ? held : null));
        return;
      }
      // Jobs in progress are passed in as well, since they reset the memory of the last end. A job
      // found by refreshActiveJob does not come this way and raises no toast.
      if (tellEnd(job)) setCompletedJob(job);
      setActiveJob(job);
    });
    return () => {
      // Voids a read that is still out, so its answer cannot set the job after the account has
      // changed.
      version.current++;
      stop();
    };
  }, [accountId, refreshActiveJob, tellEnd]);

  const value = useMemo<BackgroundTranscription>(
    () => ({
      activeJob,
      completedJob,
      refreshActiveJob,
      // Clears only the job that is named, so a late call for an older job cannot remove a newer
      // one.
      consumeCompletedJob: (jobId) => setCompletedJob((held) => (held?.id === jobId ? null : held)),
      // Forgets the job in this provider only; the core is not told.
      clearActiveJob: () => setActiveJob(null),
      cancelJob: async (jobId) => void (await api.backgroundTranscription.cancel(jobId)),
      monitorDialogOpen,
      openMonitorDialog,
      closeMonitorDialog,
      openUploadToNote: setUploadNoteId,
    }),
    [activeJob, completedJob, refreshActiveJob, monitorDialogOpen, openMonitorDialog, closeMonitorDialog],
  );
  // The dialogs are mounted only while open, so each opening starts afresh. The monitoring dialog
  // relies on this to pick up the job that is active at that moment.
  return (
    <BackgroundTranscriptionContext value={value}>
      {children}
      {monitorDialogOpen && (
        <Suspense fallback={null}>
          <AudioUploadDialog open onOpenChange={setMonitorDialogOpen} monitorsBackgroundJob />
        </Suspense>
      )}
      {uploadNoteId !== null && (
        <Suspense fallback={null}>
          <UploadToNoteDialog open onOpenChange={closeUpload} noteId={uploadNoteId} />
        </Suspense>
      )}
    </BackgroundTranscriptionContext>
  );
}
