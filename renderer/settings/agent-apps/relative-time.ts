/** How long ago something was, in words: at least a minute, also where clocks disagree. */
export function relativeTime(at: number, language: string): string {
  const words = new Intl.RelativeTimeFormat(language, { numeric: 'auto' });
  const minutes = Math.round((at - Date.now()) / 60_000);
  if (minutes > -60) return words.format(Math.min(minutes, -1), 'minute');
  const hours = Math.round(minutes / 60);
  if (hours > -24) return words.format(hours, 'hour');
  return words.format(Math.round(hours / 24), 'day');
}
