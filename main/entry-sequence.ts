/*
 * Takes the program from a bare process to a running application, and ends it when that fails. The
 * connection to the screen is begun early and passed on as a promise, while the user's folder is
 * opened, the single-instance lock is asked for and the log file is started. The windows and the
 * application are imported dynamically only after those steps, so their modules load into a
 * prepared process. An error from the folder step onwards goes to one handler, which reports it
 * and exits with code 1.
 */
import type { Desktop, DesktopProcess } from '#platform/desktop/desktop.ts';
import { connectToScreen } from '#platform/desktop/linux/adapter.ts';
import { createProcess } from '#platform/desktop/linux/process.ts';
import { NoScreenError } from '#platform/desktop/linux/x11.ts';
import { installLogRedaction, startLogFile } from './foundation/logging/log.ts';
import { FAILED_START_TIMEOUT_MS } from './shell/constants.ts';
import { openUserData } from './shell/process/writable-folder.ts';
import type { FindInterface, StartedWindows } from './shell/windows/start-windows.ts';

/** What must be settled before the application's own code is loaded. */
export async function start({ findInterface }: { findInterface?: FindInterface } = {}): Promise<void> {
  installLogRedaction();
  const program = createProcess();
  const screen = connectToScreen();
  // Whoever needs it is told.
  screen.catch(() => {});
  // Stays undefined until the import of the windows begins, which tells the catch block whether a
  // desktop can still come.
  let windows: Promise<StartedWindows> | undefined;
  try {
    await openUserData(program);
    // The program that holds the lock has been told about this launch, and answers it.
    if (!(await program.takeSingleInstanceLock())) program.exit(0);
    startLogFile(program.paths.logs, {
      showInTerminal: !program.isPackaged || process.env.ORVO_AUTOUPDATE_TEST === 'true',
    });
    // Kept in the outer variable before it is awaited: when a later step such as startApp fails,
    // the catch block can still reach the desktop.
    windows = import('./shell/windows/start-windows.ts').then((module) =>
      module.startWindows(program, screen, findInterface),
    );
    const started = await windows;
    const { beginSupportLogStartup } = await import('./shell/support-logs/startup-log-state.ts');
    beginSupportLogStartup();
    const { startApp } = await import('./app.ts');
    await startApp(program, started);
  } catch (error) {
    // Without windows the error itself becomes a rejected desktop, so failToStart has a promise to
    // watch in either case.
    const desktop = windows?.then((started) => started.desktop) ?? Promise.reject(error);
    await failToStart(program, desktop, error);
  }
}

/** What the user can do about it, where that is known. */
async function explain(program: DesktopProcess, error: unknown) {
  if (!(error instanceof NoScreenError)) return undefined;
  const { troubleTexts } = await import('#resources/texts/trouble.ts');
  const { getSupportedStartupLanguage } = await import('./foundation/settings/language.ts');
  return troubleTexts[getSupportedStartupLanguage(program)].noScreen;
}

async function failToStart(
  program: DesktopProcess,
  desktop: Promise<Desktop>,
  error: unknown,
): Promise<void> {
  // Limits only the wait for the desktop. Once that promise settles, either way, the timer is
  // cleared and reporting may take as long as it needs.
  const watchdog = setTimeout(() => program.exit(1), FAILED_START_TIMEOUT_MS);
  // A desktop that failed is an answer too: the dialog then comes without it.
  const stopWatching = () => clearTimeout(watchdog);
  desktop.then(stopWatching, stopWatching);
  try {
    const { initPostHog } = await import('./telemetry/posthog.ts');
    initPostHog({ appVersion: program.version });
    const { recordStartupIncident } = await import('./telemetry/error-reports.ts');
    recordStartupIncident('[Startup] Failed to load application:', error);
    const { reportSupportStartupFailure } = await import('./shell/process/startup-failure.ts');
    await reportSupportStartupFailure({ program, desktop }, await explain(program, error));
  } catch (failure) {
    console.error('[Startup] Failed to load application:', error, failure);
  }
  program.exit(1);
}
