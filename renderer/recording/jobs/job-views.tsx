/*
 * Draws the contents of the job dialog for each stage: MonitoringView while the job runs, then
 * CompletedView, BatchResultView or JobErrorView for its end. The views are chosen by their
 * caller; they take a job or its batch as props and send the user's decisions back through
 * callbacks. AudioImportBatchFileList is shared by the views that deal with several files, and
 * whether it offers to open notes depends on the callback it is given. Wording for status and
 * errors comes from the shared text functions, so it matches what other places show.
 */
import { Check, Circle, CircleAlert, Minus } from 'lucide-react';
import { type ReactNode, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { DialogFooter } from '#renderer/kit/dialog.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import type {
  BackgroundJobBatch,
  BackgroundJobFile,
  BackgroundTranscriptionJob,
} from '#shared/recording/background-job.ts';
import {
  backgroundJobBatch,
  backgroundJobStatus,
  progressOfJob,
} from '#shared/recording/background-job-texts.ts';
import { failedJobTexts, jobErrorText } from '#shared/recording/transcription-job-error.ts';
import { machine } from '../machine.ts';
import { useAppRestart } from '../use-app-restart.ts';

/** What a background job is doing and how it ended, as the views of its dialog. */

interface ViewProps {
  /**
   * Passed in whole at each update; the views keep no copy of it.
   */
  job: BackgroundTranscriptionJob;
  onClose: () => void;
  /**
   * Absent when notes can't be opened from where the dialog stands; the views then leave the
   * button out instead of disabling it.
   */
  onOpenNote?: ((noteId: string) => void) | undefined;
}

/**
 * Translation keys, not texts, so the words follow the current language at the time of drawing.
 */
const FILE_STATUS_KEYS = {
  pending: 'audioFileStatusPending',
  transcribing: 'audioFileStatusTranscribing',
  completed: 'audioFileStatusCompleted',
  error: 'audioFileStatusError',
  skipped: 'audioFileStatusSkipped',
} as const;

/**
 * Typed as a full Record, so a new file status won't compile until it has an icon here.
 */
const FILE_STATUS_ICONS: Record<BackgroundJobFile['status'], ReactNode> = {
  pending: <Circle className="text-muted-foreground/50" />,
  transcribing: <Spinner />,
  completed: <Check className="text-primary" />,
  error: <CircleAlert className="text-destructive" />,
  skipped: <Minus className="text-muted-foreground" />,
};

/**
 * Hidden from screen readers, as the row spells out the status in words beside it. The wrapper has
 * a fixed size, so names stay aligned whichever icon is shown.
 */
function FileStatusIcon({ status }: Pick<BackgroundJobFile, 'status'>) {
  return (
    <span className="grid size-4 shrink-0 place-content-center [&_svg]:size-4" aria-hidden>
      {FILE_STATUS_ICONS[status]}
    </span>
  );
}

/**
 * One row for each file of a batch, in the batch's order. A row gets a button for its note only if
 * the caller passed onOpenNote, the file is completed and it has a noteId; a pending or failed
 * file therefore never offers one.
 */
export function AudioImportBatchFileList({
  batch: { files },
  onOpenNote,
}: {
  batch: BackgroundJobBatch;
  /**
   * Left out while a job runs or after it failed, and for merged batches, where BatchResultView
   * offers the one note in its footer.
   */
  onOpenNote?: ((noteId: string) => void) | undefined;
}) {
  const { t } = useTranslation('emptyState');
  const lookup = useTextLookup('emptyState');
  return (
    <ul className="relative grid max-h-56 grid-cols-[minmax(0,1fr)] gap-0.5 overflow-y-auto text-sm">
      {files.map((file, index) => {
        // Here noteId belongs to the single file, unlike the noteId that BatchResultView gets for
        // the import as a whole.
        const { fileName, status, noteId } = file;
        // Only a failed or skipped file has its status written out to the eye. For the others the
        // icon is enough, and the words are kept for screen readers with `sr-only`. The tooltip
        // with the reason appears only if the file carries an error.
        const isShown = status === 'error' || status === 'skipped';
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: their order never changes, and names may repeat
          <li key={index} className="flex min-h-8 items-center gap-2">
            <FileStatusIcon status={status} />
            <span className="min-w-0 flex-1 truncate" title={fileName}>
              {fileName}
            </span>
            <span
              className={isShown ? 'shrink-0 text-muted-foreground text-xs' : 'sr-only'}
              title={file.error && jobErrorText(file, lookup, machine.isCloudTranscriptionOnly)}
            >
              {t(FILE_STATUS_KEYS[status])}
            </span>
            {onOpenNote && status === 'completed' && noteId && (
              <Button
                variant="ghost"
                size="sm"
                className="h-7"
                aria-label={t('openAudioFileNote', { name: fileName })}
                onClick={() => onOpenNote(noteId)}
              >
                {t('openNote')}
              </Button>
            )}
          </li>
        );
      })}
    </ul>
  );
}

/** The latest words stay in sight. */
function StreamingTextArea({ text }: { text: string }) {
  // Scrolling to the end is done on the DOM element itself, so the component needs a handle to it.
  const area = useRef<HTMLParagraphElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs with each new text
  useEffect(() => {
    // Runs after the new text is in the DOM, so scrollHeight already counts it. The browser limits
    // scrollTop to the largest possible value, which leaves the last line in view. It happens at
    // each new text, so a user who has scrolled up is brought back down.
    if (area.current) area.current.scrollTop = area.current.scrollHeight;
  }, [text]);
  return (
    <p
      ref={area}
      className="h-28 overflow-y-auto rounded-lg bg-muted/50 p-3 text-muted-foreground text-sm leading-relaxed"
    >
      {text}
    </p>
  );
}

/**
 * The running job. onClose and onCancel are different things: closing only puts the dialog away
 * and the job goes on, as the line above the buttons tells the user, while onCancel is for ending
 * the job.
 */
export function MonitoringView({
  job,
  onClose,
  onCancel,
}: Omit<ViewProps, 'onOpenNote'> & { onCancel: () => void }) {
  const { t } = useTranslation('emptyState');
  // Texts come from two namespaces: the ones about progress and cancelling are in `layout`, shared
  // with the indicators outside the dialog, and the close button is in `emptyState`.
  const { t: tLayout } = useTranslation('layout');
  const layout = useTextLookup('layout');
  const progress = progressOfJob(job);
  // Empty when there is no place in a batch to tell, and then the line is dropped.
  const place = backgroundJobBatch(progress, layout);
  const status = backgroundJobStatus(progress, layout);
  return (
    <>
      <div className="grid grid-cols-[minmax(0,1fr)] gap-2">
        {place && <p className="text-muted-foreground text-xs">{place}</p>}
        <p className="truncate font-medium text-sm" title={job.fileName}>
          {job.fileName}
        </p>
        <p className="text-muted-foreground text-sm tabular-nums">{status}</p>
        <Progress value={job.progress} label={status} />
      </div>
      {job.streamingText && <StreamingTextArea text={job.streamingText} />}
      {job.batch && <AudioImportBatchFileList batch={job.batch} />}
      <p className="text-muted-foreground text-xs">{tLayout('closeKeepsRunning')}</p>
      <DialogFooter>
        <Button variant="outline" onClick={onCancel}>
          {tLayout('cancelTranscription')}
        </Button>
        <Button onClick={onClose}>{t('close')}</Button>
      </DialogFooter>
    </>
  );
}

/** How an import of several files has ended. */
export function BatchResultView({
  batch,
  noteId,
  onClose,
  onOpenNote,
}: Omit<ViewProps, 'job'> & { batch: BackgroundJobBatch; noteId: string | null }) {
  const { t } = useTranslation('emptyState');
  // Counts successes only. Of three files with the statuses completed, error and completed this
  // gives 2, and the text is told 2 of a total of 3; skipped files count towards the total too.
  const completed = batch.files.filter(({ status }) => status === 'completed').length;
  // Merged files share one note, so the rows get no buttons and a single one stands in the footer,
  // provided that the note exists and at least one file was completed. Separate files each have
  // their own button in the list.
  const isMerged = batch.mode === 'merge';
  return (
    <>
      <p role="status" className="text-sm">
        {t('audioBatchResult', { completed, total: batch.files.length })}
      </p>
      <AudioImportBatchFileList batch={batch} onOpenNote={isMerged ? undefined : onOpenNote} />
      <DialogFooter>
        {isMerged && noteId && completed > 0 && onOpenNote && (
          <Button variant="outline" onClick={() => onOpenNote(noteId)}>
            {t('openNote')}
          </Button>
        )}
        <Button onClick={onClose}>{t('close')}</Button>
      </DialogFooter>
    </>
  );
}

/**
 * The end of a job without a list of files. The message has `role="status"`, so a screen reader
 * announces it without interrupting.
 */
export function CompletedView({ job, onClose, onOpenNote }: ViewProps) {
  const { t } = useTranslation('emptyState');
  // May be missing, in which case there is nothing to open and only the close button is left.
  const { noteId } = job;
  return (
    <>
      <p role="status" className="flex items-center gap-2 text-sm">
        <Check className="size-4 text-primary" aria-hidden />
        {t('stepCompleted')}
      </p>
      <DialogFooter>
        {noteId && onOpenNote && (
          <Button variant="outline" onClick={() => onOpenNote(noteId)}>
            {t('openNote')}
          </Button>
        )}
        <Button onClick={onClose}>{t('close')}</Button>
      </DialogFooter>
    </>
  );
}

/** `onRetry`: to where the files are chosen. */
export function JobErrorView({
  job,
  onClose,
  onRetry,
}: Omit<ViewProps, 'onOpenNote'> & { onRetry: () => void }) {
  // recoveryAction decides on the footer: `retry` gives a button that leads back through onRetry,
  // `restart_app` one that restarts the app, and without an action there is the close button. So
  // onClose is only used in the last case.
  const { t } = useTranslation('emptyState');
  const lookup = useTextLookup('emptyState');
  // The error text may be absent, and an empty string stands in for it; errorCode is passed on as
  // it is.
  const { id, error = '', errorCode, recoveryAction } = job;
  // The title may be missing. If there is one it is only for screen readers, while the message is
  // visible to everyone.
  const { title, message } = failedJobTexts({ errorCode, error }, lookup, machine.isCloudTranscriptionOnly);
  // Called for each failed job, even if no restart is offered, because hooks must run in the same
  // order at each render. The job's id ties the restart to this one failure.
  const { restartApp, restartFailed, restartPending } = useAppRestart({
    incidentKey: id,
    source: 'AudioImport',
  });
  return (
    <>
      <div role="alert" className="grid gap-1 text-sm">
        {title && <h3 className="sr-only">{title}</h3>}
        <p>{message}</p>
        {restartFailed && <p className="text-destructive text-xs">{t('restartAppFailed')}</p>}
      </div>
      {job.batch && <AudioImportBatchFileList batch={job.batch} />}
      <DialogFooter>
        {recoveryAction === 'retry' && <Button onClick={onRetry}>{t('tryAgain')}</Button>}
        {recoveryAction === 'restart_app' && (
          <Button disabled={restartPending} onClick={restartApp}>
            {restartPending && <Spinner />}
            {t(restartPending ? 'restartingApp' : 'restartApp')}
          </Button>
        )}
        {!recoveryAction && <Button onClick={onClose}>{t('close')}</Button>}
      </DialogFooter>
    </>
  );
}
