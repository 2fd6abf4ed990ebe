/*
 * Decides whether the banner about microphone modes is on screen and remembers in localStorage
 * that the user has dismissed it. A request goes through tryShowBanner, which raises shouldShow,
 * and confirming calls dismissBanner, which lowers it and blocks later requests. The provider
 * shares this state through a context, and the wrapper reads it and draws the banner, whose code
 * is loaded only when it is first drawn. The wrapper has to stand beneath the provider, or its
 * context hook throws.
 */
import {
  createContext,
  lazy,
  type ReactNode,
  Suspense,
  useCallback,
  useContext,
  useMemo,
  useState,
} from 'react';
import { bootstrap } from '#bridge/client/window.ts';

/**
 * React's lazy wants a module with a default export, so the named one is wrapped as such.
 */
const MicModeBanner = lazy(async () => ({
  default: (await import('./mic-mode-banner.tsx')).MicModeBanner,
}));

const SHOWN_KEY = 'mic-mode-banner-shown';

interface MicModeBannerState {
  shouldShow: boolean;
  /** Only where the system has microphone modes, until the user has put it away once. */
  tryShowBanner(): void;
  dismissBanner(): void;
}

export const MicModeBannerContext = createContext<MicModeBannerState | undefined>(undefined);

export function useMicModeBannerContext(): MicModeBannerState {
  const context = useContext(MicModeBannerContext);
  if (!context) throw new Error('useMicModeBannerContext must be used within a MicModeBannerProvider');
  return context;
}

export function useMicModeBanner(): MicModeBannerState & { hasBeenShown: boolean } {
  const [shouldShow, setShouldShow] = useState(false);
  // Read once per mount. Anything but the exact text 'true', a missing key included, counts as not
  // yet shown.
  const [hasBeenShown, setHasBeenShown] = useState(() => localStorage.getItem(SHOWN_KEY) === 'true');
  const tryShowBanner = useCallback(() => {
    if (!hasBeenShown && bootstrap.platform === 'darwin') setShouldShow(true);
  }, [hasBeenShown]);
  const dismissBanner = useCallback(() => {
    setShouldShow(false);
    // The stored key is read only at mount, so without this state the banner could come back
    // before the next one.
    setHasBeenShown(true);
    localStorage.setItem(SHOWN_KEY, 'true');
  }, []);
  return { shouldShow, hasBeenShown, tryShowBanner, dismissBanner };
}

export function MicModeBannerProvider({ children }: { children: ReactNode }) {
  const { shouldShow, tryShowBanner, dismissBanner } = useMicModeBanner();
  const context = useMemo(
    () => ({ shouldShow, tryShowBanner, dismissBanner }),
    [shouldShow, tryShowBanner, dismissBanner],
  );
  return <MicModeBannerContext.Provider value={context}>{children}</MicModeBannerContext.Provider>;
}

/** Stays through recordings and other screens until it is confirmed. */
export function MicModeBannerWrapper() {
  const { shouldShow, dismissBanner } = useMicModeBannerContext();
  if (!shouldShow) return null;
  return (
    <Suspense fallback={null}>
      <MicModeBanner onConfirm={dismissBanner} />
    </Suspense>
  );
}
