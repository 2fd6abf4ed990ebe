import { useMemo } from 'react';
import { api, bootstrap } from '#bridge/client/window.ts';
import { useLanguage } from '#renderer/foundation/language/language.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { defaultTranscriptionSettings, spokenLanguage } from '#shared/recording/transcription-settings.ts';
import type { TranscriptionSettings } from '#shared/settings.ts';

const DEFAULTS = defaultTranscriptionSettings(bootstrap.platform);

/** How recordings are made, with what is spoken in them. While they load, the defaults. */
export function useTranscriptionSettings(): TranscriptionSettings {
  const [settings] = useSettingsStorage('settings', 'transcription', DEFAULTS);
  const { currentLanguage } = useLanguage();
  return useMemo(
    () => ({ ...settings, lectureLanguage: spokenLanguage(settings.lectureLanguage, currentLanguage) }),
    [settings, currentLanguage],
  );
}

/** Writes these alone: whatever else is set, here or in another window, stays as it is. */
export function changeTranscriptionSettings(change: Partial<TranscriptionSettings>): void {
  const parts = Object.entries(change).map(([name, value]) => [`transcription.${name}`, value]);
  api.storage
    .setAll('settings', Object.fromEntries(parts))
    .catch((error) => console.error('[Settings] Could not write settings.transcription:', error));
}
