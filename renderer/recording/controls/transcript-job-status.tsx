/*
 * Shows a small chip while a note's transcript is being worked on: a clickable one with a
 * percentage for a background transcription, a plain one for a translation, and nothing otherwise.
 * The transcription is tested first, so it wins when both go on at once.
 */
import { useTranslation } from 'react-i18next';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { isGlobalBackgroundJob } from '#shared/recording/background-job.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { useTranscriptTranslating } from '../languages/translating-notes.ts';

const CHIP =
  'inline-flex h-6 items-center gap-1.5 rounded-full bg-muted px-2.5 text-muted-foreground text-xs [&_svg]:size-3';

/** What is being done to the note's transcript in the background. */
export function TranscriptJobStatus({ noteId }: { noteId: string | null }) {
  const { t } = useTranslation('transcript');
  const { t: tLayout } = useTranslation('layout');
  const { activeJob, openMonitorDialog } = useBackgroundTranscription();
  const isTranslating = useTranscriptTranslating(noteId);
  // A job may carry no note id. Without the null test, such a job could match a caller that has no
  // note either.
  if (noteId !== null && isGlobalBackgroundJob(activeJob) && activeJob.noteId === noteId) {
    return (
      <button
        type="button"
        className={`${CHIP} outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring`}
        onClick={openMonitorDialog}
      >
        <Spinner />
        {`${tLayout('backgroundTranscribing')} ${activeJob.progress}%`}
      </button>
    );
  }
  if (!isTranslating) return null;
  return (
    <span className={CHIP}>
      <Spinner />
      {t('translatingTranscript')}
    </span>
  );
}
