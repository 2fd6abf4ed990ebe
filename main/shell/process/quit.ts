import { markAppQuitting, setQuitting } from '#main/foundation/process/quitting.ts';
import type { Shutdown } from '#main/foundation/process/shutdown.ts';
import { withTimeLimit } from '#main/foundation/time-limit.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import {
  ANALYTICS_FLUSH_TIMEOUT_MS,
  DESKTOP_CLOSE_TIMEOUT_MS,
  QUIT_CLEANUP_TIMEOUT_MS,
} from '../constants.ts';

export interface QuitOptions {
  shutdown: Shutdown;
  /** Sends what statistics are left; nobody waits for it long. */
  flushAnalytics?: () => Promise<void>;
  /** Comes last: ends the windows. */
  closeDesktop: () => Promise<void>;
  timeoutMs?: number;
}

/** Holds every request to quit until all services have ended, or for as long as a user can be made to wait. */
export function cleanUpBeforeQuit(program: DesktopProcess, options: QuitOptions): void {
  const { shutdown, flushAnalytics, closeDesktop, timeoutMs = QUIT_CLEANUP_TIMEOUT_MS } = options;
  program.onBeforeQuit(async (quit) => {
    quit.hold();
    setQuitting();
    markAppQuitting();
    console.log('Application shutting down, cleaning up...');
    if (!(await withTimeLimit(shutdown.run(), timeoutMs))) console.warn('Cleanup timed out, forcing exit');
    console.log('Cleanup complete, exiting...');
    const within = (work: Promise<void> | undefined, milliseconds: number) =>
      withTimeLimit(Promise.resolve(work), milliseconds).catch(() => {});
    await Promise.all([
      within(flushAnalytics?.(), ANALYTICS_FLUSH_TIMEOUT_MS),
      within(closeDesktop(), DESKTOP_CLOSE_TIMEOUT_MS),
    ]);
    program.exit(0);
  });
}
