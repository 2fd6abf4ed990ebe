import { api } from '#bridge/client/window.ts';
import type { EventProperties } from '#bridge/contract/analytics.ts';

/** Never fails and needn't be waited for: an event can't turn what it tells about into an error. */
export async function trackProductEvent(eventName: string, properties?: EventProperties): Promise<void> {
  try {
    await api.analytics.trackCustomEvent(eventName, properties);
  } catch (error) {
    console.error(`Failed to track ${eventName}:`, error);
  }
}

/** The same, for what tells of the program and not of the user's work. */
export const trackDesktopEvent = trackProductEvent;

/** The property that tells which note an event belongs to, if any. */
export function noteProperty(noteId: string | null): Record<string, string> {
  return noteId === null ? {} : { note_id: noteId };
}
