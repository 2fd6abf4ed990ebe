import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';
import { PENDING_SAVES_TIMEOUT_MS } from '../constants.ts';

/** For a page that has already been silent for the whole time limit. */
const HUNG_AFTER_MS = 500;

/** Pages with unsaved edits install this function. */
const FLUSH = "typeof orvoFlushPendingSaves === 'function' ? orvoFlushPendingSaves() : undefined";

/**
 * Lets windows write what the user typed last, and answers what could not be saved. Never fails: whoever calls goes on
 * in any case.
 */
export async function flushRendererPendingSaves(
  windows: readonly DesktopWindow[],
  timeoutMs = PENDING_SAVES_TIMEOUT_MS,
): Promise<UnsavedText[]> {
  const live = windows.filter(
    (window) => !window.isIsolated && !window.isDestroyed() && window.isPageAlive(),
  );
  if (live.length === 0) return [];
  const unsaved: UnsavedText[] = [];
  const flushes = live.map(async (window) => {
    try {
      // The limit for all of them lies here; the window's own must not come first.
      const answer = await window.run(FLUSH, { userGesture: true, timeoutMs: timeoutMs * 2 });
      if (Array.isArray(answer)) unsaved.push(...(answer as UnsavedText[]));
    } catch (error) {
      console.error('[PendingSaves] Renderer flush failed:', error);
    }
  });
  if (await withTimeLimit(Promise.all(flushes), timeoutMs)) return unsaved;
  // A page that hangs saves as soon as its endless script is over; one that only waits for a slow disk is let be.
  const hung = await Promise.all(live.map(interruptIfHung));
  if (hung.includes(true) && (await withTimeLimit(Promise.all(flushes), timeoutMs))) return unsaved;
  console.warn(`[PendingSaves] Renderer flush timed out after ${timeoutMs}ms; continuing`);
  return unsaved;
}

async function interruptIfHung(window: DesktopWindow): Promise<boolean> {
  try {
    await window.run('0', { timeoutMs: HUNG_AFTER_MS });
    return false;
  } catch {
    if (!window.isPageAlive()) return false;
    await window.interrupt();
    return true;
  }
}
