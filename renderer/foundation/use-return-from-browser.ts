import { useEffect, useEffectEvent } from 'react';

/**
 * While the user is to do something in the browser: tells that they are back in this window. Whoever has closed the browser's
 * page comes back without a word of it.
 */
export function useReturnFromBrowser(isAway: boolean, onReturn: () => void): void {
  const tell = useEffectEvent(onReturn);
  useEffect(() => {
    if (!isAway) return;
    let hasLeft = false;
    const leave = () => {
      hasLeft = true;
    };
    const comeBack = () => {
      if (hasLeft) tell();
    };
    window.addEventListener('blur', leave);
    window.addEventListener('focus', comeBack);
    return () => {
      window.removeEventListener('blur', leave);
      window.removeEventListener('focus', comeBack);
    };
  }, [isAway]);
}
