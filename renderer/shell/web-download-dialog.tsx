/*
 * Offers the desktop program in a dialog when the page runs on the web and something asks for the
 * download. The page's start record supplies the download, and `useDownloadUrl` may swap its
 * address once the browser has told the processor. The dialog has two faces, the offer and the
 * word that the download has started. A new request goes back to the first.
 */
import { ArrowDown } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import {
  onAppDownloadRequest,
  startAppDownload,
  type WebDownload,
  webBootstrap,
  webDownloadPage,
} from '#renderer/foundation/web-build.ts';
import { Button } from '#renderer/kit/button.tsx';
import { Dialog, DialogContent, DialogDescription, DialogTitle } from '#renderer/kit/dialog.tsx';

interface HighEntropyNavigator {
  userAgentData?: { getHighEntropyValues(hints: string[]): Promise<{ architecture?: string }> };
}

/** On a Mac the one for its processor, as far as the browser tells. */
export function useDownloadUrl(download: WebDownload | undefined): string | undefined {
  const [url, setUrl] = useState(download?.url);
  useEffect(() => {
    // Set first, so that a changed download doesn't keep the address found for the one before.
    setUrl(download?.url);
    if (download?.platform !== 'macos' || !download.macIntelUrl) return;
    let isGone = false;
    // A browser without `userAgentData` skips the whole chain, and a refused answer is swallowed;
    // the general address stays in both cases.
    (navigator as HighEntropyNavigator).userAgentData
      ?.getHighEntropyValues(['architecture'])
      .then(({ architecture }) => {
        // The answer may come after the download has changed or the component has left, and would
        // then set an old address. Any architecture but 'x86', or none, changes nothing.
        if (!isGone && architecture === 'x86') setUrl(download.macIntelUrl);
      })
      .catch(() => {});
    return () => {
      isGone = true;
    };
  }, [download]);
  return url;
}

/** Where the web build ends, it offers the desktop program. */
export function WebDownloadDialog() {
  const { t } = useTranslation('modal');
  const [isOpen, setIsOpen] = useState(false);
  const [isStarted, setIsStarted] = useState(false);
  const web = webBootstrap();
  const download = web?.download;
  const url = useDownloadUrl(download);
  useEffect(
    () =>
      onAppDownloadRequest(() => {
        // Closing leaves this set, so without the reset a second request would open on the started
        // face.
        setIsStarted(false);
        setIsOpen(true);
      }),
    [],
  );
  // Stands after the hooks, so that they run in the same order whether or not something is drawn.
  if (!web || !download || !url) return null;

  const isMac = download.platform === 'macos';
  const start = () => {
    // The retry link comes here too and starts the same download again.
    startAppDownload({ platform: download.platform, url }, web.locale ?? 'en');
    setIsStarted(true);
  };
  // Shared by both faces; it only closes the dialog.
  const stay = (
    <Button variant="outline" className="w-full" onClick={() => setIsOpen(false)}>
      {t('webOfferContinue')}
    </Button>
  );
  // The started face has no DialogDescription, so `aria-describedby` is passed as undefined there.
  return (
    <Dialog open={isOpen} onOpenChange={setIsOpen}>
      <DialogContent
        showCloseButton={false}
        className="max-w-[380px] justify-items-center text-center"
        {...(isStarted && { 'aria-describedby': undefined })}
      >
        {isStarted ? (
          <>
            <span className="grid size-12 place-items-center rounded-full bg-primary/12 text-primary">
              <ArrowDown aria-hidden />
            </span>
            <DialogTitle>{t('webDownloadStartedTitle')}</DialogTitle>
            {stay}
            <p className="text-muted-foreground text-xs">
              {t('webDownloadRetryPrompt')}{' '}
              <Button variant="link" className="h-auto p-0 text-xs" onClick={start}>
                {t('webDownloadRetry')}
              </Button>
            </p>
          </>
        ) : (
          <>
            <img src="/icon.svg" alt="" className="size-12" />
            <div className="grid gap-1.5">
              <DialogTitle>{t('webAppTitle')}</DialogTitle>
              <DialogDescription>{t('webAppBody')}</DialogDescription>
            </div>
            <div className="grid w-full gap-2">
              <Button className="w-full" onClick={start}>
                <ArrowDown aria-hidden />
                {t(isMac ? 'webDownloadMac' : 'webDownloadWindows')}
              </Button>
              {stay}
            </div>
            <p className="text-muted-foreground text-xs">
              {t(isMac ? 'webRequirementMac' : 'webRequirementWindows')}
              {' · '}
              <a
                href={webDownloadPage(web)}
                target="_blank"
                rel="noreferrer"
                className="underline underline-offset-2 hover:text-foreground"
              >
                {t('webDownloadMore')}
              </a>
            </p>
          </>
        )}
      </DialogContent>
    </Dialog>
  );
}
