/*
 * Walks one model through its migration: the status goes from idle to downloading and ends as
 * completed or error, and decides which message and buttons are drawn. The call that runs the
 * migration settles the status, while the percentage comes separately, from progress events of the
 * bridge. After an error the buttons are back, so the download can be started again; after success
 * the dialog closes itself.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { ModelInfo } from '#bridge/contract/speech.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { showErrorToast } from '#renderer/kit/toast.tsx';
import { useRecordingContext } from '#renderer/recording/recording-provider.tsx';

/** So long the user sees that it worked. */
const CLOSE_AFTER_MS = 1000;

/** Offers to replace an installed model by its new form: the first of those that wait. */
export function ModelMigrationDialog({
  open,
  onOpenChange,
  pendingMigrations,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  pendingMigrations: readonly ModelInfo[];
}) {
  const { t } = useTranslation('common');
  const { isRecording } = useRecordingContext();
  const [status, setStatus] = useState<'idle' | 'downloading' | 'completed' | 'error'>('idle');
  const [progress, setProgress] = useState(0);
  const model = pendingMigrations[0];
  // Undefined when nothing waits; the download button is then disabled.
  const modelId = model?.id;

  // Each opening, and each change of model, starts from a clean state, so an earlier error or full
  // bar does not linger. Events name their model, and those of other downloads are passed over.
  // The returned function ends the subscription.
  useEffect(() => {
    if (!open) return;
    setStatus('idle');
    setProgress(0);
    return api.models.onDownloadProgress((download) => {
      if (download.modelId === modelId) setProgress(download.progress);
    });
  }, [open, modelId]);

  // Closing the dialog earlier clears the timer, so it cannot shut one that was opened again in
  // the meantime.
  useEffect(() => {
    if (!open || status !== 'completed') return;
    const timer = setTimeout(() => onOpenChange(false), CLOSE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [open, status, onOpenChange]);

  const download = async () => {
    // Checked at the click, before the status changes: during a recording the dialog stays as it
    // was, and only a toast appears.
    if (isRecording) return showErrorToast(t('modelMigration.recordingActive'));
    if (!model) return setStatus('error');
    setStatus('downloading');
    setProgress(0);
    try {
      const failure = await api.models.runMigration({ id: model.id });
      // A failure can come back as a value as well as by rejection; throwing it sends both through
      // the same catch.
      if (failure) throw new Error(failure.error);
      setStatus('completed');
    } catch (error) {
      console.error('Model migration failed:', error);
      setStatus('error');
    }
  };

  const isDownloading = status === 'downloading';
  // Only the label is rounded: at 42.6 it reads 43%, while the bar gets 42.6.
  const percent = Math.round(progress);
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-[440px]">
        <DialogHeader>
          <DialogTitle>{t('modelMigration.title')}</DialogTitle>
          <DialogDescription>{t('modelMigration.description')}</DialogDescription>
        </DialogHeader>
        {isDownloading && (
          <div className="grid gap-2 text-sm">
            <div className="flex justify-between gap-4">
              <span role="status">{t('modelMigration.downloading')}</span>
              <span className="text-muted-foreground tabular-nums">{percent}%</span>
            </div>
            <Progress value={progress} label={t('modelMigration.downloading')} />
          </div>
        )}
        {status === 'completed' && (
          <p role="status" className="text-sm text-success">
            {t('modelMigration.downloadComplete')}
          </p>
        )}
        {status === 'error' && (
          <p role="alert" className="text-destructive text-sm">
            {t('modelMigration.downloadFailed')}
          </p>
        )}
        {status !== 'completed' && (
          <DialogFooter>
            <Button variant="outline" disabled={isDownloading} onClick={() => onOpenChange(false)}>
              {t('modelMigration.downloadLater')}
            </Button>
            <Button disabled={isDownloading || !model} onClick={() => void download()}>
              {t('modelMigration.downloadNow')}
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  );
}
