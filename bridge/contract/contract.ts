/**
 * Every operation that a window may ask of the core, and every event that the core tells windows. This folder is
 * the only place where their names are written: `domain:operation`, from the keys below.
 *
 * `operation.ts` tells how an operation is declared; the windows' client makes each answer a promise. A domain's
 * events map a name to the payload, `started` being heard through `onStarted`.
 */
import {
  type AccountsEvents,
  type AuthEvents,
  accountsOperations,
  authOperations,
  type WorkspacesEvents,
  workspacesOperations,
} from './accounts.ts';
import { type ActionsEvents, actionsOperations } from './actions.ts';
import { claudeOperations, codexOperations } from './agents.ts';
import { analyticsOperations } from './analytics.ts';
import { type AppEvents, appOperations } from './app.ts';
import { audioDevicesOperations, permissionsOperations } from './audio-devices.ts';
import {
  type CalendarEvents,
  calendarOperations,
  type RecordingChipEvents,
  recordingChipOperations,
} from './calendar.ts';
import { type ChatEvents, chatOperations } from './chat.ts';
import { type ContextMenuEvents, contextMenuOperations } from './context-menu.ts';
import { type DesktopSyncEvents, desktopSyncOperations } from './desktop-sync.ts';
import { editorMediaOperations } from './editor-media.ts';
import { foldersOperations, sidebarOperations } from './folders.ts';
import {
  type AiEvents,
  type LocalModelEvents,
  localModelOperations,
  modelCatalogOperations,
  usageOperations,
} from './language-models.ts';
import { type LectureNotesEvents, lectureNotesOperations, noteTrashOperations } from './lecture-notes.ts';
import { instagramOperations, youtubeOperations } from './media-links.ts';
import { type MeetingNotesEvents, meetingNotesOperations } from './meeting-notes.ts';
import { migrationOperations } from './migration.ts';
import { type AutoSummaryEvents, autoSummaryOperations, speakerSummariesOperations } from './note-ai.ts';
import {
  type NoteComponentsEvents,
  noteComponentsOperations,
  slideMemosOperations,
} from './note-components.ts';
import { type NotificationsEvents, notificationsOperations } from './notifications.ts';
import { type AccountData, type CallsOf, isAccountData, type Operation } from './operation.ts';
import { pdfToolkitOperations } from './pdf-toolkit.ts';
import { pluginMarketplaceOperations, pluginsOperations } from './plugins.ts';
import { recordingOperations } from './recording.ts';
import { type ScreenRecordingEvents, screenRecordingOperations } from './screen-recording.ts';
import { shortcutsOperations } from './shortcuts.ts';
import { speakerProfilesOperations } from './speaker-profiles.ts';
import { type ModelsEvents, modelsOperations } from './speech.ts';
import { type SpeechInputEvents, speechInputOperations } from './speech-input.ts';
import { type StorageEvents, storageOperations } from './storage.ts';
import { type StudyEvents, studyOperations } from './study.ts';
import { supportOperations } from './support.ts';
import { teamspacesOperations } from './teamspaces.ts';
import {
  type BackgroundTranscriptionEvents,
  backgroundTranscriptionOperations,
  contextOperations,
  type DiarizationEvents,
  diarizationOperations,
  type TranscriptGapsEvents,
  type TranscriptionEvents,
  transcriptGapsOperations,
  transcriptionOperations,
} from './transcription.ts';
import { transcriptsOperations } from './transcripts.ts';
import { type UpdateEvents, updateOperations } from './update.ts';

const declared = {
  accounts: accountsOperations,
  actions: actionsOperations,
  analytics: analyticsOperations,
  app: appOperations,
  audioDevices: audioDevicesOperations,
  auth: authOperations,
  autoSummary: autoSummaryOperations,
  backgroundTranscription: backgroundTranscriptionOperations,
  calendar: calendarOperations,
  chat: chatOperations,
  claude: claudeOperations,
  codex: codexOperations,
  context: contextOperations,
  contextMenu: contextMenuOperations,
  desktopSync: desktopSyncOperations,
  diarization: diarizationOperations,
  editorMedia: editorMediaOperations,
  folders: foldersOperations,
  instagram: instagramOperations,
  lectureNotes: lectureNotesOperations,
  localModel: localModelOperations,
  meetingNotes: meetingNotesOperations,
  migration: migrationOperations,
  modelCatalog: modelCatalogOperations,
  models: modelsOperations,
  noteComponents: noteComponentsOperations,
  noteTrash: noteTrashOperations,
  notifications: notificationsOperations,
  pdfToolkit: pdfToolkitOperations,
  permissions: permissionsOperations,
  pluginMarketplace: pluginMarketplaceOperations,
  plugins: pluginsOperations,
  recording: recordingOperations,
  recordingChip: recordingChipOperations,
  screenRecording: screenRecordingOperations,
  shortcuts: shortcutsOperations,
  sidebar: sidebarOperations,
  slideMemos: slideMemosOperations,
  speakerProfiles: speakerProfilesOperations,
  speakerSummaries: speakerSummariesOperations,
  speechInput: speechInputOperations,
  storage: storageOperations,
  study: studyOperations,
  support: supportOperations,
  teamspaces: teamspacesOperations,
  transcription: transcriptionOperations,
  transcriptGaps: transcriptGapsOperations,
  transcripts: transcriptsOperations,
  update: updateOperations,
  usage: usageOperations,
  workspaces: workspacesOperations,
  youtube: youtubeOperations,
};
type Declared = typeof declared;

export type Operations = { [D in keyof Declared]: CallsOf<Declared[D]> };

export interface Events {
  accounts: AccountsEvents;
  actions: ActionsEvents;
  ai: AiEvents;
  app: AppEvents;
  auth: AuthEvents;
  autoSummary: AutoSummaryEvents;
  backgroundTranscription: BackgroundTranscriptionEvents;
  calendar: CalendarEvents;
  chat: ChatEvents;
  contextMenu: ContextMenuEvents;
  desktopSync: DesktopSyncEvents;
  diarization: DiarizationEvents;
  lectureNotes: LectureNotesEvents;
  localModel: LocalModelEvents;
  meetingNotes: MeetingNotesEvents;
  models: ModelsEvents;
  noteComponents: NoteComponentsEvents;
  notifications: NotificationsEvents;
  recordingChip: RecordingChipEvents;
  screenRecording: ScreenRecordingEvents;
  speechInput: SpeechInputEvents;
  storage: StorageEvents;
  study: StudyEvents;
  transcriptGaps: TranscriptGapsEvents;
  transcription: TranscriptionEvents;
  update: UpdateEvents;
  workspaces: WorkspacesEvents;
}

export type Domain = keyof Operations & string;
export type EventDomain = keyof Events & string;

export type OperationName = { [D in Domain]: `${D}:${keyof Operations[D] & string}` }[Domain];
export type EventName = { [D in EventDomain]: `${D}:${keyof Events[D] & string}` }[EventDomain];

type OperationOf<N extends OperationName> = N extends `${infer D extends Domain}:${infer O}`
  ? O extends keyof Operations[D]
    ? Operations[D][O]
    : never
  : never;

export type OperationArguments<N extends OperationName> =
  OperationOf<N> extends (...args: infer A) => unknown ? A : never;
export type OperationResult<N extends OperationName> =
  OperationOf<N> extends (...args: never[]) => infer R ? Awaited<R> : never;

export type EventPayload<N extends EventName> = N extends `${infer D extends EventDomain}:${infer E}`
  ? E extends keyof Events[D]
    ? Events[D][E]
    : never
  : never;

export type AccountDomain = {
  [D in keyof Declared]: Declared[D] extends AccountData ? D : never;
}[keyof Declared];

const declarations = new Map<string, Operation>(
  Object.entries(declared).flatMap(([domain, operations]) =>
    Object.entries<Operation>(operations).map(([name, operation]) => [`${domain}:${name}`, operation]),
  ),
);

const accountDomains = new Set(
  Object.entries(declared).flatMap(([domain, operations]) => (isAccountData(operations) ? [domain] : [])),
);

/**
 * Domains that have nothing to do with anybody's notes. Their operations run outside every account: they work whoever is
 * signed in, and an account can be left while one of them runs.
 */
const PROGRAM_DOMAINS: ReadonlySet<string> = new Set<Domain>([
  'accounts',
  'analytics',
  'app',
  'audioDevices',
  'auth',
  'claude',
  'codex',
  'localModel',
  'modelCatalog',
  'models',
  'notifications',
  'pdfToolkit',
  'permissions',
  'pluginMarketplace',
  'plugins',
  'shortcuts',
  'speechInput',
  'storage',
  'support',
  'update',
]);

export function isOfProgram(operation: string): boolean {
  return PROGRAM_DOMAINS.has(operation.split(':', 1)[0] ?? '');
}

export function declarationOf(operation: string): Operation | undefined {
  return declarations.get(operation);
}

/** Of any name in such a domain, whether there is an operation of that name or not. */
export function isOnAccountData(operation: string): boolean {
  return accountDomains.has(operation.split(':', 1)[0] ?? '');
}
