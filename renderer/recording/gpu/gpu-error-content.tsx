/*
 * Lists the failed attempts and offers the buttons that fit the case. The same attempts feed both
 * the list on screen and the text report that the user can copy. What the buttons do, apart from
 * copying, is left to the handlers passed in, so nothing here closes the dialog or changes a
 * setting.
 */
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import type { GpuAttempt } from '#bridge/contract/transcription.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { Button } from '#renderer/kit/button.tsx';
import { DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '#renderer/kit/dialog.tsx';
import { showToast } from '#renderer/kit/toast.tsx';
import { gpuErrorReport } from './gpu-report.ts';

/** Which graphics cards were tried, why they failed, and the ways out. */
export function GpuErrorContent({
  isAllFailed,
  attempts,
  onTryAnother,
  onUseAuto,
  onFeedback,
}: {
  /**
   * Picks the title and description, and one of two buttons: trying another card is offered only
   * while this is false, giving feedback only while it is true and a handler exists.
   */
  isAllFailed: boolean;
  /**
   * Each deviceIndex serves as a React key, so it must not occur twice. An attempt without an
   * error text shows the "trying" text with its device name instead.
   */
  attempts: readonly GpuAttempt[];
  onTryAnother: () => void;
  onUseAuto: () => void;
  /** Absent where there is no page for reports. */
  onFeedback: (() => void) | undefined;
}) {
  const { t } = useTranslation('transcript');
  const lookup = useTextLookup('transcript');
  // Built ahead of the click and kept until the attempts or the texts change.
  const report = useMemo(() => gpuErrorReport(attempts, navigator.userAgent, lookup), [attempts, lookup]);
  const copyReport = async () => {
    try {
      await navigator.clipboard.writeText(report);
      // Reached only once the clipboard has taken the text. A refused write goes to the console
      // and shows no toast.
      showToast(t('gpuErrorReportCopied'));
    } catch (error) {
      console.error('Failed to copy GPU error report:', error);
    }
  };
  return (
    <>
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
          <Button variant="outline" onClick={onTryAnother}>
            {t('gpuErrorTryAnother')}
          </Button>
        )}
        {isAllFailed && onFeedback && (
          <Button variant="outline" onClick={onFeedback}>
            {t('gpuErrorFeedbackLink')}
          </Button>
        )}
        <Button onClick={onUseAuto}>{t('gpuErrorUseAuto')}</Button>
      </DialogFooter>
    </>
  );
}
