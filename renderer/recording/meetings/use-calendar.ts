import { useSyncExternalStore } from 'react';
import { api } from '#bridge/client/window.ts';
import type { CalendarSnapshot } from '#shared/calendar/calendar-snapshot.ts';

/**
 * What the window was told last, so that a screen that is opened again has its meetings at once. Followed for good: the
 * core empties it when another account comes on screen.
 */
let latest: CalendarSnapshot | undefined;
let isFollowed = false;
const listeners = new Set<() => void>();

function take(snapshot: CalendarSnapshot): void {
  latest = snapshot;
  for (const tell of listeners) tell();
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  if (!isFollowed) api.calendar.onUpdated(take);
  isFollowed = true;
  const held = latest;
  api.calendar
    .getSnapshot()
    .then((now) => {
      // What came meanwhile is newer.
      if (latest === held) take(now);
    })
    .catch((error) => console.error('Failed to load calendar snapshot:', error));
  return () => listeners.delete(listener);
}

const subscribeToNothing = () => () => {};

/** The user's meetings as they are known, followed while `enabled`. */
export function useCalendar(enabled = true): CalendarSnapshot | undefined {
  return useSyncExternalStore(enabled ? subscribe : subscribeToNothing, () => (enabled ? latest : undefined));
}
