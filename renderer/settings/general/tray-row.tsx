/*
 * Shows the tray icon switch, which is locked on while another feature depends on the tray and
 * locked off where there is none. The reasons are read from the settings of those features, and
 * the core is asked once per mount whether a tray exists.
 */
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { SettingsSwitchRow } from '../settings-row.tsx';

const isMac = bootstrap.platform === 'darwin';
const UNKNOWN = { enabled: false, shortcut: '' };

/** What needs the tray keeps it on; the user's own choice stays as it is and holds again afterwards. */
export function TrayRow() {
  const { t } = useTranslation('common');
  const hasTray = useHasTray();
  const [isWanted, setIsWanted] = useSettingsStorage('settings', 'trayEnabled', false);
  const [showsMeeting] = useSettingsStorage('settings', 'menuBarMeetingEnabled', false);
  const [recording] = useSettingsStorage('settings', 'recordingShortcut', UNKNOWN);
  const [dictation] = useSettingsStorage('settings', 'quickTranscribe', UNKNOWN);
  // Either a falsy value or the translation key of the reason, so it serves both as a flag and as
  // the description. On macOS, only the menu bar meeting counts; elsewhere, either enabled
  // shortcut does. With isWanted false and dictation enabled on Windows, the switch shows on and
  // disabled, and false stays stored.
  const keptFor = isMac
    ? showsMeeting && 'trayIconKeptForMenuBarMeeting'
    : (recording.enabled || dictation.enabled) && 'trayIconKeptForShortcuts';

  return (
    <SettingsSwitchRow
      label={t('trayIcon')}
      description={t(hasTray ? keptFor || 'trayIconDescription' : 'trayIconUnavailable')}
      checked={hasTray && (isWanted || Boolean(keptFor))}
      disabled={!hasTray || Boolean(keptFor)}
      onCheckedChange={setIsWanted}
    />
  );
}

/** Until the core has answered, as most desktops are. */
function useHasTray(): boolean {
  // If the question fails, this stays true and the switch remains usable.
  const [hasTray, setHasTray] = useState(true);
  useEffect(() => {
    // Keeps an answer that arrives after unmounting from setting state.
    let isGone = false;
    api.app.hasTray().then(
      (answer) => {
        if (!isGone) setHasTray(answer);
      },
      (error) => console.error('[Settings] Could not tell whether there is a tray:', error),
    );
    return () => {
      isGone = true;
    };
  }, []);
  return hasTray;
}
