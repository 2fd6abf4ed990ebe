import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useReturnFromBrowser } from '#renderer/foundation/use-return-from-browser.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { dismissToast, showErrorToast } from '#renderer/kit/toast.tsx';

/** One for all that can fail with the calendar: the next try takes it away, and two screens that wait tell it once. */
export const CALENDAR_FAILURE = { id: 'calendar-failure' };

/** Sends the user to the browser to connect a calendar, after signing in where that is still to be done. */
export function useConnectCalendar(source: 'home' | 'settings'): {
  /** The browser has it now. */
  isConnecting: boolean;
  connect: () => void;
} {
  const { t } = useTranslation('layout');
  const { user, openLoginForm } = useUser();
  const [isConnecting, setConnecting] = useState(false);
  useEffect(
    () =>
      api.calendar.onConnectResult(({ success }) => {
        setConnecting(false);
        if (!success) showErrorToast(t('calendar.connectError'), CALENDAR_FAILURE);
      }),
    [t],
  );
  useReturnFromBrowser(isConnecting, async () => {
    const snapshot = await api.calendar.refresh().catch(() => null);
    if (!snapshot?.connected) setConnecting(false);
  });
  const connect = async () => {
    dismissToast(CALENDAR_FAILURE.id);
    setConnecting(true);
    const answer = await api.calendar.connect(source).catch((error) => {
      console.error('Failed to connect a calendar:', error);
      return { success: false, error: '' } as const;
    });
    // The browser has it now; the button waits for how it goes there.
    if (answer.success) return;
    setConnecting(false);
    if (answer.error === 'not_authenticated') openLoginForm(() => void connect());
    else showErrorToast(t('calendar.connectError'), CALENDAR_FAILURE);
  };
  return {
    isConnecting,
    connect: () => (user ? void connect() : openLoginForm(() => void connect())),
  };
}
