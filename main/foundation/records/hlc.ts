/**
 * Revision stamps: `2025-03-04T05:06:07.089Z-0003`, a UTC time and a counter for edits within one millisecond.
 * Every part has a fixed width, so comparing stamps as text, here and in SQL, is comparing them in time.
 */

const STAMP = /^(\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}\.\d{3}Z)-(\d{4})$/;
const HIGHEST_SEQUENCE = 9999;

/** `sequence` is 0 to 9999. */
export function createDesktopSyncHlc(date: Date = new Date(), sequence = 0): string {
  return `${date.toISOString()}-${String(sequence).padStart(4, '0')}`;
}

/** The smallest stamp above the given one; a text that is no stamp is followed by the current time. */
export function nextDesktopSyncHlc(stamp: string): string {
  const [, time, counter] = STAMP.exec(stamp) ?? [];
  const date = new Date(time ?? '');
  // A date that doesn't exist (31 February) either fails to parse or comes back as another day.
  if (Number.isNaN(date.getTime()) || date.toISOString() !== time) return createDesktopSyncHlc();

  const sequence = Number(counter);
  if (sequence < HIGHEST_SEQUENCE) return createDesktopSyncHlc(date, sequence + 1);
  return createDesktopSyncHlc(new Date(date.getTime() + 1));
}
