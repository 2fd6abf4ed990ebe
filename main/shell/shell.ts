/*
 * Builds the services around the windows and then brings up the main one. In createShell each
 * service is handed to those that need it: the link opener to the windows, the window opener to
 * the keeper of the main window, the keeper to the deep links and the recording chip.
 * showFirstWindow takes the finished shell, connects it to shutdown, lost sessions, second
 * launches and menus, and shows the main window last.
 */
import type { OpenPages } from '#bridge/server/events.ts';
import type { App } from '#main/foundation/app.ts';
import { Shutdown } from '#main/foundation/process/shutdown.ts';
import type { Core } from '#main/foundation/room.ts';
import { ShortcutPause } from '#main/foundation/shortcut-pause.ts';
import { findSlackTeam } from '#main/sharing/integrations/integrations.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { createSecrets } from '#platform/secrets/key-file.ts';
import { DeepLinkService } from './links/deep-links.ts';
import { createHttpsOpener, createLinkOpener } from './links/external-links.ts';
import { installApplicationMenu } from './menus/application-menu.ts';
import { offerTextMenu } from './menus/text-menu.ts';
import { answerSecondLaunches } from './process/second-launch.ts';
import { reportSupportStartupFailure } from './process/startup-failure.ts';
import { RecordingChipService } from './recording-chip/recording-chip-service.ts';
import { type AppUpdater, createAppUpdater } from './updates/app-updater.ts';
import { followThemeSetting } from './windows/appearance.ts';
import { InterfaceWindows } from './windows/interface-windows.ts';
import { bindMainWindow, MainWindowKeeper, shouldQuitWhenAllWindowsClosed } from './windows/main-window.ts';
import { flushRendererPendingSaves } from './windows/pending-saves.ts';
import type { StartedWindows } from './windows/start-windows.ts';

/** What stands before any room is open: the windows, and all that a room may ask of them. */
export interface Shell extends Omit<Core, 'accounts'> {
  readonly mainWindow: MainWindowKeeper;
  readonly links: DeepLinkService;
  readonly pages: OpenPages;
  readonly updater: AppUpdater;
  readonly recordingChip: RecordingChipService;
  /**
   * Collects named steps for the end of the program; showFirstWindow adds the one that saves
   * pending text.
   */
  readonly shutdown: Shutdown;
}

export function createShell(program: DesktopProcess, { desktop, bridge }: StartedWindows): Shell {
  const openExternal = createLinkOpener({ program, desktop, findSlackTeam });
  const windows = new InterfaceWindows({ program, desktop, bridge, openExternal });
  // An arrow function, so that the method keeps its instance when the opener is handed to the
  // keeper, the chip and the shell.
  const openWindow: App['openWindow'] = (options) => windows.open(options);
  const mainWindow = new MainWindowKeeper({
    program,
    desktop,
    openWindow,
    pages: bridge.pages,
    // Passed as a function, so nothing is reported unless the keeper calls it.
    reportStartupFailure: () => reportSupportStartupFailure({ program, desktop }),
  });
  bindMainWindow(mainWindow);
  const links = new DeepLinkService(mainWindow);
  return {
    program,
    desktop,
    server: bridge,
    pages: bridge.pages,
    secrets: createSecrets(program.userData()),
    shutdown: new Shutdown(),
    openExternal,
    openExternalHttps: createHttpsOpener(openExternal),
    openWindow,
    // Finds the window a request came from, given its sender; the shortcut operations use it to
    // know who pauses.
    windowOf: (sender) => windows.of(sender),
    mainWindow,
    links,
    updater: createAppUpdater(program),
    recordingChip: new RecordingChipService({ program, desktop, mainWindow, openWindow }),
    shortcutPause: new ShortcutPause(desktop.shortcuts),
    onDeepLink: (listener) => links.subscribe(listener),
    // Asks for the windows at the time of the call, so those opened long after the shell was made
    // are saved as well.
    flushPendingSaves: () => flushRendererPendingSaves(desktop.windows.all()),
  };
}

/** Done once the user sees the main window. */
export async function showFirstWindow(shell: Shell): Promise<void> {
  const { program, desktop, mainWindow, links, shutdown } = shell;
  // The saves are awaited before any window is hidden. If saving rejects, the hiding is skipped
  // and the error goes to whoever runs the shutdown step.
  shutdown.add('pendingSaves', async () => {
    await shell.flushPendingSaves();
    // What is typed from now on would be lost without a word.
    await Promise.all(desktop.windows.all().map((window) => window.hide()));
  });
  // The answer depends on the platform; where it is false, the program goes on without a window.
  desktop.windows.onAllClosed(() => {
    if (shouldQuitWhenAllWindowsClosed(program.platform, true)) program.quit();
  });
  // Without a screen there is nothing left to show, so the program quits by the same call as after
  // the last window.
  desktop.onScreenLost(() => {
    console.log('The user’s session has ended');
    program.quit();
  });
  // A link that arrives with a later launch goes to the same DeepLinkService as the one this
  // launch may have brought.
  answerSecondLaunches(shell, (url) => links.handleDeepLink(url));
  links.checkLaunchDeepLink();
  followThemeSetting(desktop.windows);
  offerTextMenu(program, desktop);
  // Before the first key: Ctrl+Q would be the browser's own, and only close the window.
  await installApplicationMenu(program, desktop);
  // Comes after the handlers, theme and menus above, so the window finds them in place. The second
  // wait keeps the returned promise open until the window is shown, not merely created.
  await mainWindow.showOrCreate();
  await mainWindow.whenShown();
}
