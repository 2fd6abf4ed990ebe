/*
 * Mirrors the core's update state into React and shares it, with the actions on it, through one
 * context. The provider subscribes to state events and then reads the state once; events win over
 * that read. Requests to check or install hand nothing back to the caller, so their outcome shows
 * when a new state arrives. The same state drives the notice after an update, which opens the
 * dialog, shows a toast or does nothing, and is marked in session storage.
 */
import {
  createContext,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import type { AppUpdateState } from '#bridge/contract/update.ts';
import { showToastWithAction } from '#renderer/kit/toast.tsx';

export interface AppUpdate {
  state: AppUpdateState;
  isCardDismissed: boolean;
  /** Until the window loads anew. */
  dismissCard(): void;
  /** Both answer at once: what comes of them changes the state. */
  checkForUpdates(): void;
  restartAndInstall(): void;
  openWhatsNew(): void;
  /** Other things that Orvo wants to show by itself wait for it. */
  isLaunchNoticeShowing: boolean;
}

const AppUpdateContext = createContext<AppUpdate | undefined>(undefined);

export function useAppUpdate(): AppUpdate {
  const context = useContext(AppUpdateContext);
  if (!context) throw new Error('useAppUpdate must be used within an AppUpdateProvider');
  return context;
}

/**
 * Stands until the first answer or event. Its null `justUpdatedFrom` keeps the launch notice from
 * acting on it.
 */
const IDLE: AppUpdateState = {
  status: 'idle',
  version: null,
  progressPercent: null,
  errorMessage: null,
  justUpdatedFrom: null,
};
/**
 * Session storage outlives a reload of the window, so a reload doesn't tell the same news again.
 */
const NOTICE_SHOWN_KEY = 'appUpdate.updatedToastShown';

/**
 * `lazy` wants a default export, so the named one is handed over as such.
 */
const WhatsNewDialog = lazy(async () => ({
  default: (await import('./whats-new-dialog.tsx')).WhatsNewDialog,
}));

/** What the core tells of new versions. */
export function AppUpdateProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(IDLE);
  const [isCardDismissed, setIsCardDismissed] = useState(false);
  const [isWhatsNewOpen, setIsWhatsNewOpen] = useState(false);
  // Stays true after the first opening: the dialog's code isn't loaded before it is wanted, and a
  // closed dialog stays mounted with the notes it has read.
  const [hasOpened, setHasOpened] = useState(false);
  // Starts as false, so that `isLaunchNoticeShowing` is true from the first render and nothing
  // slips in before the decision.
  const [isNoticeDecided, setIsNoticeDecided] = useState(false);
  const openWhatsNew = useCallback(() => {
    setHasOpened(true);
    setIsWhatsNewOpen(true);
  }, []);
  const decideNotice = useCallback(() => setIsNoticeDecided(true), []);

  useEffect(() => {
    let hasNewer = false;
    // Subscribed before the read below, or a change between the two would be lost.
    const stop = api.update.onStateChanged((next) => {
      hasNewer = true;
      setState(next);
    });
    api.update
      .getState()
      .then((first) => {
        if (!first.justUpdatedFrom) decideNotice();
        // If "downloading" is reported while the read is under way, a late "idle" must not replace
        // it.
        if (!hasNewer) setState(first);
      })
      .catch((error) => {
        console.error('[AppUpdate] Could not read the state of updates:', error);
        decideNotice();
      });
    return () => {
      // Also keeps an answer that comes after the cleanup from setting the state.
      hasNewer = true;
      stop();
    };
  }, [decideNotice]);
  useLaunchNotice(state, openWhatsNew, decideNotice);

  const context = useMemo<AppUpdate>(
    () => ({
      state,
      isCardDismissed,
      dismissCard: () => setIsCardDismissed(true),
      checkForUpdates: () => ask(api.update.check()),
      restartAndInstall: () => ask(api.update.restartAndInstall()),
      openWhatsNew,
      isLaunchNoticeShowing: !isNoticeDecided || isWhatsNewOpen,
    }),
    [state, isCardDismissed, openWhatsNew, isNoticeDecided, isWhatsNewOpen],
  );
  return (
    <AppUpdateContext.Provider value={context}>
      {children}
      {hasOpened && (
        <Suspense fallback={null}>
          <WhatsNewDialog open={isWhatsNewOpen} onOpenChange={setIsWhatsNewOpen} />
        </Suspense>
      )}
    </AppUpdateContext.Provider>
  );
}

/** Its answer may be older than the latest event. */
function ask(request: Promise<unknown>): void {
  request.catch((error) => console.error('[AppUpdate] The core refused:', error));
}

/** Tells once after an update what is new, unless the next one is coming already. */
function useLaunchNotice(state: AppUpdateState, openWhatsNew: () => void, decide: () => void): void {
  const { t } = useTranslation('common');
  const { justUpdatedFrom, status } = state;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another language is no reason to tell it again
  useEffect(() => {
    // A check may still turn into a download. Nothing is decided yet, and the effect runs again
    // when the status changes.
    if (!justUpdatedFrom || status === 'checking') return;
    // This call also sets the mark, so it must come after the wait for the check. A later change
    // of status then ends here instead of telling the news twice.
    if (wasNoticeShown()) return decide();
    if (status === 'downloading' || status === 'ready') return decide();
    Promise.all([api.app.getVersion(), api.update.getReleaseNotes()])
      .then(([version, notes]) => {
        // The dialog opens by itself if there are notes for the running version; otherwise a toast
        // offers it. It is opened before `finally` decides, so `isLaunchNoticeShowing` doesn't
        // drop to false in between.
        if (notes.some((entry) => entry.version === version)) return openWhatsNew();
        showToastWithAction(t('updatedToVersion', { version }), t('updateWhatsNew'), openWhatsNew, {
          duration: 8000,
        });
      })
      .catch((error) => console.error('[AppUpdate] Could not tell what is new:', error))
      .finally(decide);
  }, [justUpdatedFrom, status]);
}

/** Notes that it is shown now. */
function wasNoticeShown(): boolean {
  try {
    if (sessionStorage.getItem(NOTICE_SHOWN_KEY) !== null) return true;
    sessionStorage.setItem(NOTICE_SHOWN_KEY, '1');
  } catch (error) {
    // Without storage the answer is false: the news may be told again rather than not at all.
    console.warn('[AppUpdate] No storage for what was told:', error);
  }
  return false;
}
