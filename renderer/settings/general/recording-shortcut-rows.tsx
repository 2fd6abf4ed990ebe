/*
 * Lets the user switch the recording shortcut on and choose its keys. The switch and the recorder
 * write to one stored setting, each changing its own part of the latest value. Trouble with the
 * keys, reported by useShortcutTrouble, decides whether the switch can be used and whether the key
 * row shows while the shortcut is off. The dictation shortcut is read only to refuse the same keys
 * for both.
 */
import { useTranslation } from 'react-i18next';
import { bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { isSameShortcut, isSystemShortcut, tappedModifier } from '#shared/shortcut.ts';
import { SettingsRow, SettingsSwitchRow } from '../settings-row.tsx';
import { ShortcutButton } from '../shortcuts/shortcut-button.tsx';
import { ShortcutTroubleHint, useShortcutTrouble } from '../shortcuts/shortcut-trouble.tsx';
import { useShortcutRecorder } from '../shortcuts/use-shortcut-recorder.ts';

const isMac = bootstrap.platform === 'darwin';
const UNKNOWN = { enabled: false, shortcut: '' };

/** The keys that start a recording from any program. */
export function RecordingShortcutRows() {
  const { t } = useTranslation('common');
  // UNKNOWN stands in until the setting has loaded. Both controls are disabled for that time, so
  // the placeholder isn't edited as if it were the user's choice.
  const [setting, store, , isLoading] = useSettingsStorage('settings', 'recordingShortcut', UNKNOWN);
  const [dictation] = useSettingsStorage('settings', 'quickTranscribe', UNKNOWN);
  const { enabled, shortcut } = setting;
  const { isTaken, isUnavailable } = useShortcutTrouble(shortcut);
  // Recorded keys are merged into the latest stored value. If the old keys were taken, enabled
  // becomes true as well; otherwise it stays as it was, so choosing keys doesn't by itself switch
  // the shortcut on.
  const recorder = useShortcutRecorder({
    // Whoever finds the keys taken and chooses others still wants the shortcut.
    onRecorded: (next) =>
      store((latest) => ({ ...latest, shortcut: next, enabled: latest.enabled || isTaken })),
    // Returns the message that explains a refusal, or null when the keys may be used. Keys
    // reserved by the system are checked first, so that reason wins when both apply.
    rejectShortcut: (next) => {
      if (isSystemShortcut(next, isMac)) return t('shortcutSystemReserved');
      const isInUse = isSameShortcut(next, dictation.shortcut);
      return isInUse ? t('shortcutInUse', { feature: t('quickTranscribe') }) : null;
    },
    requiresKeyMessage: t('quickTranscribeShortcutRequiresKey'),
    allowModifierDoubleTap: true,
  });

  // The key row normally follows the switch. With taken keys it also shows while the shortcut is
  // off, since choosing others is the way out, but not where shortcuts are unavailable. The switch
  // is locked during recording, so enabled can't change under the recorder. The accessibility hint
  // is requested only for an enabled shortcut that is a tapped modifier.
  return (
    <>
      <SettingsSwitchRow
        label={t('recordingShortcutEnabled')}
        description={t('recordingShortcutEnabledDescription')}
        footer={
          <ShortcutTroubleHint
            shortcut={shortcut}
            needsAccessibility={enabled && tappedModifier(shortcut) !== null}
          />
        }
        checked={enabled}
        disabled={isLoading || recorder.isRecording || isUnavailable}
        onCheckedChange={(next) => store((latest) => ({ ...latest, enabled: next }))}
      />
      {(enabled || (isTaken && !isUnavailable)) && (
        <SettingsRow
          label={t('recordingShortcut')}
          footer={
            recorder.isRecording &&
            recorder.error && (
              <p role="alert" className="text-destructive">
                {recorder.error}
              </p>
            )
          }
        >
          <ShortcutButton
            shortcut={shortcut}
            recorder={recorder}
            label={t('recordingShortcut')}
            emptyText={t('quickTranscribeShortcutRecording')}
            disabled={isLoading}
          />
        </SettingsRow>
      )}
    </>
  );
}
