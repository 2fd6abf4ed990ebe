/*
 * Draws a menu entry that follows the usage query through its three states: a skeleton, an offer
 * to retry, or the remaining share. The same state decides what a selection does, so a failed
 * query is asked again instead of opening the details.
 */
import { Gauge } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { DropdownMenuItem } from '#renderer/kit/dropdown-menu.tsx';
import { Skeleton } from '#renderer/kit/skeleton.tsx';
import { UsageRemaining } from './usage-remaining.tsx';
import { useUsageQuota } from './use-usage-quota.ts';

/** How much of the AI allowance is left. Choosing it leads to the details, where there are any. */
export function UsageMenuItem({ onOpen }: { onOpen?: () => void }) {
  const { t } = useTranslation('common');
  const usage = useUsageQuota();
  const hasFailed = usage.status === 'error';
  return (
    <DropdownMenuItem
      {...(hasFailed && { 'aria-label': t('usageLoadError'), title: t('usageLoadError') })}
      onSelect={(event) => {
        // Selecting an item closes its menu unless the event is prevented. It stays open after a
        // failure, so that the retry can be watched in place.
        if (hasFailed || !onOpen) event.preventDefault();
        if (hasFailed) usage.retry();
        else onOpen?.();
      }}
    >
      <Gauge aria-hidden />
      {t('aiUsage')}
      <span className="ml-auto pl-4 text-muted-foreground tabular-nums">
        {usage.status === 'loading' && (
          <Skeleton role="status" aria-label={t('loading')} className="h-3 w-12" />
        )}
        {hasFailed && `${t('usageUnavailable')} · ${t('usageRetry')}`}
        {usage.status === 'loaded' && (
          <UsageRemaining percentage={usage.quota.llmRemainingPercentage} isFree={usage.quota.isFree} />
        )}
      </span>
    </DropdownMenuItem>
  );
}
