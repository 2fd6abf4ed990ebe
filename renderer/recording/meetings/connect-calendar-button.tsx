import { CalendarPlus } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useConnectCalendar } from './use-connect-calendar.ts';

/** Waits while the user is in the browser, and is there again when they come back without a calendar. */
export function ConnectCalendarButton({ source }: { source: 'home' | 'settings' }) {
  const { t } = useTranslation('layout');
  const { progress, connect } = useConnectCalendar(source);
  return (
    <Button size="sm" disabled={progress !== null} onClick={connect}>
      {progress ? <Spinner /> : <CalendarPlus aria-hidden />}
      {t(progress === 'inBrowser' ? 'calendar.syncWaiting' : 'calendar.syncButton')}
    </Button>
  );
}
