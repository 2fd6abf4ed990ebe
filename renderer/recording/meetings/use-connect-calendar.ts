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
  /** "asking" the cloud for the page; then the browser has it. */
  progress: 'asking' | 'inBrowser' | null;
  connect: () => void;
} {
  const { t } = useTranslation('layout');
  const { user, openLoginForm } = useUser();
  const [progress, setProgress] = useState<'asking' | 'inBrowser' | null>(null);
  useEffect(
    () =>
      api.calendar.onConnectResult(({ success }) => {
        setProgress(null);
        if (!success) showErrorToast(t('calendar.connectError'), CALENDAR_FAILURE);
      }),
    [t],
  );
  useReturnFromBrowser(progress !== null, async () => {
    const snapshot = await api.calendar.refresh().catch(() => null);
    if (!snapshot?.connected) setProgress(null);
  });
  const connect = async () => {
    dismissToast(CALENDAR_FAILURE.id);
    setProgress('asking');
    const answer = await api.calendar.connect(source).catch((error) => {
      console.error('Failed to connect a calendar:', error);
      return { success: false, error: '' } as const;
    });
    setProgress(answer.success ? 'inBrowser' : null);
    if (answer.success) return;
    if (answer.error === 'not_authenticated') openLoginForm(() => void connect());
    else showErrorToast(t('calendar.connectError'), CALENDAR_FAILURE);
  };
  return {
    progress,
    connect: () => (user ? void connect() : openLoginForm(() => void connect())),
  };
}
