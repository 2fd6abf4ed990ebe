import { useTranslation } from 'react-i18next';

/** "28% left". */
export function UsageRemaining({ percentage, isFree }: { percentage: number | null; isFree: boolean }) {
  const { t } = useTranslation('common');
  if (!isFree) return t('unlimited');
  if (percentage === null) return t('usageUnavailable');
  // A hair below a whole number is that number.
  const whole = Math.floor(percentage + 100 * Number.EPSILON);
  if (percentage > 0 && whole === 0) return t('usageLessThanOneRemaining');
  return t('usageRemaining', { percentage: whole });
}
