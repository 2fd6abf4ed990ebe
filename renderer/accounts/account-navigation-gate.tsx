import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import { NavigationContext, useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { AccountDataScope } from '#renderer/foundation/reads/account-data.ts';
import { Button } from '#renderer/kit/button.tsx';
import { showStillCopy } from '#renderer/kit/still-copy.ts';
import { accountSwitchErrorText } from '#shared/accounts/account-errors.ts';

/** A part of the screen whose content has to be there before the screen shows. */
export type ScreenPart = 'main' | 'sidebar';

export const ScreenReadyContext = createContext<(part?: ScreenPart) => void>(() => {});

/** Called by a part of the screen once it is drawn for the account. */
export const useRevealScreen = () => useContext(ScreenReadyContext);

/** Compared by identity: asking again for the same account is another request. */
interface Request {
  readonly accountId: string | null;
  readonly retry: number;
}

export interface AccountNavigationGateProps {
  children: ReactNode;
  /** The one that the core has selected: for places that name no account. */
  fallbackAccountId: string | null;
  isSessionLoading?: boolean;
  accounts?: { select(accountId: string | null): Promise<void> };
  /** Until both parts of the screen have called `useRevealScreen`. */
  waitForContent?: boolean;
}

const PROGRESS_AFTER_MS = 250;
/** A window in the background draws no frames. */
const REVEAL_AFTER_MS = 100;

/**
 * Between two accounts: the new one's screen is built only once the core has selected it, behind a still picture of the
 * old one. No screen ever meets another account's place or notes.
 */
export function AccountNavigationGate({
  children,
  fallbackAccountId,
  isSessionLoading = false,
  accounts = api.accounts,
  waitForContent = false,
}: AccountNavigationGateProps) {
  const navigation = useNavigation();
  const { currentLocation } = navigation;
  const [retry, setRetry] = useState(0);
  const accountId = currentLocation.accountId === undefined ? fallbackAccountId : currentLocation.accountId;
  const request = useMemo<Request>(() => ({ accountId, retry }), [accountId, retry]);
  const selected = useRef(fallbackAccountId);
  selected.current = fallbackAccountId;

  // At the start there is mostly nothing to ask of the core, and the first frame has the screen.
  const [ready, setReady] = useState(isSessionLoading || accountId !== fallbackAccountId ? null : request);
  const [failure, setFailure] = useState<{ request: Request; message: string } | null>(null);
  const [isCovered, setIsCovered] = useState(false);
  const content = useRef<HTMLDivElement>(null);
  const cover = useRef<HTMLDivElement>(null);
  const active = useRef(request);
  const reported = useRef(new Set<ScreenPart>());
  const cancelReveal = useRef(() => {});
  /** The core gets one selection at a time, in order. */
  const selections = useRef<Promise<void>>(Promise.resolve());

  // biome-ignore lint/correctness/useExhaustiveDependencies: `ready` is looked at once, when the request is new
  useLayoutEffect(() => {
    let isSuperseded = false;
    active.current = request;
    reported.current.clear();
    cancelReveal.current();
    if (ready && ready !== request) {
      if (content.current && cover.current?.childElementCount === 0) {
        showStillCopy(content.current, cover.current, leaveOutWhatLives);
        setIsCovered(true);
      }
      setReady(null);
    }
    const select = async () => {
      if (isSuperseded) return;
      try {
        if (request.accountId !== selected.current) {
          await accounts.select(request.accountId);
          // The next request may come before this one's change has been drawn.
          selected.current = request.accountId;
        }
        if (!isSuperseded) setReady(request);
      } catch (error) {
        if (isSuperseded) return;
        console.error('[Accounts] The account could not be shown:', error);
        setFailure({ request, message: String(error) });
      }
    };
    if (!isSessionLoading) selections.current = selections.current.then(select);
    return () => {
      isSuperseded = true;
      cancelReveal.current();
    };
  }, [request, isSessionLoading, accounts]);

  const reveal = useCallback(
    (part?: ScreenPart) => {
      if (!ready || active.current !== ready) return;
      if (part) reported.current.add(part);
      if (waitForContent && reported.current.size < 2) return;
      cancelReveal.current();
      const finish = () => {
        cancelReveal.current();
        if (active.current === ready) setIsCovered(false);
      };
      // The frame after the next shows what has just been drawn.
      let frame = requestAnimationFrame(() => {
        frame = requestAnimationFrame(finish);
      });
      const timer = setTimeout(finish, REVEAL_AFTER_MS);
      cancelReveal.current = () => {
        cancelAnimationFrame(frame);
        clearTimeout(timer);
      };
    },
    [ready, waitForContent],
  );

  const isReady = ready === request;
  useEffect(() => {
    if (isReady && !waitForContent) reveal();
  }, [isReady, waitForContent, reveal]);
  useEffect(() => {
    if (isReady && !isCovered) cover.current?.replaceChildren();
  }, [isReady, isCovered]);

  const lastReadyLocation = useRef<NavigationLocation>(currentLocation);
  const location = isReady ? currentLocation : lastReadyLocation.current;
  useLayoutEffect(() => {
    if (isReady) lastReadyLocation.current = currentLocation;
  }, [isReady, currentLocation]);
  const navigationInside = useMemo(
    () => ({ ...navigation, currentLocation: location }),
    [navigation, location],
  );

  // Whoever has come here by going back was in a later place, and may have a recording there that keeps the account.
  const wayBack =
    location !== currentLocation
      ? () => navigation.navigate({ accountId: fallbackAccountId, ...location })
      : navigation.canGoBack && navigation.goBack;
  const isBusy = !isReady || isSessionLoading || isCovered;
  const hasFailed = failure?.request === request;
  return (
    <div className="relative h-full" aria-busy={isBusy}>
      {ready && (
        <div ref={content} className="h-full" inert={isBusy} aria-hidden={isBusy}>
          <NavigationContext.Provider value={navigationInside}>
            <AccountDataScope.Provider value={ready.accountId}>
              <ScreenReadyContext.Provider value={reveal}>{children}</ScreenReadyContext.Provider>
            </AccountDataScope.Provider>
          </NavigationContext.Provider>
        </div>
      )}
      <div
        ref={cover}
        inert
        aria-hidden
        className={`pointer-events-none absolute inset-0 z-40 ${isCovered ? 'bg-background' : ''}`}
      />
      {hasFailed ? (
        <SelectionFailure
          message={failure.message}
          onRetry={() => setRetry(retry + 1)}
          {...(wayBack && { onBack: wayBack })}
        />
      ) : (
        isBusy && <Progress />
      )}
    </div>
  );
}

/** What plays, runs or is found by its id must not be there twice. */
function leaveOutWhatLives(picture: HTMLElement): void {
  for (const element of picture.querySelectorAll('script, iframe, webview, audio, video')) element.remove();
  for (const element of [picture, ...picture.querySelectorAll('[id]')]) element.removeAttribute('id');
}

/** Only when it takes long enough to be noticed. */
function Progress() {
  const { t } = useTranslation('common');
  const [isShown, setIsShown] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsShown(true), PROGRESS_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isShown) return null;
  return (
    <p
      role="status"
      className="absolute bottom-6 left-1/2 z-50 -translate-x-1/2 rounded-md bg-popover px-3 py-1.5 text-popover-foreground text-sm shadow-overlay"
    >
      {t('loading')}
    </p>
  );
}

function SelectionFailure({
  message,
  onRetry,
  onBack,
}: {
  message: string;
  onRetry: () => void;
  onBack?: () => void;
}) {
  const t = useTextLookup('sidebar');
  const { t: tLayout } = useTranslation('layout');
  return (
    <div className="absolute inset-0 z-50 grid place-content-center bg-background/80 p-8">
      <div className="grid justify-items-center gap-4 rounded-xl bg-popover p-6 text-popover-foreground shadow-overlay">
        <p role="alert" className="font-medium">
          {accountSwitchErrorText(message, t)}
        </p>
        <div className="flex gap-2">
          {onBack && (
            <Button variant="outline" onClick={onBack}>
              {tLayout('goBack')}
            </Button>
          )}
          <Button onClick={onRetry}>{t('accounts.retry')}</Button>
        </div>
      </div>
    </div>
  );
}
