export type FirstPaintReason = 'signal' | 'timeout';

export interface FirstPaintGate {
  signalReady(): void;
  /** Gives the page its whole time again, unless the window was shown already. */
  restartTimeout(): void;
  isShown(): boolean;
  dispose(): void;
}

/** Decides once when a window that draws in hiding is shown: when its page says so, or when that takes too long. */
export function createFirstPaintGate(options: {
  timeoutMs: number;
  onShow: (reason: FirstPaintReason) => void;
}): FirstPaintGate {
  let isShown = false;
  let isDisposed = false;
  let timer: NodeJS.Timeout | undefined;

  function show(reason: FirstPaintReason): void {
    clearTimeout(timer);
    if (isShown || isDisposed) return;
    isShown = true;
    options.onShow(reason);
  }

  function restartTimeout(): void {
    clearTimeout(timer);
    if (!isShown && !isDisposed) timer = setTimeout(() => show('timeout'), options.timeoutMs);
  }

  restartTimeout();
  return {
    signalReady: () => show('signal'),
    restartTimeout,
    isShown: () => isShown,
    dispose() {
      isDisposed = true;
      clearTimeout(timer);
    },
  };
}
