/*
 * Starts the separation of speakers for a note's transcript after a confirmation, and reflects the
 * state of that job in its icon, label and disabled state. The background transcription hook
 * supplies the active job, which may belong to another note or be of another type. While this
 * note's own job runs, a press opens the monitor dialog instead of starting anything.
 */
import { Check, RefreshCw } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { useConfirmDialog } from '#renderer/kit/confirm-dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import { failureAnswer } from '#shared/coded-error.ts';
import { isJobInProgress } from '#shared/recording/background-job.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { useRefusalText } from '../jobs/use-refusal-text.ts';

/** Has the speakers told apart in a transcript that is already there, and shows how far that is. */
export function DiarizeTranscriptButton({
  noteId,
  completed = false,
  speakerlessOnly = false,
}: {
  noteId: string;
  completed?: boolean;
  /** Only some lines lack their speakers. */
  speakerlessOnly?: boolean;
}) {
  const { t } = useTranslation('transcript');
  const refusalText = useRefusalText('separate-speakers');
  const { activeJob, openMonitorDialog } = useBackgroundTranscription();
  const { confirm, confirmDialog } = useConfirmDialog();
  // True for a job of any note or type, which is why a foreign job disables the button too.
  const isBusy = isJobInProgress(activeJob);
  const ownJob = activeJob?.noteId === noteId && activeJob.jobType === 'diarize-note' ? activeJob : null;
  const running = isJobInProgress(ownJob) ? ownJob : null;
  // Keeps the button shut while the finished job is still the active one, even if `completed`
  // hasn't turned true yet.
  const hasJustCompleted = ownJob?.status === 'completed';

  const press = async () => {
    if (running) return openMonitorDialog();
    const isWanted = await confirm({
      title: t('diarizeTranscriptConfirmTitle'),
      description: t(
        speakerlessOnly ? 'diarizeSpeakerlessConfirmDescription' : 'diarizeTranscriptConfirmDescription',
      ),
      confirmLabel: t('diarizeTranscript'),
    });
    if (!isWanted) return;
    // A rejected call is turned into a failure answer, so it is reported by the same toast as a
    // refusal from the core. A successful start needs no message, as progress arrives through the
    // active job.
    const answer = await api.transcription
      .diarizeNoteTranscript(noteId)
      .catch((error) => failureAnswer(error));
    if (!answer.success) showToast(refusalText(answer));
  };

  // With a job running elsewhere, `isBusy` is true and `running` is null, so the button is
  // disabled. With its own job it stays enabled, because the press then leads to the monitor.
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        disabled={completed || (isBusy && !running) || hasJustCompleted}
        onClick={press}
      >
        {completed ? <Check aria-hidden /> : running ? <Spinner /> : <RefreshCw aria-hidden />}
        {completed
          ? t('diarizeTranscriptDone')
          : running
            ? t('diarizeTranscriptRunning', { progress: running.progress })
            : t('diarizeTranscript')}
      </Button>
      {confirmDialog}
    </>
  );
}
