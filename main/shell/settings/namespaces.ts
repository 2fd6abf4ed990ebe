/*
 * Tells the settings store about each namespace at startup, the core's own first and those of the
 * rooms last. The store throws when an unregistered namespace is read and refuses to write to one,
 * so the steps that touch stored values stand between or after the registrations they depend on.
 */
import { AUTH_SETTINGS } from '#main/accounts/settings.ts';
import { AUTOMATIONS_SETTINGS, ROUTINES_SETTINGS } from '#main/automations/settings.ts';
import type { Room } from '#main/foundation/room.ts';
import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { settingsStorage } from '#main/foundation/settings/store.ts';
import {
  CODEX_THREADS,
  MODEL_CATALOG,
  MODEL_PREFERENCES,
  repairStoredModelPreferences,
} from '#main/models/settings.ts';
import { AI_SETTINGS, CUSTOM_PROMPTS, SLIDE_TEXT_ATTEMPTS } from '#main/note-ai/settings.ts';
import { PIPELINE_SAFETY, transcribeInCloudOnly, turnDiarizationOnOnce } from '#main/speech/settings.ts';
import { DESKTOP_SYNC_SETTINGS } from '#main/sync/settings.ts';
import { ANALYTICS_SETTINGS } from '#main/telemetry/settings.ts';
import { TRANSCRIPTION_CONTEXT_SETTINGS, YT_DLP_SETTINGS } from '#main/transcription/settings.ts';
import { WIKI_SETTINGS } from '#main/wiki/settings.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { WINDOW_STATE } from '../windows/window-state.ts';
import { generalSettings } from './general.ts';

/** Comes before any setting is read. */
export function registerStorageNamespaces(program: DesktopProcess, rooms: readonly Room[] = []): void {
  settingsStorage.registerNamespace(generalSettings(program));
  turnDiarizationOnOnce();
  settingsStorage.registerNamespace(MODEL_PREFERENCES);
  settingsStorage.registerNamespace(AI_SETTINGS);
  // Waits for both model preferences and AI settings to be registered; moved above either of them,
  // it could meet a namespace the store doesn't know.
  repairStoredModelPreferences();
  // A room without settings adds nothing: rooms with [a, b], none and [c] append a, b, c to the
  // list.
  for (const namespace of [
    MODEL_CATALOG,
    CUSTOM_PROMPTS,
    ANALYTICS_SETTINGS,
    PIPELINE_SAFETY,
    AUTH_SETTINGS,
    DESKTOP_SYNC_SETTINGS,
    WINDOW_STATE,
    TRANSCRIPTION_CONTEXT_SETTINGS,
    YT_DLP_SETTINGS,
    CODEX_THREADS,
    SLIDE_TEXT_ATTEMPTS,
    WIKI_SETTINGS,
    ROUTINES_SETTINGS,
    AUTOMATIONS_SETTINGS,
    SERVICES_NAMESPACE,
    ...rooms.flatMap(({ settings = [] }) => settings),
  ]) {
    settingsStorage.registerNamespace(namespace);
  }
  // process.arch names the architecture Node was built for, so an x64 build that runs translated
  // on an ARM Mac counts here too.
  if (program.platform === 'darwin' && process.arch === 'x64') transcribeInCloudOnly();
  console.log('[Storage] All namespaces registered');
}
