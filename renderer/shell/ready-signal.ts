import { useEffect } from 'react';
import { api } from '#bridge/client/window.ts';

/** The core shows the main window once its page has something to show: two drawn frames after it is ready. */
export function useSignalRendererReady(isReady: boolean): void {
  useEffect(() => {
    if (!isReady) return;
    let frame = requestAnimationFrame(() => {
      frame = requestAnimationFrame(() => void api.app.ready().catch(() => {}));
    });
    return () => cancelAnimationFrame(frame);
  }, [isReady]);
}
