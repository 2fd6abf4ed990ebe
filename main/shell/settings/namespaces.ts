import path from 'node:path';
import { detectAppLanguage } from '#main/foundation/settings/language.ts';
import { SERVICES_NAMESPACE } from '#main/foundation/settings/services.ts';
import { type NamespaceOptions, settingsStorage } from '#main/foundation/settings/store.ts';
import {
  DEFAULT_MODEL_PREFERENCES,
  EMPTY_MODEL_CATALOG_STATE,
  type ModelPreferences,
  repairModelPreferences,
} from '#main/models/stored-defaults.ts';
import {
  DEFAULT_TRANSCRIPTION_LANGUAGE,
  getDefaultQuickTranscribeShortcut,
} from '#main/speech/setting-defaults.ts';
import { DEFAULT_DESKTOP_SYNC_CLAIM_STATE } from '#main/sync/claim-default.ts';
import type { DesktopProcess } from '#platform/desktop/desktop.ts';

export interface RecordingShortcutSetting {
  enabled: boolean;
  /** Modifiers and a key joined by "+", or one modifier, which is then tapped twice. */
  shortcut: string;
}

/** Off, because grabbing keys of every program is the user's own decision. */
const DEFAULT_RECORDING_SHORTCUT: RecordingShortcutSetting = {
  enabled: false,
  shortcut: 'Control+Alt+R',
};

/** What windows never read or write: the core's own state, and what has operations of its own. */
const MAIN_ONLY_NAMESPACES: ReadonlySet<string> = new Set([
  'analytics',
  'pipelineSafety',
  'desktopSync',
  'windowState',
  'codexThreads',
  'slideTextAttempts',
  'httpServer',
  'pluginWindowStates',
  'mcp',
  'apiKeys',
  'cliTools',
  'services',
]);

export const isMainOnlyNamespace = (name: string) => MAIN_ONLY_NAMESPACES.has(name);

/** Comes before any setting is read. */
export function registerStorageNamespaces(program: DesktopProcess): void {
  for (const namespace of namespaces(program)) {
    settingsStorage.registerNamespace(namespace);
    if (namespace.name === 'settings') turnDiarizationOnOnce();
    if (namespace.name === 'aiSettings') normalizeStoredModelPreferences();
  }
  if (program.platform === 'darwin' && process.arch === 'x64') transcribeInCloudOnly();
  console.log('[Storage] All namespaces registered');
}

/** Speakers are told apart by default since a later version; whoever had it off before gets it once as well. */
function turnDiarizationOnOnce(): void {
  if (settingsStorage.has('settings', 'diarizationDefaultOnMigrated')) return;
  const transcription = settingsStorage.get<Record<string, unknown>>('settings', 'transcription');
  settingsStorage.setAll('settings', {
    transcription: { ...transcription, diarizationEnabled: true },
    diarizationDefaultOnMigrated: true,
  });
}

function normalizeStoredModelPreferences(): void {
  const stored = settingsStorage.getAll<ModelPreferences>('modelPreferences');
  const repaired = repairModelPreferences(stored);
  const kinds = Object.keys(repaired) as (keyof ModelPreferences)[];
  if (kinds.some((kind) => repaired[kind].modelId !== stored[kind]?.modelId)) {
    settingsStorage.setAll('modelPreferences', repaired);
  }
}

/** For machines on which no speech model runs. */
function transcribeInCloudOnly(): void {
  if (settingsStorage.get('settings', 'cloudTranscriptionEnabled') !== true) {
    settingsStorage.set('settings', 'cloudTranscriptionEnabled', true);
  }
  const transcription = settingsStorage.get<Record<string, unknown>>('settings', 'transcription');
  if (transcription.useTranscriptionApi !== true) {
    settingsStorage.set('settings', 'transcription', { ...transcription, useTranscriptionApi: true });
  }
}

function namespaces(program: DesktopProcess): NamespaceOptions[] {
  const { platform, paths } = program;
  return [
    {
      name: 'settings',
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
        recordingShortcut: DEFAULT_RECORDING_SHORTCUT,
        recordingShortcutIntroSeen: false,
        agentAppsIntroSeen: false,
        autoSummarizeAfterRecording: false,
        autoSummaryOfferAsked: false,
        agentConnectionsAllowed: [],
        agentConnectionsLastUsed: {},
        cloudTranscriptionEnabled: false,
        openAiCompatibleApiUrl: '',
        openAiCompatibleApiKey: '',
        transcription: {
          whisperServerType: platform === 'win32' ? 'vulkan' : 'metal',
          selectedGpuDevice: 'auto',
          selectedMicrophoneId: null,
          lectureLanguage: DEFAULT_TRANSCRIPTION_LANGUAGE,
          targetTranslationLanguage: null,
          includeSystemAudio: false,
          saveAudioRecording: true,
          saveVideoRecording: false,
          videoSourceId: null,
          videoSourceName: null,
          diarizationEnabled: true,
          useTranscriptionApi: false,
        },
        quickTranscribe: { enabled: false, shortcut: getDefaultQuickTranscribeShortcut(platform) },
        calendar: { visibleCalendarIds: null },
        codex: { enabled: false, cwd: path.join(paths.home, 'Desktop', 'orvo'), fullAccess: false },
        claude: { enabled: false },
      },
    },
    { name: 'modelPreferences', defaults: DEFAULT_MODEL_PREFERENCES },
    { name: 'aiSettings', defaults: { maxMode: false, detailedSummary: false } },
    { name: 'modelCatalog', defaults: EMPTY_MODEL_CATALOG_STATE },
    { name: 'customPrompts', defaults: {} },
    { name: 'analytics', defaults: { clientId: null } },
    {
      name: 'pipelineSafety',
      defaults: {
        pipelineLoadInFlight: null,
        sttSessionInFlight: null,
        openvinoBlacklistedAtVersion: null,
        vulkanBlockedAtVersion: null,
      },
    },
    {
      name: 'auth',
      // One session a server: `session::<server>`.
      isSecret: (key) => key === 'session' || key.startsWith('session::'),
      defaults: { session: null, user: null },
    },
    {
      name: 'desktopSync',
      defaults: { claim: DEFAULT_DESKTOP_SYNC_CLAIM_STATE, claimsByUser: {}, activeProfileUserId: null },
    },
    { name: 'windowState', defaults: { width: 900, height: 670, isMaximized: false } },
    { name: 'transcriptionContext', defaults: {} },
    { name: 'codexThreads', defaults: {} },
    { name: 'slideTextAttempts', defaults: {} },
    {
      name: 'httpServer',
      isSecret: (key) => key === 'token',
      defaults: { enabled: true, port: 45623, token: '' },
    },
    {
      name: 'wiki',
      defaults: {
        selectedModelId: null,
        unavailableModelId: null,
        chatModelId: null,
        selectedEffort: null,
        selectedFastMode: false,
        ingestionJob: null,
        ingestedNoteHashes: {},
      },
    },
    { name: 'pluginWindowStates', defaults: {} },
    { name: 'routines', defaults: { routines: [], idempotencyKeys: [], runs: [] } },
    { name: 'automations', defaults: { automations: [], runs: [], firedKeys: [] } },
    // Both keep their secrets sealed by themselves.
    { name: 'mcp', defaults: { servers: [], secrets: {} } },
    { name: 'apiKeys', defaults: { services: {} } },
    { name: 'cliTools', defaults: { allowed: [] } },
    SERVICES_NAMESPACE,
  ];
}
