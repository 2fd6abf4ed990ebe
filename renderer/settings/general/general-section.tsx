/*
 * Gathers the general settings: theme, language, tray, meeting notifications, the recording
 * shortcut and the floating chip. The two plain switches are stored directly from here, while the
 * other rows bring their own state and rules. The language picker below takes its current value,
 * its names and its change function from useLanguage, so it keeps no state itself.
 */
import { useId } from 'react';
import { useTranslation } from 'react-i18next';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { SUPPORTED_UI_LANGUAGES } from '#shared/ui-language.ts';
import { SettingsRow, SettingsRows, SettingsSwitchRow } from '../settings-row.tsx';
import { RecordingChipPreviewIcon } from './recording-chip-preview-icon.tsx';
import { RecordingShortcutRows } from './recording-shortcut-rows.tsx';
import { ThemeSwitcher } from './theme-switcher.tsx';
import { TrayRow } from './tray-row.tsx';

/** How Orvo looks and speaks, and when it shows itself. */
export function GeneralSection() {
  const { t } = useTranslation('common');
  // The last argument is the default, so somebody who has never touched this switch sees it on.
  // The chip below starts the same way.
  const [alertsOfMeetings, setAlertsOfMeetings] = useSettingsStorage(
    'settings',
    'meetingNotificationsEnabled',
    true,
  );
  const [showsChip, setShowsChip] = useSettingsStorage('settings', 'recordingChipEnabled', true);
  return (
    <SettingsRows>
      <SettingsRow label={t('theme')} description={t('themeDescription')}>
        <ThemeSwitcher />
      </SettingsRow>
      <AppLanguageSelector />
      <TrayRow />
      <SettingsSwitchRow
        label={t('meetingNotifications')}
        description={t('meetingNotificationsDescription')}
        checked={alertsOfMeetings}
        onCheckedChange={setAlertsOfMeetings}
      />
      <RecordingShortcutRows />
      <SettingsSwitchRow
        icon={<RecordingChipPreviewIcon />}
        label={t('recordingChip')}
        description={t('recordingChipDescription')}
        checked={showsChip}
        onCheckedChange={setShowsChip}
      />
    </SettingsRows>
  );
}

function AppLanguageSelector() {
  const { t } = useTranslation('common');
  // languageNames is looked up by the same codes that fill the list, so a language added to
  // SUPPORTED_UI_LANGUAGES needs a name there too, or its option has no text.
  const { currentLanguage, changeLanguage, languageNames } = useLanguage();
  // Ties the label to the select, so that a click on the label focuses it and screen readers
  // announce it.
  const id = useId();
  // Each option carries its own lang, which tells assistive software the language that the name is
  // written in.
  return (
    <SettingsRow label={<label htmlFor={id}>{t('language')}</label>} description={t('languageDescription')}>
      <select
        id={id}
        value={currentLanguage}
        onChange={({ target }) => changeLanguage(target.value)}
        className="h-8 rounded-md border bg-background px-2 text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring dark:border-input dark:bg-popover"
      >
        {SUPPORTED_UI_LANGUAGES.map((code) => (
          <option key={code} value={code} lang={code}>
            {languageNames[code]}
          </option>
        ))}
      </select>
    </SettingsRow>
  );
}
