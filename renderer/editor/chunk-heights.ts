import { CHUNKS_MEASURED_AT_ONCE, UNSEEN_BLOCK_HEIGHT } from './constants.ts';

const estimates = new WeakMap<Element, number>();

/** Groups within others come first. */
export function estimateHeight(chunk: HTMLElement): void {
  let height = 0;
  for (const part of chunk.children) height += estimates.get(part) ?? UNSEEN_BLOCK_HEIGHT;
  estimates.set(chunk, height);
  chunk.style.containIntrinsicHeight = `auto ${height}px`;
}

/**
 * The browser leaves out the layout of what is far from the window, and knows its height only once it has drawn it.
 * So every group of blocks is drawn once, a few at a time while nothing else is to do: scrolling to a place in a long
 * note then arrives there.
 */
const waiting: HTMLElement[] = [];

export function measureWhenIdle(chunk: HTMLElement): void {
  waiting.push(chunk);
  if (waiting.length === 1) measureNext();
}

function measureNext(): void {
  requestIdleCallback(() => {
    const chunks = waiting.slice(0, CHUNKS_MEASURED_AT_ONCE);
    const drawn = new Set(chunks.flatMap(withThoseAround));
    for (const chunk of drawn) chunk.style.setProperty('content-visibility', 'visible');
    // The height is noted at the end of a frame.
    requestAnimationFrame(() =>
      requestAnimationFrame(() => {
        for (const chunk of drawn) chunk.style.setProperty('content-visibility', 'auto');
        waiting.splice(0, chunks.length);
        if (waiting.length > 0) measureNext();
      }),
    );
  });
}

function withThoseAround(chunk: HTMLElement): HTMLElement[] {
  const outer = chunk.parentElement?.closest<HTMLElement>('[data-slate-chunk]');
  return outer ? [chunk, ...withThoseAround(outer)] : [chunk];
}
