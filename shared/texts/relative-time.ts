const MINUTE_MS = 60_000;

/**
 * How long ago something changed, as short as the language allows: minutes, hours, or days, and the date from a week
 * on. Anything under a minute, in the future, or without a readable time shows `justNow`.
 */
export function formatRelative(
  timeMs: number,
  { justNow, locale, now = Date.now() }: { justNow: string; locale: string; now?: number },
): string {
  const minutes = Math.floor((now - timeMs) / MINUTE_MS);
  if (Number.isNaN(minutes) || minutes < 1) return justNow;

  const relative = new Intl.RelativeTimeFormat(locale, { style: 'narrow', numeric: 'always' });
  if (minutes < 60) return relative.format(-minutes, 'minute');
  const hours = Math.floor(minutes / 60);
  if (hours < 24) return relative.format(-hours, 'hour');
  const days = Math.floor(hours / 24);
  if (days < 7) return relative.format(-days, 'day');
  return new Date(timeMs).toLocaleDateString(locale);
}
