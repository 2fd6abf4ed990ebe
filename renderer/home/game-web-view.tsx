/*
 * Shows the game in an iframe and leaves the screen when the page inside asks for it. The
 * website's address is parsed once, as the module loads, and yields the accepted origin, the
 * `hasGame` flag and the iframe's source. A close message passes the checks on origin and shape,
 * then goes back in the history, or home where there is no way back.
 */
import { useCallback, useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { ROOT_HOME } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';

/** The maker's website; null where none is set, and then there is no game. */
const website = URL.parse(bootstrap.website ?? '');
/**
 * Holds one origin at most. `URL.parse` gives null for an address it can't read instead of
 * throwing, and the set is then empty.
 */
const GAME_ORIGINS: ReadonlySet<string> = new Set(website ? [website.origin] : []);
export const hasGame = GAME_ORIGINS.size > 0;

/**
 * `typeof null` is 'object' too, and `in` throws on null and on primitives, so both checks must
 * come before it.
 */
function isCloseRequest(data: unknown): boolean {
  return typeof data === 'object' && data !== null && 'type' in data && data.type === 'orvo-game:close';
}

/** A small game on the maker's website, for the minutes before a lecture. */
function GameWebView({ onClose }: { onClose: () => void }) {
  const { t } = useTranslation('common');
  const { currentLanguage } = useLanguage();
  useEffect(() => {
    // Other windows and frames can post messages here as well, so the sender's origin is compared
    // before the data is looked at.
    const hear = ({ origin, data }: MessageEvent) => {
      if (GAME_ORIGINS.has(origin) && isCloseRequest(data)) onClose();
    };
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [onClose]);
  // Stands after the hooks, which React needs to run in the same order on each render.
  if (!website) return null;
  return (
    <iframe
      title={t('squareZabbleGame')}
      src={new URL(`/${currentLanguage}/game?embed=orvo`, website).href}
      sandbox="allow-scripts allow-same-origin allow-forms allow-popups allow-popups-to-escape-sandbox"
      allow="autoplay"
      className="block size-full border-0 bg-background"
    />
  );
}

export function GameScreen() {
  const { canGoBack, goBack, navigate } = useNavigation();
  // Kept stable because the effect in `GameWebView` depends on it: a new function on each render
  // would remove and add the listener each time.
  const close = useCallback(
    () => (canGoBack ? goBack() : navigate(ROOT_HOME)),
    [canGoBack, goBack, navigate],
  );
  return <GameWebView onClose={close} />;
}
