/*
 * Reads settings for plugins, one or all of the listed ones; the list alone decides what can be
 * read.
 */
import { settingsStorage } from '#main/foundation/settings/store.ts';
import { lectureLanguage } from '#main/speech/transcription-mode.ts';

/** The few settings that plugins may know. */
export const PLUGIN_SETTINGS = [
  'theme',
  'language',
  'transcription.lectureLanguage',
  'transcription.diarizationEnabled',
  'transcription.includeSystemAudio',
] as const;

/** Null for what they may not know, too. */
export function readPluginSetting(key: string): unknown {
  const setting = PLUGIN_SETTINGS.find((known) => known === key);
  // Asked of the transcription code instead of the settings store, so plugins see the language
  // that transcription.ts falls back to.
  if (setting === 'transcription.lectureLanguage') return lectureLanguage();
  return setting ? (settingsStorage.get('settings', setting) ?? null) : null;
}

export const readPluginSettings = (): Record<string, unknown> =>
  Object.fromEntries(PLUGIN_SETTINGS.map((key) => [key, readPluginSetting(key)]));
