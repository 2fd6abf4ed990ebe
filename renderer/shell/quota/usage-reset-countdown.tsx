import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { resetCountdown } from './reset-countdown.ts';

/** When the AI allowance is renewed. */
export function UsageResetCountdown({ resetAt, locale }: { resetAt: string; locale: string }) {
  const { t } = useTranslation('common');
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 60_000);
    return () => clearInterval(timer);
  }, []);

  const left = resetCountdown(resetAt, now);
  const duration = () => {
    if (left === 'soon') return '';
    if ('days' in left) return t('usageDurationDaysHours', left);
    return 'hours' in left ? t('usageDurationHoursMinutes', left) : t('usageDurationMinutes', left);
  };
  const date = new Intl.DateTimeFormat(locale, { dateStyle: 'full', timeStyle: 'short' });
  return (
    <time dateTime={resetAt} title={date.format(new Date(resetAt))} className="text-muted-foreground">
      {left === 'soon' ? t('usageResetsSoon') : t('usageResetsIn', { duration: duration() })}
    </time>
  );
}
