/*
 * Draws the time left until the reset as text, with the full date in the tooltip, and takes a new
 * clock reading every minute so that the text keeps up.
 */
import { useEffect, useState } from 'react';
import { usageResetText } from '#shared/texts/durations.ts';
import { useTextLookup } from '../use-text-lookup.ts';

/** When the AI allowance is renewed. */
export function UsageResetCountdown({ resetAt, locale }: { resetAt: string; locale: string }) {
  const t = useTextLookup('common');
  // Passed uncalled, so that later renders do not read the clock.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 60_000);
    return () => clearInterval(timer);
  }, []);

  const date = new Intl.DateTimeFormat(locale, { dateStyle: 'full', timeStyle: 'short' });
  return (
    <time dateTime={resetAt} title={date.format(new Date(resetAt))} className="text-muted-foreground">
      {usageResetText(resetAt, now, t)}
    </time>
  );
}
