import { useEffect, useState } from 'react';
import { api } from '#bridge/client/window.ts';
import type { CalendarSnapshot } from '#shared/calendar/calendar-snapshot.ts';

/** The user's meetings as they are known, followed while `enabled`. */
export function useCalendar(enabled: boolean): CalendarSnapshot | undefined {
  const [snapshot, setSnapshot] = useState<CalendarSnapshot>();
  useEffect(() => {
    if (!enabled) return;
    let isOld = false;
    const stop = api.calendar.onUpdated((latest) => {
      isOld = true;
      setSnapshot(latest);
    });
    api.calendar
      .getSnapshot()
      .then((first) => {
        if (!isOld) setSnapshot(first);
      })
      .catch((error) => console.error('Failed to load calendar snapshot:', error));
    return () => {
      isOld = true;
      stop();
    };
  }, [enabled]);
  return snapshot;
}
