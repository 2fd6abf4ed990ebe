/**
 * The browser leaves out the layout of what is far from the window, and knows its height only once it has drawn it.
 * So every group of blocks is drawn once, one after the other while nothing else is to do: scrolling to a place in
 * a long note then arrives there.
 */
const waiting: HTMLElement[] = [];

export function measureWhenIdle(chunk: HTMLElement): void {
  waiting.push(chunk);
  if (waiting.length === 1) measureNext();
}

function measureNext(): void {
  requestIdleCallback(() => {
    const chunk = waiting[0];
    chunk?.style.setProperty('content-visibility', 'visible');
    // The height is noted at the end of a frame.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        chunk?.style.setProperty('content-visibility', 'auto');
        waiting.shift();
        if (waiting.length > 0) measureNext();
      }),
    );
  });
}
