/*
 * Fetches, on request, a preview of one change that wasn't applied and sets its saved texts beside
 * the current ones, field by field. Nothing is loaded until the button is pressed, and each press
 * fetches afresh. It only reads: no action here alters the note or the change.
 */
import { useMutation } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import type { UnappliedWritePreview } from '#bridge/contract/desktop-sync.ts';
import { useAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { extractPlainTextFromStoredRichText } from '#shared/rich-text/plain-text.ts';

/** A text that isn't in the cloud, beside what the note says now. */
export function RecoveryComparison({ changeId }: { changeId: string }) {
  const { t } = useTranslation('common');
  const { desktopSync } = useAccountDataApi();
  // A mutation rather than a query, so it runs on a press and not when the component mounts. Under
  // networkMode 'always' it also runs offline, where the default mode would pause it.
  const { data, isPending, isError, mutate } = useMutation({
    networkMode: 'always',
    mutationFn: () => desktopSync.previewUnappliedWrite(changeId),
    onError: (error) => console.error('[Settings] A change could not be compared:', error),
  });
  // A new press clears the earlier result, so the button goes from compare to loading to refresh,
  // and the old columns vanish while it loads. If the note is missing or deleted, a line says so
  // and the fields are still listed.
  return (
    <section
      aria-label={t('syncCompareText')}
      aria-busy={isPending}
      className="grid w-full grid-cols-1 justify-items-start gap-2"
    >
      <Button variant="outline" size="sm" disabled={isPending} onClick={() => mutate()}>
        {t(isPending ? 'loading' : data ? 'syncRefreshComparison' : 'syncCompareText')}
      </Button>
      {isError && (
        <p role="alert" className="text-destructive">
          {t('syncCompareFailed')}
        </p>
      )}
      {data && (
        <>
          <p className="text-muted-foreground text-xs">{t('syncCompareLocalDescription')}</p>
          {(!data.currentExists || data.currentDeleted) && (
            <p className="text-muted-foreground text-xs">{t('syncCompareOriginalUnavailable')}</p>
          )}
          {data.fields.map((field) => (
            <ComparedField key={field.field} {...field} />
          ))}
        </>
      )}
    </section>
  );
}

/**
 * matches comes with the preview; the texts aren't compared here.
 */
function ComparedField({ field, saved, current, matches }: UnappliedWritePreview['fields'][number]) {
  const { t } = useTranslation('common');
  // Any field other than content_text gets the title heading and is shown as it is.
  const isBody = field === 'content_text';
  // The body is stored as rich text and has to become plain text before it can be read here.
  const readable = (text: string | null) => (isBody ? extractPlainTextFromStoredRichText(text) : text);
  const columns = [
    ['syncCompareCurrent', current],
    ['syncCompareSaved', saved],
  ] as const;
  // Null and empty are told apart: null shows that there is no value, while '' or a body without
  // any plain text shows as empty.
  return (
    <div className="grid w-full gap-1">
      <h5 className="font-medium text-xs">
        {t(isBody ? 'syncCompareBody' : 'syncCompareTitle')} ·{' '}
        {t(matches ? 'syncCompareSame' : 'syncCompareDifferent')}
      </h5>
      <div className="grid grid-cols-2 gap-2">
        {columns.map(([label, text]) => (
          <div key={label} className="grid content-start gap-1 text-xs">
            <span className="text-muted-foreground">{t(label)}</span>
            <div className="max-h-64 select-text overflow-y-auto whitespace-pre-wrap rounded-md bg-muted p-2">
              {text === null ? t('syncCompareNoValue') : readable(text) || t('syncCompareEmpty')}
            </div>
          </div>
        ))}
      </div>
    </div>
  );
}
