import { useTranslation } from 'react-i18next';
import { useNow } from '#renderer/kit/use-now.ts';
import { parseSqliteDatetime } from '#shared/texts/dates.ts';
import { formatRelative } from '#shared/texts/relative-time.ts';

/** How long ago a time of the store was; null for none that can be read. */
export function useRelativeTime(timestamp: string | null | undefined): string | null {
  const { t, i18n } = useTranslation('common');
  const now = useNow();
  const time = timestamp ? parseSqliteDatetime(timestamp).getTime() : Number.NaN;
  if (Number.isNaN(time)) return null;
  return formatRelative(time, { justNow: t('automationAgoNow'), locale: i18n.language, now });
}
