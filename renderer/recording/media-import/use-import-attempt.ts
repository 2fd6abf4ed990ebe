/*
 * Runs an import and keeps its busy flag and error text for the panel that shows them. The flag is
 * passed on to the owner of the panel through onBusyChange, while a failure is turned into text
 * for the given source.
 */
import { useCallback, useEffect, useState } from 'react';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { mediaImportErrorText } from '#shared/recording/transcription-job-error.ts';

/** Starts imports, one at a time, and tells why one didn't start. */
export function useImportAttempt(source: 'youtube' | 'instagram', onBusyChange: (isBusy: boolean) => void) {
  const t = useTextLookup('emptyState');
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    onBusyChange(isBusy);
    // Without this, a panel that goes away during an import would leave its owner busy for good.
    return () => onBusyChange(false);
  }, [isBusy, onBusyChange]);

  const fail = (failure: unknown) => setError(mediaImportErrorText(source, (failure as Error).message, t));
  const attempt = async (start: () => Promise<void>) => {
    // Stays set when start succeeds: the caller is expected to close the panel then, and until it
    // has gone no second import can be started. Only a failure sets it back.
    setBusy(true);
    setError(null);
    try {
      await start();
    } catch (failure) {
      fail(failure);
      setBusy(false);
    }
  };
  // fail is handed out for errors that occur outside attempt; it shows the text and leaves the
  // busy flag alone.
  return { isBusy, error, attempt, fail, clearError: useCallback(() => setError(null), []) };
}
