/*
 * Shows a card while a new version downloads and when it is ready to install. Everything comes
 * from the shared update state: the status picks between a progress bar and the restart and notes
 * buttons, and the card draws nothing in other states.
 */
import { X } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '#renderer/kit/button.tsx';
import { Progress } from '#renderer/kit/progress.tsx';
import { useAppUpdate } from './app-update-provider.tsx';
import { RestartButton } from './restart-button.tsx';

/** A new version comes, or waits for a restart. */
export function SidebarUpdateCard() {
  const { t } = useTranslation('common');
  const { state, isCardDismissed, dismissCard, openWhatsNew } = useAppUpdate();
  const { status, version, progressPercent } = state;
  const isReady = status === 'ready';
  // Compared with null because 0 percent is progress too. A download without a number yet shows no
  // card.
  const isDownloading = status === 'downloading' && progressPercent !== null;
  // A dismissal during the download also hides the card once the version is ready, since the
  // provider doesn't take it back.
  if (isCardDismissed || !(isReady || isDownloading)) return null;

  // The version may be missing in either state, so each has a title without it. The title also
  // names the section and the progress bar.
  const title = isReady
    ? version
      ? t('updateReadyTitle', { version })
      : t('updateReadyTitleNoVersion')
    : version
      ? t('updateDownloadingVersion', { version })
      : t('updateDownloading');
  return (
    <section aria-label={title} className="relative mb-1 grid gap-2 rounded-lg border bg-card p-3 text-sm">
      <p className="pr-6 font-medium leading-snug">{title}</p>
      <button
        type="button"
        aria-label={t('dismiss')}
        className="absolute top-2 right-2 grid size-6 place-items-center rounded-sm text-muted-foreground outline-none hover:bg-foreground/8 hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring"
        onClick={dismissCard}
      >
        <X className="size-3.5" aria-hidden />
      </button>
      {isReady ? (
        <>
          <p className="text-muted-foreground text-xs">{t('updateReadyDescription')}</p>
          <div className="flex flex-wrap gap-1.5">
            <RestartButton label={t('updateRestartNow')} />
            <Button size="sm" variant="ghost" onClick={openWhatsNew}>
              {t('updateWhatsNew')}
            </Button>
          </div>
        </>
      ) : (
        <Progress value={progressPercent ?? 0} label={title} />
      )}
    </section>
  );
}
