const WITHOUT_ZONE = /^\d{4}-\d{2}-\d{2}[ T]\d{2}:\d{2}(:\d{2}(\.\d+)?)?$/;

/**
 * Milliseconds of the first of these times that can be read. SQLite's own times (`2024-03-01 09:30:00`) name no zone
 * and are UTC.
 */
export function readStoredTime(...times: readonly unknown[]): number | undefined {
  for (const time of times) {
    if (typeof time !== 'string') continue;
    const ms = Date.parse(WITHOUT_ZONE.test(time) ? `${time.replace(' ', 'T')}Z` : time);
    // Ids hold no time before 1970.
    if (ms >= 0) return ms;
  }
  return undefined;
}
