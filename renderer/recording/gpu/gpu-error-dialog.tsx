import { useQuery } from '@tanstack/react-query';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { GpuAttempt } from '#bridge/contract/transcription.ts';
import { Button } from '../../kit/button.tsx';
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../../kit/dialog.tsx';
import { showToast } from '../../kit/toast.tsx';
import { useTextLookup } from '../../shell/use-text-lookup.ts';
import { gpuErrorReport } from './gpu-report.ts';

const feedbackUrlRead = { queryKey: ['feedback-url'], queryFn: () => api.actions.getFeedbackUrl() };

/** Why speech recognition could not start on the graphics cards that were tried, and what can be done. */
export function GpuErrorDialog({
  open,
  onOpenChange,
  isAllFailed,
  attempts,
  onTryAnother,
  onUseAuto,
}: {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** More than one was tried. */
  isAllFailed: boolean;
  attempts: readonly GpuAttempt[];
  onTryAnother?: () => void;
  onUseAuto?: () => void;
}) {
  const { t } = useTranslation('transcript');
  const { data: feedbackUrl } = useQuery({ ...feedbackUrlRead, enabled: open });
  const lookup = useTextLookup('transcript');
  const report = useMemo(() => gpuErrorReport(attempts, navigator.userAgent, lookup), [attempts, lookup]);
  const copyReport = async () => {
    try {
      await navigator.clipboard.writeText(report);
      showToast(t('gpuErrorReportCopied'));
    } catch (error) {
      console.error('Failed to copy GPU error report:', error);
    }
  };
  const closing = (action?: () => void) => () => {
    action?.();
    onOpenChange(false);
  };

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t(isAllFailed ? 'gpuInitAllFailed' : 'gpuInitFailed')}</DialogTitle>
          <DialogDescription>
            {t(isAllFailed ? 'gpuInitAllFailedDescription' : 'gpuInitFailedDescription')}
          </DialogDescription>
        </DialogHeader>
        <div className="grid gap-2 text-sm">
          <p>{t('gpuInitAllFailedDetail')}</p>
          <ul className="grid max-h-44 gap-3 overflow-y-auto rounded-md border p-3">
            {attempts.map(({ deviceIndex, deviceName, deviceType, error }) => (
              <li key={deviceIndex}>
                {`${deviceName} (#${deviceIndex}, ${deviceType})`}
                <p className="select-text break-words text-muted-foreground text-xs">
                  {error || t('gpuInitTrying', { deviceName })}
                </p>
              </li>
            ))}
          </ul>
          <p className="text-muted-foreground">{t('gpuErrorReportFeedback')}</p>
        </div>
        <DialogFooter>
          <Button variant="outline" className="mr-auto" onClick={copyReport}>
            {t('gpuErrorCopyReport')}
          </Button>
          {!isAllFailed && (
            <Button variant="outline" onClick={closing(onTryAnother)}>
              {t('gpuErrorTryAnother')}
            </Button>
          )}
          {isAllFailed && feedbackUrl && (
            <Button variant="outline" onClick={() => api.app.openExternal(feedbackUrl)}>
              {t('gpuErrorFeedbackLink')}
            </Button>
          )}
          <Button onClick={closing(onUseAuto)}>{t('gpuErrorUseAuto')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
