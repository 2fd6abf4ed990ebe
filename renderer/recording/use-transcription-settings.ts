import { api, bootstrap } from '#bridge/client/window.ts';
import { useSettingsStorage } from '#renderer/foundation/settings/use-settings-storage.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import type { TranscriptionSettings } from '#shared/settings.ts';

const DEFAULTS = defaultTranscriptionSettings(bootstrap.platform);

/** How recordings are made. While they load, the defaults. */
export function useTranscriptionSettings(): TranscriptionSettings {
  return useSettingsStorage('settings', 'transcription', DEFAULTS)[0];
}

/** Writes these alone: whatever else is set, here or in another window, stays as it is. */
export function changeTranscriptionSettings(change: Partial<TranscriptionSettings>): void {
  const parts = Object.entries(change).map(([name, value]) => [`transcription.${name}`, value]);
  api.storage
    .setAll('settings', Object.fromEntries(parts))
    .catch((error) => console.error('[Settings] Could not write settings.transcription:', error));
}
