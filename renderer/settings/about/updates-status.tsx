/*
 * Turns the shared update state into one line of icon, text and, where there is something to do, a
 * button. That state doesn't tell who asked for a check, so `question` remembers whether this
 * component did. Only after its own request has gone through `checking` does the resting state say
 * that the app is up to date.
 */
import { Check, CircleAlert } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Spinner } from '#renderer/kit/spinner.tsx';
import { useAppUpdate } from '#renderer/updates/app-update-provider.tsx';
import { RestartButton } from '#renderer/updates/restart-button.tsx';

/** Whether there is a newer version, and the way to it. */
export function UpdatesStatus() {
  const { t } = useTranslation('common');
  const { state, checkForUpdates } = useAppUpdate();
  const { status, version, progressPercent } = state;
  // Only what the user has asked for here, and somebody has looked up, is an answer.
  const [question, setQuestion] = useState<'none' | 'asked' | 'looked up'>('none');
  // A click takes it from `none` to `asked`, and the status `checking` from there to `looked up`.
  // A check that began without a click here leaves it at `none`, so no result is claimed for it.
  useEffect(() => {
    if (status === 'checking') setQuestion((latest) => (latest === 'none' ? latest : 'looked up'));
  }, [status]);
  const check = () => {
    // Set before the check starts, so that the effect already finds the request when the status
    // changes.
    setQuestion('asked');
    checkForUpdates();
  };

  switch (status) {
    case 'checking':
      return <Line icon={<Spinner className="size-3.5" />}>{t('updateChecking')}</Line>;
    case 'downloading':
      // Null means that no progress is known, while 0 is shown as a number. For example, 41.6
      // becomes 42 percent.
      return (
        <Line icon={<Spinner className="size-3.5" />}>
          {progressPercent === null
            ? t('updateDownloading')
            : t('updateDownloadingPercent', { percent: Math.round(progressPercent) })}
        </Line>
      );
    case 'ready':
      return (
        <Line className="text-primary" control={<RestartButton label={t('updateRestartToUpdate')} />}>
          {version ? t('updateReadyStatus', { version }) : t('updateReadyTitleNoVersion')}
        </Line>
      );
    case 'error':
      return (
        <Line
          className="text-destructive"
          icon={<CircleAlert aria-hidden className="size-3.5" />}
          control={
            <Button variant="outline" size="sm" onClick={check}>
              {t('updateTryAgain')}
            </Button>
          }
        >
          {t('updateCheckFailed')}
        </Line>
      );
    // Any other status rests here. Between the click and `checking` there is no text yet, only the
    // button.
    default:
      return (
        <Line
          icon={question === 'looked up' && <Check aria-hidden className="size-3.5" />}
          control={
            <Button variant="outline" size="sm" onClick={check}>
              {t('updateCheckForUpdates')}
            </Button>
          }
        >
          {question === 'looked up' && t('updateUpToDate')}
        </Line>
      );
  }
}

/**
 * Every status renders this same component in the same place, so the status region stays in the
 * page while its text changes, which screen readers need to announce it. The button stands outside
 * that region.
 */
function Line({
  icon,
  control,
  className = 'text-muted-foreground',
  children,
}: {
  icon?: ReactNode;
  control?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div className="flex items-center gap-3 text-xs">
      <span role="status" className={`flex items-center gap-1.5 ${className}`}>
        {icon}
        {children}
      </span>
      {control}
    </div>
  );
}
