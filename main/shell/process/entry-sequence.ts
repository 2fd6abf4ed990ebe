import { installLogRedaction, startLogFile } from '#main/foundation/logging/log.ts';
import { setProcess, whenDesktopRuns } from '#main/foundation/process/running.ts';
import { configureUserDataPath } from '#main/foundation/process/user-data.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { connectToScreen } from '#platform/desktop/linux/adapter.ts';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { FAILED_START_TIMEOUT_MS } from '../constants.ts';

/** What must be settled before the application's own code is loaded. */
export async function start(): Promise<void> {
  installLogRedaction();
  const program = createProcess();
  configureUserDataPath(program);
  const screen = connectToScreen();
  // Whoever needs it is told.
  screen.catch(() => {});
  // The program that holds the lock has been told about this launch, and answers it.
  if (!(await program.takeSingleInstanceLock())) program.exit(0);
  startLogFile(program.paths.logs, {
    showInTerminal: !program.isPackaged || process.env.ORVO_AUTOUPDATE_TEST === 'true',
  });
  setProcess(program);
  try {
    const { startWindows } = await import('../windows/start-windows.ts');
    await startWindows(program, screen);
    const { beginSupportLogStartup } = await import('../support-logs/startup-log-state.ts');
    beginSupportLogStartup();
    const { startApp } = await import('#main/app.ts');
    await startApp(program);
  } catch (error) {
    await failToStart(program, error);
  }
}

async function failToStart(program: DesktopProcess, error: unknown): Promise<void> {
  const watchdog = setTimeout(() => program.exit(1), FAILED_START_TIMEOUT_MS);
  // A desktop that failed is an answer too: the dialog then comes without it.
  const stopWatching = () => clearTimeout(watchdog);
  whenDesktopRuns().then(stopWatching, stopWatching);
  try {
    const { initPostHog } = await import('#main/telemetry/posthog.ts');
    initPostHog({ appVersion: program.version });
    const { recordStartupIncident } = await import('#main/telemetry/error-reports.ts');
    recordStartupIncident('[Startup] Failed to load application:', error);
    const { reportSupportStartupFailure } = await import('./startup-failure.ts');
    await reportSupportStartupFailure();
  } catch (failure) {
    console.error('[Startup] Failed to load application:', error, failure);
  }
  program.exit(1);
}
