/*
 * Shows an alert on a note whose translation or meeting notes stopped for lack of allowance. The
 * record comes from the quota notice store, which also decides whether it is visible; the usage
 * adds a countdown once it is loaded. Closing the alert writes to the same store, and that makes
 * it disappear.
 */
import { Sparkles, X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { dismissAiQuotaNotice, isAiQuotaNoticeVisible, useAiQuotaNotice } from './quota-notices.ts';
import { UsageResetCountdown } from './usage-reset-countdown.tsx';
import { useUsageQuota } from './use-usage-quota.ts';

/** What of a note's work stopped because the AI allowance was spent. */
export function AiQuotaNotice({ noteId, isRecording }: { noteId: string | null; isRecording: boolean }) {
  const { t } = useTranslation('transcript');
  const { t: tCommon } = useTranslation('common');
  const { currentLanguage } = useLanguage();
  const notice = useAiQuotaNotice(noteId);
  const isVisible = isAiQuotaNoticeVisible(notice);
  // Stands before the early return, because React needs the same hooks in the same order at each
  // render. Visibility is passed in instead.
  const usage = useUsageQuota(isVisible);
  // Without a note the record is null and isVisible already false; the other two checks narrow the
  // types for the code below.
  if (!noteId || !notice || !isVisible) return null;

  const quota = usage.status === 'loaded' ? usage.quota : null;
  // The countdown needs a free plan with exactly 0 percent left. With 1 percent left, or before
  // the usage is loaded, the alert appears without it.
  const isSpent = quota?.isFree && quota.llmRemainingPercentage === 0;
  return (
    <div
      role="alert"
      className="relative mx-3 mb-2 flex items-start gap-2.5 rounded-lg bg-muted px-3 py-2.5 text-[13px]"
    >
      <Sparkles className="mt-0.5 size-4 shrink-0" aria-hidden />
      <div className="grid min-w-0 flex-1 gap-0.5 pr-6 text-muted-foreground text-xs">
        <p className="font-medium text-[13px] text-foreground">{t('quotaDialogTitle')}</p>
        {notice.translationAt && (
          <p>{t(isRecording ? 'aiQuotaNoticeTranslationRecording' : 'aiQuotaNoticeTranslationStopped')}</p>
        )}
        {notice.meetingNotesAt && <p>{t('aiQuotaNoticeMeetingNotes')}</p>}
        {isSpent && quota.resetAt && <UsageResetCountdown resetAt={quota.resetAt} locale={currentLanguage} />}
      </div>
      <button
        type="button"
        aria-label={tCommon('close')}
        className="absolute top-2 right-2 grid size-6 place-items-center rounded-sm text-muted-foreground outline-none hover:bg-foreground/8 hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        onClick={() => dismissAiQuotaNotice(noteId)}
      >
        <X className="size-3.5" aria-hidden />
      </button>
    </div>
  );
}
