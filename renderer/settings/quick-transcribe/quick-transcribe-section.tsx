/*
 * Draws the settings for dictation: a switch, the keys, and whether speech is recognized on this
 * device. All changes go through `change`, which merges them into the stored setting and keeps it
 * usable without an account. Keys come from the shared shortcut recorder, which asks
 * `useDictationKeys` whether they may be taken. The row for on-device recognition first makes sure
 * that a speech model is there, and only then reports the change upwards.
 */
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { useUser } from '#renderer/foundation/user-provider.tsx';
import { Button } from '#renderer/kit/button.tsx';
import { machine } from '#renderer/recording/machine.ts';
import type { Settings } from '#shared/settings.ts';
import { getDefaultQuickTranscribeShortcut, isSameShortcut, isSystemShortcut } from '#shared/shortcut.ts';
import { SettingsRow, SettingsRows, SettingsSwitchRow } from '../settings-row.tsx';
import { ShortcutButton } from '../shortcuts/shortcut-button.tsx';
import { ShortcutTroubleHint, useShortcutTrouble } from '../shortcuts/shortcut-trouble.tsx';
import { useShortcutRecorder } from '../shortcuts/use-shortcut-recorder.ts';

const isMac = bootstrap.platform === 'darwin';
/**
 * Serves as the value before anything is stored, as what the reset button brings back, and as the
 * measure for whether that button shows.
 */
const DEFAULT_SHORTCUT = getDefaultQuickTranscribeShortcut(bootstrap.platform);

/** Dictation into any program, with the keys for it. */
export function QuickTranscribeSection() {
  const { t } = useTranslation('common');
  const { user } = useUser();
  // Both are needed: the service in this build and somebody signed in.
  const hasCloud = bootstrap.services.has('cloud') && user !== null;
  const [setting, store, , isLoading] = useSettingsStorage('settings', 'quickTranscribe', {
    enabled: false,
    shortcut: DEFAULT_SHORTCUT,
  });
  const { enabled, shortcut } = setting;
  // Taken keys concern this shortcut alone; unavailable means that no shortcut can be heard, which
  // locks the switch.
  const { isTaken, isUnavailable } = useShortcutTrouble(shortcut);
  // Merges into the latest stored value rather than the one drawn, so two quick changes don't undo
  // each other. The forced `onDevice` comes last and wins: `{ enabled: true }` without an account
  // is stored with `onDevice: true` as well. A change that doesn't turn dictation on leaves
  // `onDevice` as it was.
  const change = (next: Partial<Settings['quickTranscribe']>) =>
    store((latest) => ({
      ...latest,
      ...next,
      // Without an account the cloud refuses every sentence.
      ...(next.enabled && !hasCloud && { onDevice: true }),
    }));
  // When the keys aren't taken, `false` is spread, which adds nothing, so new keys leave the
  // switch as it stands.
  const recorder = useDictationKeys((keys) =>
    // Whoever finds the keys taken and chooses others still wants to dictate.
    change({ shortcut: keys, ...(isTaken && { enabled: true }) }),
  );
  // While keys are being recorded the switch is locked and the reset button hidden, so neither
  // changes the setting underneath the recorder.
  const { isRecording } = recorder;

  return (
    <SettingsRows>
      <SettingsSwitchRow
        label={t('quickTranscribeEnabled')}
        description={t('quickTranscribeDescription')}
        footer={<ShortcutTroubleHint shortcut={shortcut} needsAccessibility={enabled} />}
        checked={enabled}
        disabled={isLoading || isRecording || isUnavailable}
        onCheckedChange={(next) => change({ enabled: next })}
      />
      <SettingsRow
        label={t('quickTranscribeShortcut')}
        footer={
          <>
            {recorder.error ? (
              <p role="alert" className="text-destructive">
                {recorder.error}
              </p>
            ) : (
              <p className="text-muted-foreground">{t('quickTranscribeShortcutHint')}</p>
            )}
            {shortcut === 'Fn' && !isRecording && (
              <p className="text-muted-foreground">{t('quickTranscribeFnKeyHint')}</p>
            )}
          </>
        }
      >
        <div className="flex items-center gap-1.5">
          {!isSameShortcut(shortcut, DEFAULT_SHORTCUT) && !isRecording && (
            <Button variant="ghost" size="sm" onClick={() => change({ shortcut: DEFAULT_SHORTCUT })}>
              {t('quickTranscribeShortcutReset')}
            </Button>
          )}
          <ShortcutButton
            shortcut={shortcut}
            recorder={recorder}
            label={t('quickTranscribeShortcut')}
            emptyText={t('quickTranscribeShortcutRecording')}
            disabled={isLoading}
          />
        </div>
      </SettingsRow>
      {!machine.isCloudTranscriptionOnly && (
        <OnDeviceRow
          checked={setting.onDevice === true}
          hasCloud={hasCloud}
          onCheckedChange={(onDevice) => change({ onDevice })}
        />
      )}
    </SettingsRows>
  );
}

/**
 * Sets up the recorder with the rules for these keys. The recorder gets a text when keys are
 * refused, and null when they may be taken.
 */
function useDictationKeys(onRecorded: (shortcut: string) => void) {
  const { t } = useTranslation('common');
  // Only read here, to compare with; the recording shortcut is changed elsewhere.
  const [recording] = useSettingsStorage('settings', 'recordingShortcut', { enabled: false, shortcut: '' });
  return useShortcutRecorder({
    onRecorded,
    rejectShortcut: (next) => {
      // Asked first, so keys that the system reserves get that message even if the recording
      // shortcut has them too.
      if (isSystemShortcut(next, isMac)) return t('shortcutSystemReserved');
      // Compared even while the recording shortcut is turned off, as `enabled` isn't looked at.
      const isInUse = isSameShortcut(next, recording.shortcut);
      return isInUse ? t('shortcutInUse', { feature: t('recordingShortcut') }) : null;
    },
    requiresKeyMessage: t('quickTranscribeShortcutRequiresKey'),
  });
}

/**
 * Turning on takes a check, turning off doesn't. Without the cloud a switch that is on is locked,
 * while one that is off can still be turned on.
 */
function OnDeviceRow({
  checked,
  hasCloud,
  onCheckedChange,
}: {
  /**
   * The stored value. The switch therefore stays off during the check and moves only once the
   * change is stored.
   */
  checked: boolean;
  hasCloud: boolean;
  onCheckedChange: (onDevice: boolean) => void;
}) {
  const { t } = useTranslation('common');
  const [isChecking, setIsChecking] = useState(false);
  const [isModelMissing, setIsModelMissing] = useState(false);
  const turnOn = async () => {
    setIsChecking(true);
    // A failed question counts as a missing model: the switch stays off and the same message
    // shows.
    const hasModel = await api.models.areSpeechInstalled().catch((error) => {
      console.error('[Settings] Could not look for the speech model:', error);
      return false;
    });
    setIsChecking(false);
    // Set after each check, so the message of an earlier try goes away once the model is found.
    setIsModelMissing(!hasModel);
    if (hasModel) onCheckedChange(true);
  };
  return (
    <SettingsSwitchRow
      label={t('quickTranscribeOnDevice')}
      description={t('quickTranscribeOnDeviceDescription')}
      footer={
        isModelMissing && (
          <p role="alert" className="text-destructive">
            {t('quickTranscribeOnDeviceModelMissing')}
          </p>
        )
      }
      checked={checked}
      // Nobody else could take it.
      disabled={isChecking || (checked && !hasCloud)}
      onCheckedChange={(next) => (next ? void turnOn() : onCheckedChange(false))}
    />
  );
}
