/*
 * Draws a reset time as a text relative to the present moment, with the full localised date as its
 * tooltip.
 */
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { useNow } from '#renderer/kit/use-now.ts';
import { usageResetText } from '#shared/texts/durations.ts';

/** When the AI allowance is renewed. */
export function UsageResetCountdown({ resetAt, locale }: { resetAt: string; locale: string }) {
  const t = useTextLookup('common');
  const now = useNow();
  // Formatting an invalid date throws a RangeError, so `resetAt` has to be parsable.
  const date = new Intl.DateTimeFormat(locale, { dateStyle: 'full', timeStyle: 'short' });
  return (
    <time dateTime={resetAt} title={date.format(new Date(resetAt))} className="text-muted-foreground">
      {usageResetText(resetAt, now, t)}
    </time>
  );
}
