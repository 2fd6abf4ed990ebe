/*
 * Describes the shell to the program's start-up as one room: its settings, the handlers it
 * registers, and the services to start before or with the window. The services share the one
 * `shell` object that is passed in. Stopping takes two routes: the updater and the recording chip
 * are stopped through `cleanUps`, while the tray, the recording shortcut and the announcements add
 * their own steps to `shell.shutdown` as they start.
 */
import { isAppQuitting } from '#main/foundation/process/quitting.ts';
import type { Room } from '#main/foundation/room.ts';
import { isBackgroundJobActive, onBackgroundJobEnded } from '#main/transcription/jobs/background-job.ts';
import { setupActionHandlers } from './action-operations.ts';
import { getNotificationService, startAnnouncements } from './announcements/notification-service.ts';
import { setupNotificationHandlers } from './announcements/operations.ts';
import { setupAppHandlers } from './app-operations.ts';
import { registerOwnScheme } from './links/deep-links.ts';
import { setupContextMenuHandlers } from './menus/context-menus.ts';
import { askToQuit } from './process/ask-to-quit.ts';
import { surviveUncaughtErrors } from './process/uncaught-errors.ts';
import { setupRecordingChipHandlers } from './recording-chip/operations.ts';
import { generalSettings } from './settings/general.ts';
import { ONBOARDING, recogniseFormerUser, setupOnboardingHandlers } from './settings/onboarding.ts';
import { setupStorageHandlers } from './settings/operations.ts';
import type { Shell } from './shell.ts';
import { setupShortcutHandlers } from './shortcuts/operations.ts';
import { startRecordingShortcut } from './shortcuts/recording-shortcut.ts';
import { toggleRecordingFromShortcut } from './shortcuts/recording-toggle.ts';
import { setupSupportLogHandlers } from './support-logs/operations.ts';
import { TrayKeeper } from './tray/tray.ts';
import { setupUpdateHandlers } from './updates/operations.ts';
import { WINDOW_STATE } from './windows/window-state.ts';

/** The windows, the tray and the menus, and what the program says about itself. */
export const shellRoom = (shell: Shell): Room => ({
  name: 'shell',
  settings: [generalSettings(shell.program), ONBOARDING, WINDOW_STATE],
  operations(core) {
    setupActionHandlers(shell);
    // Wrapped in a function so that `signalReady` is called on `mainWindow` and keeps its `this`.
    setupAppHandlers({ ...shell, signalReady: (sender) => shell.mainWindow.signalReady(sender) });
    setupContextMenuHandlers(shell);
    setupNotificationHandlers(shell);
    setupOnboardingHandlers();
    setupRecordingChipHandlers(shell, core);
    setupShortcutHandlers(shell);
    setupStorageHandlers();
    setupSupportLogHandlers(shell);
    setupUpdateHandlers(shell.updater);
  },
  services: [
    { name: 'onboarding', moment: 'beforeWindow', start: recogniseFormerUser },
    { name: 'strayErrors', moment: 'withWindow', start: surviveUncaughtErrors },
    { name: 'tray', moment: 'withWindow', start: () => startTray(shell) },
    { name: 'recordingShortcut', moment: 'withWindow', start: () => listenForRecordingKeys(shell) },
    { name: 'recordingChip', moment: 'withWindow', start: () => shell.recordingChip.start() },
    { name: 'updates', moment: 'withWindow', start: () => shell.updater.start() },
    {
      name: 'deepLinks',
      moment: 'withWindow',
      start: ({ program, desktop }) => registerOwnScheme(desktop.system, program.isPackaged),
    },
    { name: 'announcements', moment: 'withWindow', start: () => listenForAnnouncements(shell) },
  ],
  cleanUps: { updates: () => shell.updater.stop(), recordingChip: () => shell.recordingChip.stop() },
});

async function startTray(shell: Shell): Promise<void> {
  const { program, desktop, mainWindow, shutdown } = shell;
  const tray = new TrayKeeper(shell);
  // Without a tray a job goes on behind the closed window, and Orvo ends with it.
  mainWindow.setTrayState(() => tray.isShown() || isBackgroundJobActive());
  // The end of a job may take away the last reason to stay running. With no tray and every window
  // hidden the user could no longer reach the program, so it asks whether to quit; a minimised
  // window still counts as reachable. If quitting is already under way, the question is left out.
  onBackgroundJobEnded(() => {
    const windows = desktop.windows.all();
    const isWithinReach =
      tray.isShown() || windows.some((window) => window.isVisible() || window.isMinimised());
    if (!isWithinReach && !isAppQuitting()) void askToQuit(program, desktop, null);
  });
  // Added before the first `look` is awaited, so a shutdown in the meantime already finds the
  // step.
  shutdown.add('tray', () => tray.stop());
  await tray.look();
}

function listenForRecordingKeys(shell: Shell): void {
  const stop = startRecordingShortcut(shell.desktop.shortcuts, () => {
    // The shortcut's callback has nobody to await it, so a failure is logged here instead of
    // becoming an unhandled rejection.
    toggleRecordingFromShortcut(shell).catch((error) => console.error('[RecordingShortcut]', error));
  });
  shell.shutdown.add('recordingShortcut', stop);
}

async function listenForAnnouncements({ desktop, shutdown }: Shell): Promise<void> {
  const service = getNotificationService();
  // The shutdown step and the resume listener are in place before announcements start, so they
  // also hold if starting takes long or fails.
  shutdown.add('announcements', () => service.disconnectWebSocket());
  // A socket may be dead after the computer has slept without having reported a close, so it is
  // renewed on waking.
  desktop.system.onResume(() => service.renewWebSocket());
  await startAnnouncements();
}
