import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { CalendarSnapshot } from '#shared/calendar/calendar-snapshot.ts';

/** The user's meetings as they are known, followed while `enabled`. */
export function useCalendar(enabled = true): CalendarSnapshot | undefined {
  const [snapshot, setSnapshot] = useState<CalendarSnapshot>();
  useEffect(() => {
    if (!enabled) return;
    let isGone = false;
    const stop = api.calendar.onUpdated(setSnapshot);
    api.calendar
      .getSnapshot()
      .then((first) => {
        // What came meanwhile is newer.
        if (!isGone) setSnapshot((held) => held ?? first);
      })
      .catch((error) => console.error('Failed to load calendar snapshot:', error));
    return () => {
      isGone = true;
      stop();
    };
  }, [enabled]);
  return snapshot;
}
