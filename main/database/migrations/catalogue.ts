/*
 * Lists the numbered steps that bring an older database to the latest schema, and leaves out those
 * that would harm a newer one. An entry ties a version and a name to a function from a
 * neighbouring module; loading this list changes no database. Some steps build on earlier ones: 27
 * runs the work of 22 again for ids that were left numeric, and 40 replaces the triggers of 31.
 * Steps that convert Markdown name `loadMarkdown` as their preparation. Many steps go through
 * `beforeChannels`, which looks at the database when the step runs and does nothing if
 * `lecture_notes` already has `channel_id`.
 */
import type { DatabaseSync } from 'node:sqlite';
import { columnExists } from '../schema/tables.ts';
import { giveChatsUuids } from './chat-ids.ts';
import {
  addAbortedFlag,
  addChatTables,
  addMessageAttachments,
  addMessageRecords,
  allowChatsWithoutNote,
} from './chat-tables.ts';
import { allowComponentType, keepOneSummaryPerNote } from './component-types.ts';
import { replaceRevisionTriggers } from './earlier-indexes.ts';
import { LATEST_NOTE_COMPONENT_TYPES, LEGACY_NOTE_COMPONENT_TYPES_V4 } from './earlier-tables.ts';
import { giveEntitiesUuids } from './entity-ids.ts';
import {
  addPendingRemovals,
  addPluginTables,
  addSpeakerTables,
  addUploadQuarantine,
} from './local-tables.ts';
import { clearUnmappedNoteIds, rewriteRemainingNoteIds } from './message-note-ids.ts';
import type { Migration } from './migration.ts';
import {
  addCalendarEvents,
  addFolderColour,
  allowNotesWithoutFolder,
  allowNotesWithoutTitle,
  markNotesAsLegacy,
  mergeVoiceNotesIntoNotes,
  removeFolderDisplayOrder,
  removeNoteDisplayOrder,
} from './notes-and-folders.ts';
import { loadMarkdown, markRichTextFormat, storeAsRichText } from './rich-text-content.ts';
import { addFolderKeywords, dropUniqueIndexes } from './sync-indexes.ts';
import { prepareForSync } from './sync-preparation.ts';
import {
  addSubscriptionStatus,
  addSummarySettings,
  addTeamSpaces,
  addWorkspaces,
  moveOwnershipIntoMembership,
} from './team-spaces.ts';
import { repairTranscriptsAndIds } from './transcripts.ts';

/**
 * Every migration in the order it runs. A new database starts with the latest schema and records all of these
 * versions as done, so an entry may never be added in the middle or renumbered.
 */
export const MIGRATIONS: readonly Migration[] = [
  {
    version: 1,
    name: 'make lecture_notes.folder_id nullable',
    disableForeignKeys: true,
    apply: beforeChannels(allowNotesWithoutFolder),
  },
  {
    version: 2,
    name: 'remove folders.display_order',
    disableForeignKeys: true,
    apply: beforeChannels(removeFolderDisplayOrder),
  },
  {
    version: 3,
    name: 'remove lecture_notes.display_order',
    disableForeignKeys: true,
    apply: beforeChannels(removeNoteDisplayOrder),
  },
  {
    version: 4,
    name: 'add slide_summary note component type',
    disableForeignKeys: true,
    apply: beforeChannels((database) =>
      allowComponentType(database, 'slide_summary', LEGACY_NOTE_COMPONENT_TYPES_V4),
    ),
  },
  { version: 5, name: 'add chat sessions and messages tables', apply: beforeChannels(addChatTables) },
  { version: 6, name: 'add chat_messages.is_aborted', apply: beforeChannels(addAbortedFlag) },
  {
    version: 7,
    name: 'add meeting_notes note component type',
    disableForeignKeys: true,
    apply: beforeChannels((database) =>
      allowComponentType(database, 'meeting_notes', LATEST_NOTE_COMPONENT_TYPES),
    ),
  },
  {
    version: 8,
    name: 'deduplicate summary note components',
    apply: beforeChannels(keepOneSummaryPerNote),
  },
  {
    version: 9,
    name: 'migrate memo and meeting_notes content_text to slate json',
    prepare: loadMarkdown,
    apply: beforeChannels((database) => storeAsRichText(database, ['memo', 'meeting_notes'])),
  },
  {
    version: 10,
    name: 'migrate summary content_text from markdown to slate json',
    prepare: loadMarkdown,
    apply: beforeChannels((database) => storeAsRichText(database, ['summary'])),
  },
  {
    version: 11,
    name: 'add local plugin registry and storage tables',
    apply: beforeChannels(addPluginTables),
  },
  {
    version: 12,
    name: "add lecture_notes.type and mark existing notes as 'legacy'",
    apply: beforeChannels(markNotesAsLegacy),
  },
  {
    version: 13,
    name: 'add slide_memo note component type',
    disableForeignKeys: true,
    apply: beforeChannels((database) =>
      allowComponentType(database, 'slide_memo', LATEST_NOTE_COMPONENT_TYPES),
    ),
  },
  { version: 14, name: 'add folders.color_hue', apply: beforeChannels(addFolderColour) },
  {
    version: 15,
    name: 'make chat_sessions.note_id nullable',
    disableForeignKeys: true,
    apply: beforeChannels(allowChatsWithoutNote),
  },
  // These two also run at each start, whatever the age of the database.
  { version: 16, name: 'add chat_messages.attachments', apply: addMessageAttachments },
  { version: 17, name: 'add AI SDK chat message JSON', apply: addMessageRecords },
  {
    version: 18,
    name: 'merge voice_note into note and tighten the type constraint',
    disableForeignKeys: true,
    apply: beforeChannels(mergeVoiceNotesIntoNotes),
  },
  {
    version: 19,
    name: 'add calendar event link columns to lecture_notes',
    apply: beforeChannels(addCalendarEvents),
  },
  {
    version: 20,
    name: 'add slide_comment note component type',
    disableForeignKeys: true,
    apply: beforeChannels((database) =>
      allowComponentType(database, 'slide_comment', LATEST_NOTE_COMPONENT_TYPES),
    ),
  },
  {
    version: 21,
    name: 'make lecture_notes.title nullable',
    disableForeignKeys: true,
    apply: beforeChannels(allowNotesWithoutTitle),
  },
  {
    version: 22,
    name: 'migrate synced entity ids to uuidv7 text',
    disableForeignKeys: true,
    apply: beforeChannels(giveEntitiesUuids),
  },
  {
    version: 23,
    name: 'rewrite historical chat message note ids to uuid',
    apply: beforeChannels(rewriteRemainingNoteIds),
  },
  {
    version: 24,
    name: 'clear unmapped historical chat message note ids',
    apply: beforeChannels(clearUnmappedNoteIds),
  },
  {
    version: 25,
    name: 'migrate chat ids to uuidv7 text',
    disableForeignKeys: true,
    apply: beforeChannels(giveChatsUuids),
  },
  {
    version: 26,
    name: 'repair transcript component ids and duplicates',
    apply: beforeChannels(repairTranscriptsAndIds),
  },
  {
    version: 27,
    name: 'repair numeric text entity ids after uuid migration',
    disableForeignKeys: true,
    apply: beforeChannels(giveEntitiesUuids),
  },
  {
    version: 28,
    name: 'prepare desktop note schema for sync',
    disableForeignKeys: true,
    apply: prepareForSync,
  },
  {
    version: 29,
    name: 'add desktop content compatibility metadata',
    apply: beforeChannels(markRichTextFormat),
  },
  {
    version: 30,
    name: 'add speaker profiles and voiceprints (local-only)',
    apply: beforeChannels(addSpeakerTables),
  },
  {
    version: 31,
    name: 'scope synced triggers to wire columns',
    apply: beforeChannels((database) => replaceRevisionTriggers(database, 'every-write')),
  },
  {
    version: 32,
    name: 'drop unique indexes on synced tables (they wedge PowerSync downloads)',
    apply: dropUniqueIndexes,
  },
  {
    version: 33,
    name: 'add teamspaces: space_id on synced tables + teamspace tables',
    apply: beforeChannels(addTeamSpaces),
  },
  {
    version: 34,
    name: 'teamspace ownership as membership role (add role, drop owner_user_id)',
    apply: beforeChannels(moveOwnershipIntoMembership),
  },
  { version: 35, name: 'add teamspaces.subscription_status', apply: beforeChannels(addSubscriptionStatus) },
  {
    version: 36,
    name: 'add pending sync removals staging (mass-removal breaker)',
    apply: addPendingRemovals,
  },
  { version: 37, name: 'add local blob upload quarantine', apply: addUploadQuarantine },
  {
    version: 38,
    name: 'teamspaces.summary_settings for team summary templates',
    apply: beforeChannels(addSummarySettings),
  },
  { version: 39, name: 'add company metadata and team workspace relationship', apply: addWorkspaces },
  {
    version: 40,
    name: 'preserve sync revisions on unchanged writes',
    // The same function as in version 31, with another rule for when a revision changes. A
    // database from version 30 gets the 'every-write' triggers first and ends with the
    // 'changed-value' ones, so this has to stay behind 31. It must not be wrapped in
    // `beforeChannels`: a database that has `channel_id` would skip it and keep the earlier
    // triggers. If the list of applied versions were lost there, 31 would be skipped and this
    // would run again, with the same triggers as the result.
    apply: (database) => replaceRevisionTriggers(database, 'changed-value'),
  },
  { version: 41, name: 'add folders.keywords', apply: addFolderKeywords },
];

/**
 * For what was done with long before team spaces became channels (version 39). Should the list of applied versions
 * ever be lost, running it on a newer database would undo later changes, such as the types of notes.
 */
function beforeChannels(apply: Migration['apply']): Migration['apply'] {
  // The column is looked up when the step runs, not when the list is built, so each step sees what
  // the ones before it left. With `channel_id` present, version 12 returns quietly and no note is
  // marked 'legacy' again. Only `apply` is guarded; `prepare` and `disableForeignKeys` of an entry
  // are not. Its result is dropped, so `apply` must be done when it returns. A step meant for
  // databases with channels must stay unwrapped, or it would be skipped. MIGRATIONS calls
  // beforeChannels above its declaration, which works for a function declaration but would throw
  // for a const.
  return (database: DatabaseSync) => {
    if (!columnExists(database, 'lecture_notes', 'channel_id')) apply(database);
  };
}
