import { useEffect, useEffectEvent, useState } from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';
import { trackDesktopEvent } from '#renderer/foundation/analytics.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { ACCESSIBILITY_SETTINGS_URL } from '#renderer/settings/shortcuts/shortcut-trouble.tsx';

const PERMISSION_POLL_MS = 1000;
const UNKNOWN = { enabled: false, shortcut: '' };
const isMac = bootstrap.platform === 'darwin';

/** "waiting" for the system's permission, which macOS asks for; "failed" where the core had to turn it off again. */
export type TurnedOn = 'on' | 'waiting' | 'failed';

/** Turns the recording shortcut on, and sees to it that it stays on once the user has allowed it. */
export function useRecordingShortcutOn(onGranted: () => void) {
  const [setting, , , loading] = useSettingsStorage('settings', 'recordingShortcut', UNKNOWN);
  /** When the wait for the permission began. */
  const [waitingSince, setWaitingSince] = useState<number | null>(null);
  const store = () => api.storage.set('settings', 'recordingShortcut', { ...setting, enabled: true });

  const enable = async (): Promise<TurnedOn> => {
    try {
      await store();
      if (isMac && (await api.permissions.getAccessibilityStatus()) !== 'authorized') {
        setWaitingSince(Date.now());
        return 'waiting';
      }
      return (await api.shortcuts.isRecordingShortcutOn()) ? 'on' : 'failed';
    } catch (error) {
      console.error('[RecordingShortcut] Could not be turned on:', error);
      return 'failed';
    }
  };

  const look = useEffectEvent(async (since: number, isOver: () => boolean) => {
    const status = await api.permissions.getAccessibilityStatus();
    if (status !== 'authorized' || isOver()) return;
    setWaitingSince(null);
    // Without the permission the core has turned it off again.
    await store();
    const seconds = Math.round((Date.now() - since) / 1000);
    void trackDesktopEvent('recording_shortcut_permission_granted', { seconds });
    onGranted();
  });
  useEffect(() => {
    if (waitingSince === null) return;
    let isOver = false;
    const timer = setInterval(() => {
      look(waitingSince, () => isOver).catch((error) =>
        console.error('[RecordingShortcut] Could not tell whether it is allowed:', error),
      );
    }, PERMISSION_POLL_MS);
    return () => {
      isOver = true;
      clearInterval(timer);
    };
  }, [waitingSince]);

  return {
    setting,
    loading,
    isMac,
    waiting: waitingSince !== null,
    enable,
    stopWaiting: () => setWaitingSince(null),
    openAccessibilitySettings: () =>
      void api.app
        .openExternal(ACCESSIBILITY_SETTINGS_URL)
        .catch((error) => console.error('[RecordingShortcut] No system settings:', error)),
  };
}
