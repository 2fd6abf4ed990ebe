import { settingsStorage } from '#main/foundation/settings/store.ts';

/** Where shortcuts work whatever program is in front, the tray shows that Orvo runs and listens. */
export function shouldShowTray(
  platform: NodeJS.Platform,
  trayEnabled: boolean,
  globalShortcutEnabled: boolean,
  menuBarMeetingEnabled: boolean,
): boolean {
  return trayEnabled || (platform === 'darwin' ? menuBarMeetingEnabled : globalShortcutEnabled);
}

/** What the user's settings ask for; whether this desktop has a tray is another matter. */
export function isTrayWanted(platform: NodeJS.Platform): boolean {
  const usesShortcuts =
    settingsStorage.get('settings', 'recordingShortcut.enabled') ||
    settingsStorage.get('settings', 'quickTranscribe.enabled');
  return shouldShowTray(
    platform,
    settingsStorage.get('settings', 'trayEnabled'),
    usesShortcuts,
    settingsStorage.get('settings', 'menuBarMeetingEnabled'),
  );
}
