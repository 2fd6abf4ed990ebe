import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import type { UnsavedText } from '#shared/notes/unsaved-text.ts';
import { PENDING_SAVES_TIMEOUT_MS } from '../constants.ts';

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
  const live = windows.filter((window) => !window.isDestroyed() && window.isPageAlive());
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
  if (!(await withTimeLimit(Promise.all(flushes), timeoutMs)))
    console.warn(`[PendingSaves] Renderer flush timed out after ${timeoutMs}ms; continuing`);
  return unsaved;
}
