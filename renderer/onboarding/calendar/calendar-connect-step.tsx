/*
 * Offers to connect a calendar through the browser and follows how that goes.
 * `useCalendarConnection` holds the phase, and the step merely draws it. A click goes from `idle`
 * over `asking` to `inBrowser`; from there either the pushed result or a check on the user's
 * return decides between `connected` and `idle`. These sources may overlap, so later answers look
 * at the latest phase before they change it.
 */
import { CalendarPlus, CircleCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useReturnFromBrowser } from '#renderer/foundation/use-return-from-browser.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { answerInTime } from '../answer-in-time.ts';
import {
  StepBody,
  StepButtons,
  StepFooter,
  StepMainButton,
  StepNote,
  StepTitle,
} from '../stage/step-parts.tsx';
import { StepStage } from '../stage/step-stage.tsx';
import { CalendarPicture } from './calendar-picture.tsx';

/** Offers to connect a calendar, so that Orvo knows of meetings. */
export function CalendarConnectStep({ onComplete }: { onComplete(): void }) {
  const { t } = useTranslation('onboarding');
  const { phase, email, hasError, connect } = useCalendarConnection();
  // The main button works in `idle` only, so a second connection can't be started meanwhile, but
  // "later" can be clicked in any phase before `connected`.
  return (
    <>
      <StepStage size="full">
        <CalendarPicture />
      </StepStage>
      <StepTitle>{t('calendar.title')}</StepTitle>
      <StepBody>{t('calendar.body')}</StepBody>
      <StepFooter>
        {phase === 'connected' ? (
          <>
            <p role="status" className="mb-3 flex items-center justify-center gap-1.5 font-medium">
              <CircleCheck className="size-4 text-success" aria-hidden />
              {email ? t('calendar.connectedAs', { email }) : t('calendar.connected')}
            </p>
            <StepButtons>
              <StepMainButton key="next" onClick={() => onComplete()}>
                {t('calendar.next')}
              </StepMainButton>
            </StepButtons>
          </>
        ) : (
          <StepButtons>
            <Button variant="secondary" size="lg" onClick={() => onComplete()}>
              {t('later')}
            </Button>
            <StepMainButton disabled={phase !== 'idle'} onClick={connect}>
              {phase === 'idle' ? <CalendarPlus aria-hidden /> : <Spinner />}
              {t(phase === 'inBrowser' ? 'calendar.waiting' : 'calendar.connect')}
            </StepMainButton>
          </StepButtons>
        )}
        {hasError && (
          <StepNote className="text-destructive">
            <span role="alert">{t('calendar.error')}</span>
          </StepNote>
        )}
      </StepFooter>
    </>
  );
}

interface Connection {
  /** "asking" the cloud for the page that the browser then shows. */
  phase: 'idle' | 'asking' | 'inBrowser' | 'connected';
  /**
   * May be missing even when connected; the step then says so without an address.
   */
  email?: string;
  /**
   * Each change replaces the whole object, so a new try drops the old error by not mentioning it.
   */
  hasError?: boolean;
}

function useCalendarConnection() {
  const [connection, setConnection] = useState<Connection>({ phase: 'idle' });
  // Listens as long as the step is mounted and takes a result in any phase. What `onConnectResult`
  // returns is handed to React as the effect's cleanup.
  useEffect(
    () =>
      api.calendar.onConnectResult((result) =>
        setConnection(
          result.success ? { phase: 'connected', email: result.email } : { phase: 'idle', hasError: true },
        ),
      ),
    [],
  );
  // Whoever closes the browser's page comes back without a word of it.
  useReturnFromBrowser(connection.phase === 'inBrowser', async () => {
    // A failure or a timeout counts as not connected, and leads back to `idle` without an error
    // message.
    const calendar = await answerInTime(api.calendar.refresh()).catch(() => null);
    setConnection((latest) => {
      // The result may have been pushed while the refresh was under way; a stale answer must not
      // undo it.
      if (latest.phase !== 'inBrowser') return latest;
      return calendar?.connected ? { phase: 'connected', email: calendar.email } : { phase: 'idle' };
    });
  });
  const connect = async () => {
    setConnection({ phase: 'asking' });
    const answer = await api.calendar.connect('onboarding').catch((error) => {
      console.error('Failed to connect a calendar:', error);
      // Turns a rejected call into the same form as a refused one, so both are handled below.
      return { success: false };
    });
    setConnection((latest) => {
      if (latest.phase !== 'asking') return latest;
      // Success here means only that it goes on in the browser, not that a calendar is connected.
      return answer.success ? { phase: 'inBrowser' } : { phase: 'idle', hasError: true };
    });
  };
  return { ...connection, connect: () => void connect() };
}
