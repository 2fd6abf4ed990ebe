/*
 * Sends the logs to support and shows on one button whether that can be done, is under way or has
 * just been done. The query tells when logs were last sent; after a successful send it is read
 * again, and `useIsSent` derives from it how long the button stays in its sent state. A send fails
 * either by rejecting or by resolving with `ok: false` and a code, and both end up in the row's
 * footer.
 */
import { useIsMutating, useMutation, useQuery } from '@tanstack/react-query';
import { Check } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { SupportLogError, SupportLogSettings } from '#bridge/contract/support.ts';
import { Button } from '#renderer/kit/button.tsx';
import { cn } from '#renderer/kit/class-names.ts';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { SettingsRow } from '../settings-row.tsx';

/** The others say nothing that the user could do something about. */
const TOLD_ERRORS: Partial<Record<SupportLogError, 'noLogs' | 'timeout' | 'rateLimited' | 'unavailable'>> = {
  NO_LOGS: 'noLogs',
  TIMEOUT: 'timeout',
  RATE_LIMITED: 'rateLimited',
  UNAVAILABLE: 'unavailable',
};

const SENDING = ['sendSupportLogs'];

/** Sends support what Orvo has logged, when the user says so. */
export function SupportLogSection() {
  const { t } = useTranslation('common');
  const settings = useQuery({
    queryKey: ['supportLogs'],
    queryFn: () => api.support.getSettings(),
    staleTime: 0,
    gcTime: 0,
    meta: { failure: '[Settings] Could not tell when logs were sent last:' },
  });
  // By default the query library pauses a mutation while the device is offline, which would leave
  // the button spinning until the network is back. With `always` the call runs at once and can
  // fail with an answer.
  const sending = useMutation({
    mutationKey: SENDING,
    networkMode: 'always',
    mutationFn: () => api.support.send(),
    onSuccess: async ({ ok }) => {
      // Awaited, so that the mutation still counts as running until the new receipt is here.
      // Otherwise the button would offer sending again for a moment between the two states.
      if (ok) await settings.refetch();
    },
    onError: (error) => console.error('[Settings] Logs could not be sent:', error),
  });
  // Also when the section was left and shown again meanwhile.
  const isSending = useIsMutating({ mutationKey: SENDING }) > 0;
  const isSent = useIsSent(settings.data) && !isSending;

  const face = isSending ? 'sending' : isSent ? 'sent' : 'send';
  // The first that applies wins, and the result is false when nothing is wrong. For example,
  // `TIMEOUT` gives the text `supportLogs.timeout`, while a code that `TOLD_ERRORS` doesn't list
  // gives `supportLogs.error`.
  const error = settings.isError
    ? 'settingsError'
    : sending.isError
      ? 'error'
      : sending.data?.ok === false && (TOLD_ERRORS[sending.data.error] ?? 'error');
  return (
    <SettingsRow
      label={t('supportLogs.title')}
      description={t('supportLogs.description')}
      footer={
        error && (
          <p role="alert" className="text-destructive">
            {t(`supportLogs.${error}`)}
          </p>
        )
      }
    >
      <Button
        variant="outline"
        size="sm"
        aria-label={t(`supportLogs.${face}`)}
        aria-busy={isSending}
        disabled={face !== 'send' || !settings.data}
        onClick={() => sending.mutate()}
      >
        {/* All in one place, so that the button keeps its width. */}
        <span className="grid place-items-center *:col-start-1 *:row-start-1">
          <span className={cn(face !== 'send' && 'invisible')}>{t('supportLogs.send')}</span>
          <span className={cn('flex items-center gap-1', face !== 'sent' && 'invisible')}>
            <Check aria-hidden className="size-3.5" />
            {t('supportLogs.sent')}
          </span>
          {isSending && <Spinner className="size-3.5" />}
        </span>
      </Button>
    </SettingsRow>
  );
}

/** For a minute after the logs were sent; then they can be sent again. */
function useIsSent(settings: SupportLogSettings | undefined): boolean {
  const [now, setNow] = useState(Date.now);
  // Without a receipt the end is 0, which lies before any current time, so the result is false.
  const until = settings?.lastReceipt ? settings.manualSendAvailableAt : 0;
  useEffect(() => {
    // `now` may date from the first render, so it is set again before anything else. Mounted at
    // 1000 with an end of 4000 that arrives at 5000, the old value would still say sent. With an
    // end at 9000 instead, one timer of 4000 runs and then turns the result to false.
    const left = until - Date.now();
    setNow(Date.now());
    if (left <= 0) return;
    const timer = setTimeout(() => setNow(Date.now()), left);
    return () => clearTimeout(timer);
  }, [until]);
  return now < until;
}
