/*
 * Offers the download of one on-device model in a dialog and hands its id on once it has arrived.
 * The dialog holds the status, because that decides whether it may close, while the part inside
 * does the work and holds the percentage. A click fetches the catalogue, starts the download and
 * leads to "completed" or "error", with progress events filling the bar meanwhile. After a success
 * the dialog closes by itself a moment later, or at once if the user closes it, and both ways
 * report the model as downloaded.
 */
import { Check, CircleCheck, Download } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { Button } from '#renderer/kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from '#renderer/kit/dialog.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { LOCAL_MODEL_DEFINITIONS } from '#shared/models/model-catalog.ts';

/** Long enough to read that it has worked. */
const SHOW_COMPLETED_MS = 1000;

/**
 * Goes from "idle" to "downloading" and on to "completed" or "error"; from "error" the retry
 * button leads back to "idle".
 */
type Status = 'idle' | 'downloading' | 'completed' | 'error';

/** Brings the language model that runs on this device, before it can be chosen. */
export function GemmaLocalDownloadDialog({
  open,
  onOpenChange,
  modelId,
  onDownloadComplete,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /**
   * Without an id the download doesn't start and no completion is passed on.
   */
  modelId: string | undefined;
  onDownloadComplete: (modelId: string) => void;
}) {
  const { t } = useTranslation('transcript');
  // Kept here and not in ModelDownload, as both `close` and the close button of the dialog depend
  // on it.
  const [status, setStatus] = useState<Status>('idle');
  const close = () => {
    // Escape, a click outside and the close button all end up here, so none of them can hide a
    // download that is running.
    if (status === 'downloading') return;
    onOpenChange(false);
    // Whoever doesn't wait for the dialog to close by itself has chosen the model all the same.
    if (status === 'completed' && modelId !== undefined) onDownloadComplete(modelId);
  };
  return (
    <Dialog open={open} onOpenChange={(next) => (next ? onOpenChange(true) : close())}>
      <DialogContent className="max-w-[420px]" showCloseButton={status !== 'downloading'}>
        <DialogHeader>
          <DialogTitle>{t('modelDownload.title')}</DialogTitle>
          <DialogDescription>{t('modelDownload.subtitle')}</DialogDescription>
        </DialogHeader>
        <ul className="grid gap-1.5 text-sm">
          {[t('modelDownload.bullet1'), t('modelDownload.bullet2')].map((line) => (
            <li key={line} className="flex items-center gap-2">
              <Check className="size-4 shrink-0 text-success" aria-hidden />
              {line}
            </li>
          ))}
        </ul>
        {/* Made anew with each opening of the dialog, and so is what it shows. */}
        <ModelDownload
          modelId={modelId}
          status={status}
          setStatus={setStatus}
          onCompleted={(id) => {
            onOpenChange(false);
            onDownloadComplete(id);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}

function ModelDownload({
  modelId,
  status,
  setStatus,
  onCompleted,
}: {
  modelId: string | undefined;
  status: Status;
  setStatus: (status: Status) => void;
  onCompleted: (modelId: string) => void;
}) {
  const { t } = useTranslation('transcript');
  const [progress, setProgress] = useState(0);
  const name = LOCAL_MODEL_DEFINITIONS.find(({ id }) => id === modelId)?.name ?? 'Model';

  // The status belongs to the parent and outlives this component, so a new mount or another model
  // has to put it back to "idle", or an old error would still show. The function that the
  // subscription returns is the cleanup of the effect.
  useEffect(() => {
    setStatus('idle');
    return api.models.onDownloadProgress((event) => {
      // Events of other models' downloads arrive here, too, and must not move this bar.
      if (event.modelId === modelId) setProgress(event.progress);
    });
  }, [modelId, setStatus]);

  // An effect event, so that the timer below calls the latest `onCompleted` without depending on
  // it. As a dependency, the new function of each render of the parent would start the wait again.
  const complete = useEffectEvent(() => modelId !== undefined && onCompleted(modelId));
  useEffect(() => {
    if (status !== 'completed') return;
    const timer = setTimeout(() => complete(), SHOW_COMPLETED_MS);
    // Unmounting or leaving "completed" cancels the wait, so a late timer doesn't report the
    // model.
    return () => clearTimeout(timer);
  }, [status]);

  const download = async () => {
    if (modelId === undefined) return;
    setStatus('downloading');
    setProgress(0);
    try {
      // The download takes the whole definition and not just an id, so it is looked up in the
      // catalogue first. A model that isn't there ends in "error" like a failed download.
      const { models } = await api.models.getCatalogue();
      const model = models.find(({ id }) => id === modelId);
      if (!model) throw new Error(`There is no model ${modelId}`);
      const answer = await api.models.download(model);
      // A string is the answer to a success; a failure is answered with an object that holds
      // `error`. Throwing it brings both kinds of failure, rejected and answered, to the same
      // catch.
      if (typeof answer !== 'string') throw new Error(answer.error);
      setStatus('completed');
    } catch (error) {
      console.error('[GemmaLocalDownloadDialog] Download failed:', error);
      setStatus('error');
    }
  };

  return (
    <div className="grid gap-2 rounded-lg border bg-card p-3 text-sm">
      <div className="flex min-h-8 items-center justify-between gap-3">
        <span className="font-medium">{name}</span>
        {status === 'idle' && (
          <Button size="sm" onClick={download}>
            <Download aria-hidden />
            {t('modelDownload.startDownload')}
          </Button>
        )}
        {status === 'downloading' && (
          <span className="text-muted-foreground tabular-nums">{Math.round(progress)}%</span>
        )}
        {status === 'completed' && (
          <span role="status" className="flex items-center gap-1.5 text-success">
            <CircleCheck className="size-4" aria-hidden />
            {t('modelDownload.completed')}
          </span>
        )}
        {status === 'error' && (
          <Button
            size="sm"
            variant="outline"
            onClick={() => {
              // Retrying doesn't download yet: it brings back the start button, which takes
              // another click.
              setProgress(0);
              setStatus('idle');
            }}
          >
            {t('modelDownload.retry')}
          </Button>
        )}
      </div>
      {status === 'downloading' && <Progress value={progress} label={name} />}
      {status === 'error' && (
        <p role="alert" className="text-destructive text-xs">
          {t('modelDownload.error')}
        </p>
      )}
    </div>
  );
}
