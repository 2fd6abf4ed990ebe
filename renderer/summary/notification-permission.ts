import { api, bootstrap } from '#bridge/client/window.ts';

const PROMPTED = 'summaryNotificationPermissionPrompted';

/** Only macOS asks its user whether a program may send notifications, and the user is led there once. */
export const needsNotificationPermissionPrompt = (): boolean =>
  bootstrap.platform === 'darwin' && localStorage.getItem(PROMPTED) !== 'true';

export const rememberNotificationPermissionPrompt = (): void => localStorage.setItem(PROMPTED, 'true');

/** Nobody waits for the user's answer. */
export function requestNotificationPermission(): void {
  rememberNotificationPermissionPrompt();
  api.permissions
    .requestNotifications()
    .catch((error) => console.error('[Summary] Could not ask for notifications:', error));
}
