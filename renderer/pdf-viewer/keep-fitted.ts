/** Pages are drawn anew at each size: not at every step of a drag. */
const SETTLE_MS = 120;

interface FittedViewer {
  /** A number, or how the pages are fitted: "page-width". */
  currentScaleValue: string;
  update(): void;
}

/** Pages that fill the viewer go on doing so when it gets another size; a scale that the user has set stays. */
export function keepFitted(container: HTMLElement, viewer: FittedViewer, signal: AbortSignal): void {
  let width = container.clientWidth;
  let height = container.clientHeight;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const fit = () => {
    const scale = viewer.currentScaleValue;
    const isFitted = scale === 'page-fit' || (container.clientWidth !== width && scale?.startsWith('page-'));
    width = container.clientWidth;
    height = container.clientHeight;
    if (isFitted && width > 0) viewer.currentScaleValue = scale;
    // Pages that have come into sight are drawn.
    viewer.update();
  };
  const observer = new ResizeObserver(() => {
    if (container.clientWidth === width && container.clientHeight === height) return;
    clearTimeout(timer);
    timer = setTimeout(fit, SETTLE_MS);
  });
  observer.observe(container);
  signal.addEventListener('abort', () => {
    clearTimeout(timer);
    observer.disconnect();
  });
}
