/*
 * Shows the remaining usage, or a placeholder while it loads, or a button to try again when it
 * can't be read. The status from `useUsageQuota` decides, and the early returns must come first,
 * since the quota is read only after loading and failure are ruled out. All variants share
 * `Frame`, so the heading stays put while the content below it changes.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { UsageMetricRow } from '#renderer/accounts/quota/usage-metric-row.tsx';
import { UsageResetCountdown } from '#renderer/accounts/quota/usage-reset-countdown.tsx';
import { useUsageQuota } from '#renderer/accounts/quota/use-usage-quota.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { Skeleton } from '#renderer/kit/skeleton.tsx';

/** What is left of the cloud's allowances. */
export function UsageSettingsSection({ isSignedIn }: { isSignedIn: boolean }) {
  const { t } = useTranslation('common');
  const { currentLanguage } = useLanguage();
  // False unless the setting says otherwise, and then the transcription row and the note below it
  // are left out.
  const [usesCloudTranscription] = useSettingsStorage('settings', 'cloudTranscriptionEnabled', false);
  const usage = useUsageQuota();

  if (usage.status === 'loading') {
    return (
      <Frame>
        <div role="status" aria-label={t('loading')} className="grid gap-2">
          <Skeleton className="h-4 w-40" />
          <Skeleton className="h-1.5 w-full" />
        </div>
      </Frame>
    );
  }
  if (usage.status === 'error') {
    // The cloud may have nothing to tell those without an account, however often they ask.
    if (!isSignedIn) return null;
    // The message is itself the button that tries again, inside a live region for screen readers.
    return (
      <Frame>
        <div aria-live="polite">
          <button
            type="button"
            onClick={usage.retry}
            className="rounded-sm text-left text-muted-foreground text-sm underline-offset-4 outline-none hover:underline focus-visible:ring-2 focus-visible:ring-ring"
          >
            {t('usageLoadError')}
          </button>
        </div>
      </Frame>
    );
  }
  // Without a `resetAt` there is no countdown. Only the transcription row gets a text for being
  // unavailable, and which one depends on whether the user is signed in. `isFree` goes to both
  // rows alike.
  const { isFree, llmRemainingPercentage, audioRemainingPercentage, resetAt } = usage.quota;
  return (
    <Frame>
      <UsageMetricRow
        label={t('aiUsage')}
        isFree={isFree}
        percentage={llmRemainingPercentage}
        unlimitedLabel={t('unlimited')}
      />
      {resetAt && (
        <p className="text-xs">
          <UsageResetCountdown resetAt={resetAt} locale={currentLanguage} />
        </p>
      )}
      {usesCloudTranscription && (
        <>
          <UsageMetricRow
            label={t('cloudTranscription')}
            isFree={isFree}
            percentage={audioRemainingPercentage}
            unlimitedLabel={t('unlimited')}
            unavailableLabel={t(isSignedIn ? 'usageUnavailable' : 'signInForTranscription')}
          />
          <p className="text-muted-foreground text-xs">{t('localTranscriptionUnlimited')}</p>
        </>
      )}
    </Frame>
  );
}

/**
 * Named for screen readers by its label and for everyone else by the heading, with the same text
 * for both.
 */
function Frame({ children }: { children: ReactNode }) {
  const { t } = useTranslation('common');
  return (
    <section aria-label={t('usage')} className="grid gap-3 py-4">
      <h4 className="font-medium text-sm">{t('usage')}</h4>
      {children}
    </section>
  );
}
