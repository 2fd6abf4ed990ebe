/*
 * Shows the running background transcription as a button that opens the monitor dialog. Both
 * indicators read the same activeJob from useBackgroundTranscription, draw nothing unless
 * isGlobalBackgroundJob accepts it, and turn the job's progress into words through the shared text
 * functions. They differ in how much they show: the chip keeps to one line, while the card adds
 * the place in a batch and a progress bar.
 */
import { useTranslation } from 'react-i18next';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Progress } from '#renderer/kit/progress.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { isGlobalBackgroundJob } from '#shared/recording/background-job.ts';
import {
  backgroundJobBatch,
  backgroundJobChip,
  backgroundJobStatus,
  progressOfJob,
} from '#shared/recording/background-job-texts.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';

/** The running job, in the title bar while the sidebar isn't there to show it. */
export function HeaderBackgroundTranscriptionChip() {
  const { t } = useTranslation('layout');
  // The shared text functions live outside React and get their translations through this lookup;
  // `t` serves the label written here.
  const lookup = useTextLookup('layout');
  const { activeJob, openMonitorDialog } = useBackgroundTranscription();
  // Also narrows the type: past this line activeJob is a job, so its progress can be read.
  if (!isGlobalBackgroundJob(activeJob)) return null;
  // Name and status come as separate strings, so that a long name is cut short while the status
  // keeps its full width.
  const { name, status } = backgroundJobChip(progressOfJob(activeJob), lookup);
  return (
    <button
      type="button"
      aria-label={t('backgroundTranscribing')}
      className="no-drag pointer-events-auto ml-2 flex h-7 w-52 max-w-[45vw] items-center gap-2 rounded-md px-2 text-xs outline-none hover:bg-foreground/5 focus-visible:ring-2 focus-visible:ring-ring"
      onClick={openMonitorDialog}
    >
      <Spinner className="size-3.5 shrink-0" />
      <span className="min-w-0 flex-1 truncate text-left">{name}</span>
      <span className="shrink-0 text-muted-foreground tabular-nums">{status}</span>
    </button>
  );
}

/** The same at the foot of the sidebar, with more room. */
export function SidebarBackgroundJobCard() {
  const { t } = useTranslation('layout');
  const lookup = useTextLookup('layout');
  const { activeJob, openMonitorDialog } = useBackgroundTranscription();
  // The same condition as in the chip, so both indicators agree on which jobs are worth showing.
  if (!isGlobalBackgroundJob(activeJob)) return null;
  const progress = progressOfJob(activeJob);
  // May be empty, and then its line is left out of the card.
  const place = backgroundJobBatch(progress, lookup);
  // Used twice: as visible text and as the label of the progress bar, so a screen reader hears the
  // same state that is seen.
  const status = backgroundJobStatus(progress, lookup);
  return (
    <button
      type="button"
      aria-label={t('backgroundTranscribing')}
      className="flex w-full gap-2.5 rounded-lg border bg-background p-2.5 text-left text-xs outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring"
      onClick={openMonitorDialog}
    >
      <Spinner className="mt-0.5 size-3.5 shrink-0" />
      <span className="grid min-w-0 flex-1 gap-1">
        {place && <span className="text-muted-foreground">{place}</span>}
        <span className="truncate font-medium">{activeJob.fileName}</span>
        <span className="text-muted-foreground tabular-nums">{status}</span>
        <Progress value={activeJob.progress} label={status} className="h-1" />
      </span>
    </button>
  );
}
