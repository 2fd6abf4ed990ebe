/*
 * Lets the user pick audio or video files, starts their transcription and follows the job to its
 * end. Content decides what is shown by the watched job id: without one it is the import form,
 * with one it is the view for the job's status. A started import hands its id from ImportForm to
 * useWatchedJob, which then follows the provider's active job. The form reports while it is
 * starting, and the dialog refuses to close during that time.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useNote } from '#renderer/notes/note-provider.tsx';
import { failureAnswer } from '#shared/coded-error.ts';
import { type BackgroundTranscriptionJob, isJobInProgress } from '#shared/recording/background-job.ts';
import { fixedSpeakerChoice } from '#shared/recording/speaker-mode.ts';
import { useBackgroundTranscription } from '../background-transcription.ts';
import { useNoteSpeakerMode } from '../controls/note-speaker-mode.ts';
import { useTranscription } from '../transcription-provider.tsx';
import { useTranscriptionSettings } from '../use-transcription-settings.ts';
import { ChoiceRow } from './choice-row.tsx';
import { AudioDropArea, type ImportMode, ImportModeChoice } from './file-choice.tsx';
import { BatchResultView, CompletedView, JobErrorView, MonitoringView } from './job-views.tsx';
import { NoteChoice } from './note-choice.tsx';
import { TranscriptionChoices } from './transcription-choices.tsx';
import { useAudioFileUpload } from './use-audio-file-upload.ts';
import { useRefusalText } from './use-refusal-text.ts';

interface DialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

interface AudioUploadDialogProps extends DialogProps {
  /** The import goes into this note. */
  noteId?: string;
  /** Once an import into a note that is there already has begun. */
  onSuccess?: (noteId: string) => void;
  /** Shows the account's running job, whoever began it. */
  monitorsBackgroundJob?: boolean;
}

/** Has audio and video files written down, and shows how far that is; the work goes on without it. */
export function AudioUploadDialog({
  open,
  onOpenChange,
  monitorsBackgroundJob = false,
  ...form
}: AudioUploadDialogProps) {
  const { t } = useTranslation('emptyState');
  const [isBusy, setBusy] = useState(false);
  // Opening passes through; closing is dropped while an import is being started.
  return (
    <Dialog open={open} onOpenChange={(next) => (next || !isBusy) && onOpenChange(next)}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>{t('audioVideoTranscription')}</DialogTitle>
        </DialogHeader>
        <Content
          {...form}
          monitorsBackgroundJob={monitorsBackgroundJob}
          onBusyChange={setBusy}
          onClose={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  );
}

/** The job that the dialog is about, also after the core has cleared it away. */
function useWatchedJob(monitorsBackgroundJob: boolean) {
  const { activeJob } = useBackgroundTranscription();
  // The initial value is read once, on mount. A job that begins later is not picked up by itself,
  // and if none is running at that moment the import form appears.
  const [watchedId, watch] = useState(monitorsBackgroundJob ? (activeJob?.id ?? null) : null);
  const [latest, setLatest] = useState<BackgroundTranscriptionJob | null>(null);
  useEffect(() => {
    // Copies each state of the watched job, so that the last one remains when activeJob turns null
    // or becomes another job.
    if (activeJob && activeJob.id === watchedId) setLatest(activeJob);
  }, [activeJob, watchedId]);
  // The live job goes first, because the copy is made in an effect and lags one render behind.
  const current = activeJob?.id === watchedId ? activeJob : latest;
  return { job: watchedId === null ? null : current, watchedId, watch };
}

function Content({
  monitorsBackgroundJob,
  onClose,
  ...form
}: Omit<AudioUploadDialogProps, keyof DialogProps> & {
  monitorsBackgroundJob: boolean;
  onBusyChange: (isBusy: boolean) => void;
  onClose: () => void;
}) {
  const { cancelJob, clearActiveJob } = useBackgroundTranscription();
  const { selectNote } = useNote();
  const { job, watchedId, watch } = useWatchedJob(monitorsBackgroundJob);
  // A cancelled batch is left out: it goes on to the result view, since some of its files may be
  // finished.
  const isCancelled = job?.status === 'cancelled' && !job.batch;
  // Closing changes state in a parent, which must not happen during render, so it waits for the
  // effect.
  useEffect(() => {
    if (isCancelled) onClose();
  }, [isCancelled, onClose]);

  if (watchedId === null) return <ImportForm {...form} onClose={onClose} onStarted={watch} />;
  // An id can be watched before any state of its job has arrived. The spinner also covers the
  // moment until a cancelled job has closed the dialog.
  if (!job || isCancelled) return <Spinner />;
  const close = () => {
    // Only a job that is over is cleared. One in progress stays in the provider, where other views
    // still follow it.
    if (!isJobInProgress(job)) clearActiveJob();
    onClose();
  };
  const openNote = (noteId: string) => {
    close();
    selectNote(noteId);
  };
  const { status, batch } = job;
  if (status === 'error') {
    return (
      <JobErrorView
        job={job}
        onClose={close}
        onRetry={() => {
          // Dropping both the job and its id leads back to the import form, which mounts anew with
          // its default choices.
          clearActiveJob();
          watch(null);
        }}
      />
    );
  }
  if (status !== 'completed' && status !== 'cancelled') {
    // This only asks for the end. The view changes when the job itself reports that it was
    // cancelled; if the request fails, the job is still shown as running.
    const cancel = () =>
      cancelJob(job.id).catch((error) => console.error('[AudioImport] The job goes on:', error));
    // Takes onClose and not close, as a job in progress has nothing to clear.
    return <MonitoringView job={job} onClose={onClose} onCancel={cancel} />;
  }
  // Completed and cancelled jobs get here, but a cancelled one only with a batch, so the view
  // below is for completed single jobs.
  if (batch) {
    return <BatchResultView batch={batch} noteId={job.noteId} onClose={close} onOpenNote={openNote} />;
  }
  return <CompletedView job={job} onClose={close} onOpenNote={openNote} />;
}

function ImportForm({
  noteId,
  onSuccess,
  onBusyChange,
  onClose,
  onStarted,
}: Pick<AudioUploadDialogProps, 'noteId' | 'onSuccess'> & {
  onBusyChange: (isBusy: boolean) => void;
  onClose: () => void;
  onStarted: (jobId: string) => void;
}) {
  const { t } = useTranslation('emptyState');
  const { t: tTranscript } = useTranslation('transcript');
  const refusalText = useRefusalText('upload');
  const upload = useAudioFileUpload();
  const { files, step, setStep, setError } = upload;
  const { lectureLanguage } = useTranscription();
  const { diarizationEnabled } = useTranscriptionSettings();
  // The language and the speaker wish start from the current settings, and changing them here
  // affects this import only.
  const [language, setLanguage] = useState(lectureLanguage);
  const [wantsSpeakers, setWantsSpeakers] = useState(diarizationEnabled);
  const [mode, setMode] = useState<ImportMode>('separate');
  const [chosenNoteId, setChosenNoteId] = useState<string | null>(noteId ?? null);
  const speakerMode = useNoteSpeakerMode(chosenNoteId);
  const fixedChoice = fixedSpeakerChoice(speakerMode);
  // A fixed choice of false also beats the user's wish, which is why this is ?? and not ||.
  const namesSpeakers = fixedChoice ?? wantsSpeakers;
  const isStarting = step === 'converting';
  // The cleanup lowers the flag when the form goes away after a start. Without it the dialog could
  // no longer be closed.
  useEffect(() => {
    onBusyChange(isStarting);
    return () => onBusyChange(false);
  }, [isStarting, onBusyChange]);

  // Leaving the 'converting' step also enables the controls again, so the user can retry.
  const fail = (message: string) => {
    setStep('error');
    setError(message);
  };
  const start = async () => {
    if (speakerMode === 'mixed') return fail(tTranscript('diarizationLockedMixed'));
    setError(undefined);
    setStep('converting');
    try {
      const located: { filePath: string; fileName: string }[] = [];
      // Paths are looked up one by one, in the order of the files. If the second of three has
      // none, the third is not asked for and no job is started.
      for (const file of files) {
        const path = await api.transcription.getAudioFilePath(file);
        if (!path.success) return fail(t('audioFilePathUnavailable'));
        located.push({ filePath: path.filePath, fileName: file.name });
      }
      // A chosen note takes all the files. Otherwise the mode counts only for several files: a
      // single one is sent as 'separate' even if the mode still says 'merge'.
      const answer = await api.transcription.transcribeAudioFiles({
        files: located,
        target: chosenNoteId
          ? { kind: 'existing-note', noteId: chosenNoteId }
          : { kind: 'new-note', mode: files.length > 1 ? mode : 'separate' },
        language,
        diarizationEnabled: namesSpeakers,
      });
      if (!answer.success) return fail(refusalText(answer));
      setStep('processing');
      // From here on Content watches the job, and the form gives way to its progress.
      onStarted(answer.jobId);
      if (answer.noteId) onSuccess?.(answer.noteId);
    } catch (error) {
      // A thrown error is brought into the shape of a refusal, so both get their words from the
      // same place.
      fail(refusalText(failureAnswer(error)));
    }
  };

  const isForNewNotes = files.length > 1 && chosenNoteId === null;
  // Three files for a chosen note are merged in any case; three files for new notes only in
  // 'merge' mode; a single file never is.
  const isMerged = files.length > 1 && (chosenNoteId !== null || mode === 'merge');
  return (
    <>
      <AudioDropArea upload={upload} disabled={isStarting} />
      {upload.notice && (
        <p role="status" className="text-muted-foreground text-xs">
          {upload.notice}
        </p>
      )}
      {isForNewNotes && <ImportModeChoice value={mode} onChange={setMode} disabled={isStarting} />}
      <div className="grid gap-2.5 text-sm">
        {!noteId && (
          <ChoiceRow label={t('uploadTargetNote')}>
            <NoteChoice value={chosenNoteId} onChange={setChosenNoteId} disabled={isStarting} />
          </ChoiceRow>
        )}
        <TranscriptionChoices
          language={language}
          onLanguageChange={setLanguage}
          namesSpeakers={namesSpeakers}
          onNamesSpeakersChange={setWantsSpeakers}
          isSpeakerChoiceFixed={fixedChoice !== undefined}
          disabled={isStarting}
        />
        {isMerged && namesSpeakers && (
          <p className="text-muted-foreground text-xs">{t('audioImportMergeSpeakersNotice')}</p>
        )}
      </div>
      {upload.error && (
        <p role="alert" className="text-destructive text-sm">
          {upload.error}
        </p>
      )}
      <DialogFooter>
        <Button variant="outline" disabled={isStarting} onClick={onClose}>
          {t('cancel')}
        </Button>
        <Button disabled={files.length === 0 || isStarting} onClick={start}>
          {isStarting && <Spinner />}
          {t('start')}
        </Button>
      </DialogFooter>
    </>
  );
}
