import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { DesktopWindow } from '#platform/desktop/desktop.ts';
import { PENDING_SAVES_TIMEOUT_MS } from '../constants.ts';

/** Pages with unsaved edits install this function. */
const FLUSH =
  "typeof orvoFlushPendingSaves === 'function' ? orvoFlushPendingSaves().then(() => {}) : undefined";

/** Lets windows write what the user typed last. Never fails: whoever calls goes on in any case. */
export async function flushRendererPendingSaves(
  windows: readonly DesktopWindow[],
  timeoutMs = PENDING_SAVES_TIMEOUT_MS,
): Promise<void> {
  const live = windows.filter((window) => !window.isDestroyed() && window.isPageAlive());
  if (live.length === 0) return;
  const flushes = live.map((window) =>
    // The limit for all of them lies here; the window's own must not come first.
    window.run(FLUSH, { userGesture: true, timeoutMs: timeoutMs * 2 }).catch((error) => {
      console.error('[PendingSaves] Renderer flush failed:', error);
    }),
  );
  if (await withTimeLimit(Promise.all(flushes), timeoutMs)) return;
  console.warn(`[PendingSaves] Renderer flush timed out after ${timeoutMs}ms; continuing`);
}
