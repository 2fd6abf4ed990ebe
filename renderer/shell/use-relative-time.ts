import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatRelative } from '#shared/texts/relative-time.ts';

const REFRESH_MS = 60_000;

/** How long ago a time of the store was ("2026-03-04 05:06:07", UTC); null for none that can be read. */
export function useRelativeTime(timestamp: string | null | undefined): string | null {
  const { t, i18n } = useTranslation('common');
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!timestamp) return;
    const timer = setInterval(() => setNow(Date.now()), REFRESH_MS);
    return () => clearInterval(timer);
  }, [timestamp]);
  const time = Date.parse(`${timestamp?.replace(' ', 'T').replace(/Z$/, '')}Z`);
  if (Number.isNaN(time)) return null;
  return formatRelative(time, {
    justNow: t('automationAgoNow'),
    locale: i18n.language,
    now: Math.max(now, time),
  });
}
