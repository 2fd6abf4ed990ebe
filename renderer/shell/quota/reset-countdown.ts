export type ResetCountdown =
  'soon' | { days: number; hours: number } | { hours: number; minutes: number } | { minutes: number };

/** How long until the allowance is renewed, in its two largest units. */
export function resetCountdown(resetAt: string, now: number): ResetCountdown {
  const total = Math.floor((Date.parse(resetAt) - now) / 60_000);
  if (!(total >= 1)) return 'soon';
  const days = Math.floor(total / 1440);
  const hours = Math.floor((total % 1440) / 60);
  const minutes = total % 60;
  if (days > 0) return { days, hours };
  return hours > 0 ? { hours, minutes } : { minutes };
}
