import type { TextLookup } from './text-lookup.ts';

const MINUTE_MS = 60_000;
const DAY_MS = 24 * 60 * MINUTE_MS;

export type ResetCountdown =
  'soon' | { days: number; hours: number } | { hours: number; minutes: number } | { minutes: number };

/** How long until the allowance is renewed, in its two largest units. */
export function resetCountdown(resetAt: string, now: number): ResetCountdown {
  const total = Math.floor((Date.parse(resetAt) - now) / MINUTE_MS);
  if (!(total >= 1)) return 'soon';
  const days = Math.floor(total / 1440);
  const hours = Math.floor((total % 1440) / 60);
  const minutes = total % 60;
  if (days > 0) return { days, hours };
  return hours > 0 ? { hours, minutes } : { minutes };
}

export function usageResetText(resetAt: string, now: number, t: TextLookup): string {
  const left = resetCountdown(resetAt, now);
  if (left === 'soon') return t('usageResetsSoon');
  if ('days' in left) return t('usageResetsIn', { duration: t('usageDurationDaysHours', left) });
  const key = 'hours' in left ? 'usageDurationHoursMinutes' : 'usageDurationMinutes';
  return t('usageResetsIn', { duration: t(key, left) });
}

/** How long an automation or an answer took; never nothing. */
export function workDurationText(lengthSeconds: number, t: TextLookup): string {
  const s = Math.max(1, Math.round(lengthSeconds));
  return s < 60
    ? t('automationSeconds', { s })
    : t('automationMinutesSeconds', { m: Math.floor(s / 60), s: s % 60 });
}

/** How long ago an automation ran. */
export function ago(time: string, t: TextLookup, now: number = Date.now()): string {
  const minutes = Math.max(0, Math.round((now - Date.parse(time)) / MINUTE_MS));
  if (minutes < 1) return t('automationAgoNow');
  if (minutes < 60) return t('automationAgoMinutes', { n: minutes });
  if (minutes < 1440) return t('automationAgoHours', { n: Math.round(minutes / 60) });
  return t('automationAgoDays', { n: Math.round(minutes / 1440) });
}

/** Days until a deleted note is gone for good: the last day still counts as one. */
export function trashDaysLeft(expiresAt: string, now: number = Date.now()): number {
  return Math.max(1, Math.ceil((Date.parse(expiresAt) - now) / DAY_MS));
}
