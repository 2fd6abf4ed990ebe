import type { ModelCatalogState } from './models/model-catalog.ts';
import type { CustomSummaryPrompt } from './notes/summary-choices.ts';
import type { SupportedUiLanguage } from './ui-language.ts';

/**
 * Every namespace of settings and what it holds. A namespace is defined once, in the room that owns it, where its
 * defaults stand; that room adds its type here:
 *
 *     declare module '#shared/settings.ts' {
 *       interface SettingsNamespaces {
 *         windowState: WindowState;
 *       }
 *     }
 *
 * Below stand those that windows read and write as well. A setting without a default is optional.
 */
export interface SettingsNamespaces {
  settings: Settings;
  modelPreferences: ModelPreferences;
  modelCatalog: ModelCatalogState;
  aiSettings: { settings: AiSettings };
  customPrompts: { prompts: { summary?: CustomSummaryPrompt; slideSummary?: unknown } };
  wiki: WikiSettings;
}

export type SettingsNamespace = keyof SettingsNamespaces;

type Field<T> = keyof T & string;

/** A setting, or with a dot a part of one: "transcription.lectureLanguage". */
export type SettingKey<T> =
  | Field<T>
  | {
      [K in Field<T>]-?: NonNullable<T[K]> extends readonly unknown[]
        ? never
        : NonNullable<T[K]> extends object
          ? `${K}.${Field<NonNullable<T[K]>>}`
          : never;
    }[Field<T>];

export type SettingValue<T, K extends string> = K extends keyof T
  ? T[K]
  : K extends `${infer Setting}.${infer Part}`
    ? Setting extends keyof T
      ? SettingValue<NonNullable<T[Setting]>, Part>
      : never
    : never;

/** What belongs to no room of its own; the user finds most of it on the pages of the settings. */
export interface Settings {
  language: SupportedUiLanguage;
  theme: 'system' | 'light' | 'dark';
  trayEnabled: boolean;
  menuBarMeetingEnabled: boolean;
  autoSave: boolean;
  /** In seconds. */
  autoSaveInterval: number;
  meetingNotificationsEnabled: boolean;
  recordingChipEnabled: boolean;
  recordingShortcut: RecordingShortcutSetting;
  recordingShortcutIntroSeen: boolean;
  agentAppsIntroSeen: boolean;
  autoSummarizeAfterRecording: boolean;
  autoSummaryOfferAsked: boolean;
  agentConnectionsAllowed: string[];
  agentConnectionsLastUsed: Record<string, unknown>;
  cloudTranscriptionEnabled: boolean;
  openAiCompatibleApiUrl: string;
  openAiCompatibleApiKey: string;
  transcription: TranscriptionSettings;
  /** The keys of dictation, written in the same way. */
  quickTranscribe: { enabled: boolean; shortcut: string; onDevice?: boolean };
  calendar: { visibleCalendarIds: string[] | null };
  codex: { enabled: boolean; cwd: string; fullAccess: boolean };
  claude: { enabled: boolean };
  /** Speakers are told apart by default since a later version; those who had it off before got it once as well. */
  diarizationDefaultOnMigrated?: boolean;
  /** Tells the first start after an update. */
  lastRunVersion?: string;
}

export interface RecordingShortcutSetting {
  enabled: boolean;
  /** Modifiers and a key joined by "+", or one modifier, which is then tapped twice. */
  shortcut: string;
}

export interface TranscriptionSettings {
  /** The engine family that the choice of a backend starts from. */
  whisperServerType: 'vulkan' | 'metal' | 'coreml';
  /** The place of a graphics card in the list, or "auto". */
  selectedGpuDevice: 'auto' | number;
  selectedMicrophoneId: string | null;
  /** Empty until the user has chosen one; `spokenLanguage` tells what it is then. */
  lectureLanguage: string;
  targetTranslationLanguage: string | null;
  includeSystemAudio: boolean;
  saveAudioRecording: boolean;
  saveVideoRecording: boolean;
  videoSourceId: string | null;
  videoSourceName: string | null;
  diarizationEnabled: boolean;
  useTranscriptionApi: boolean;
}

export interface AiSettings {
  /** Higher quality, for more of the allowance. */
  maxMode: boolean;
  detailedSummary: boolean;
}

export interface WikiSettings {
  selectedModelId: string | null;
  unavailableModelId: string | null;
  chatModelId: string | null;
  selectedEffort: string | null;
  selectedFastMode: boolean;
  ingestionJob: object | null;
  ingestedNoteHashes: Record<string, string>;
}

/** What each kind of text is written with. */
export type ModelPreferences = Record<
  'summary' | 'slideSummary' | 'extra' | 'chat' | 'meetingNotes',
  { modelId: string }
>;
