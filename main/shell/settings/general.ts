/*
 * Describes the namespace 'settings' to the store: its name, which key is secret, and the value
 * each key has before the user changes it. Language, transcription, the quick transcribe shortcut
 * and the Codex folder depend on the process handed in, so the description is built by a call and
 * can't be one shared constant. Calling it registers nothing; whoever calls it passes the result
 * to the store.
 */
import path from 'node:path';
import { detectAppLanguage } from '#main/foundation/settings/language.ts';
import type { NamespaceOptions } from '#main/foundation/settings/store.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';
import { defaultTranscriptionSettings } from '#shared/recording/transcription-settings.ts';
import { getDefaultQuickTranscribeShortcut } from '#shared/shortcut.ts';

/** The namespace whose settings belong to no room alone. */
export function generalSettings(program: DesktopProcess): NamespaceOptions<'settings'> {
  const { platform, paths } = program;
  return {
    name: 'settings',
    // Must match the key under defaults letter for letter. Secret keys are left out when a window
    // reads all settings at once, and their values out of change events.
    isSecret: (key) => key === 'openAiCompatibleApiKey',
    defaults: {
      language: detectAppLanguage(program),
      theme: 'system',
      trayEnabled: false,
      menuBarMeetingEnabled: false,
      autoSave: true,
      autoSaveInterval: 30,
      meetingNotificationsEnabled: true,
      recordingChipEnabled: true,
      // Tapped twice. Off, because listening for keys in every program is the user's own decision.
      recordingShortcut: { enabled: false, shortcut: 'Control' },
      recordingShortcutIntroSeen: false,
      agentAppsIntroSeen: false,
      autoSummarizeAfterRecording: false,
      autoSummaryOfferAsked: false,
      agentConnectionsAllowed: [],
      agentConnectionsLastUsed: {},
      cloudTranscriptionEnabled: false,
      openAiCompatibleApiUrl: '',
      openAiCompatibleApiKey: '',
      transcription: defaultTranscriptionSettings(platform),
      quickTranscribe: { enabled: false, shortcut: getDefaultQuickTranscribeShortcut(platform) },
      calendar: { visibleCalendarIds: null },
      codex: { enabled: false, cwd: path.join(paths.home, 'Desktop', 'orvo'), fullAccess: false },
      claude: { enabled: false },
    },
  };
}
