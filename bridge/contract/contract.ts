/**
 * Every operation that a window may ask of the core, and every event that the core tells windows. This folder is
 * the only place where their names are written: `domain:operation`, from the keys below.
 *
 * A domain's operations are an interface whose methods name their arguments and results as the core sees them;
 * the windows' client makes each result a promise. Its events map a name to the payload, `started` being heard
 * through `onStarted`.
 */
import type {
  AccountsOperations,
  AuthEvents,
  AuthOperations,
  WorkspacesEvents,
  WorkspacesOperations,
} from './accounts.ts';
import type { ActionsEvents, ActionsOperations } from './actions.ts';
import type { AnalyticsOperations } from './analytics.ts';
import type { AppEvents, AppOperations } from './app.ts';
import type { ContextMenuEvents, ContextMenuOperations } from './context-menu.ts';
import type { DesktopSyncEvents } from './desktop-sync.ts';
import type { FoldersOperations, SidebarOperations } from './folders.ts';
import type { LectureNotesEvents, LectureNotesOperations, NoteTrashOperations } from './lecture-notes.ts';
import type {
  NoteComponentsEvents,
  NoteComponentsOperations,
  SlideMemosOperations,
} from './note-components.ts';
import type { NotificationsEvents, NotificationsOperations } from './notifications.ts';
import type { ModelsEvents, ModelsOperations, RecordingEvents } from './speech.ts';
import type { StorageEvents, StorageOperations } from './storage.ts';
import type { SupportOperations } from './support.ts';
import type { UpdateEvents, UpdateOperations } from './update.ts';

export interface Operations {
  accounts: AccountsOperations;
  actions: ActionsOperations;
  analytics: AnalyticsOperations;
  app: AppOperations;
  auth: AuthOperations;
  contextMenu: ContextMenuOperations;
  folders: FoldersOperations;
  lectureNotes: LectureNotesOperations;
  models: ModelsOperations;
  noteComponents: NoteComponentsOperations;
  noteTrash: NoteTrashOperations;
  notifications: NotificationsOperations;
  sidebar: SidebarOperations;
  slideMemos: SlideMemosOperations;
  storage: StorageOperations;
  support: SupportOperations;
  update: UpdateOperations;
  workspaces: WorkspacesOperations;
}

export interface Events {
  actions: ActionsEvents;
  app: AppEvents;
  auth: AuthEvents;
  contextMenu: ContextMenuEvents;
  desktopSync: DesktopSyncEvents;
  lectureNotes: LectureNotesEvents;
  models: ModelsEvents;
  noteComponents: NoteComponentsEvents;
  notifications: NotificationsEvents;
  recording: RecordingEvents;
  storage: StorageEvents;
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

/**
 * The domains whose operations a window may address to a named account. The core's routing and the windows'
 * client both read this list.
 */
export const ACCOUNT_DATA_DOMAINS = [
  'sidebar',
  'folders',
  'lectureNotes',
  'noteComponents',
  'teamspaces',
  'workspaces',
  'chat',
  'meetingNotes',
  'desktopSync',
  'editorMedia',
  'share',
  'autoSummary',
  'automations',
  'recording',
  'context',
  'study',
] as const;
