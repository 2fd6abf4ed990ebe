import type { DatabaseSync } from 'node:sqlite';
import {
  channelStorageColumn,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  DESKTOP_SYNC_TABLE_NAMES,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';
import { ensureChannelSchema } from './channel-schema.ts';
import { NEW_ROW_REVISION_SQL, nextRevisionSql } from './revision-sql.ts';

/**
 * The tables, indexes and triggers of every local database: the device's own and each account's. Whatever changes
 * here also needs a migration, which brings older databases to the same form.
 */

/** Last in every table that travels between devices. */
const SYNC_COLUMNS = `
  created_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_hlc TEXT NOT NULL DEFAULT ${NEW_ROW_REVISION_SQL},
  deleted_at TEXT,
  schema_version INTEGER NOT NULL DEFAULT 1`;

const ENTITY_TYPES = "('folder', 'lecture_note', 'note_component')";

/** In the order they are made: a table comes after those it refers to. */
export const TABLES = {
  // ── Synced with the cloud. `user_id` is null for rows made before signing in, `channel_id` for personal rows. ──

  folders: `CREATE TABLE IF NOT EXISTS folders (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  channel_id TEXT,
  name TEXT NOT NULL,
  parent_id TEXT REFERENCES folders(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  path TEXT NOT NULL,
  color_hue INTEGER,
  keywords TEXT,${SYNC_COLUMNS}
)`,

  // A file in the cloud's blob store; r2_key is its place there.
  file_refs: `CREATE TABLE IF NOT EXISTS file_refs (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  channel_id TEXT,
  kind TEXT NOT NULL,
  content_hash TEXT,
  r2_key TEXT NOT NULL,
  size_bytes BIGINT CHECK (size_bytes IS NULL OR size_bytes >= 0),
  mime_type TEXT,
  original_name TEXT,${SYNC_COLUMNS}
)`,

  lecture_notes: `CREATE TABLE IF NOT EXISTS lecture_notes (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  channel_id TEXT,
  folder_id TEXT REFERENCES folders(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  title TEXT,
  lecture_date DATE NOT NULL,
  status TEXT DEFAULT 'draft' CHECK (status IN ('draft', 'in_progress', 'completed')),
  type TEXT NOT NULL DEFAULT 'note' CHECK (type IN ('slide', 'note', 'legacy')),
  is_favorite INTEGER NOT NULL DEFAULT 0,
  calendar_event_id TEXT,
  calendar_event_start TEXT,
  calendar_event_end TEXT,${SYNC_COLUMNS}
)`,

  // A file on this device. Inodes may lie above 2^53: read them as text.
  file_metadata: `CREATE TABLE IF NOT EXISTS file_metadata (
  inode BIGINT PRIMARY KEY,
  file_path TEXT NOT NULL UNIQUE,
  file_name TEXT NOT NULL,
  file_size BIGINT NOT NULL,
  mime_type TEXT,
  hash_sha256 TEXT,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  last_verified DATETIME
)`,

  note_components: `CREATE TABLE IF NOT EXISTS note_components (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  channel_id TEXT,
  note_id TEXT NOT NULL REFERENCES lecture_notes(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  component_type TEXT NOT NULL,
  title TEXT NOT NULL,
  file_inode BIGINT REFERENCES file_metadata(inode) ON DELETE SET NULL,
  content_text TEXT,
  metadata TEXT,
  display_order INTEGER NOT NULL DEFAULT 0,
  file_ref_id TEXT REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE RESTRICT,${SYNC_COLUMNS}
)`,

  // Where a cloud file lies on this device.
  file_ref_local_files: `CREATE TABLE IF NOT EXISTS file_ref_local_files (
  file_ref_id TEXT PRIMARY KEY REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE CASCADE,
  file_inode BIGINT REFERENCES file_metadata(inode) ON DELETE SET NULL,
  local_cache_path TEXT,
  created_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP
)`,

  // Uploads held back after a failure.
  file_ref_upload_quarantine: `CREATE TABLE IF NOT EXISTS file_ref_upload_quarantine (
  user_id TEXT NOT NULL,
  file_ref_id TEXT NOT NULL REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE CASCADE,
  observed_updated_hlc TEXT NOT NULL,
  retry_count INTEGER NOT NULL DEFAULT 1 CHECK (retry_count >= 1),
  next_probe_at_ms BIGINT NOT NULL,
  PRIMARY KEY (user_id, file_ref_id)
)`,

  chat_sessions: `CREATE TABLE IF NOT EXISTS chat_sessions (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  channel_id TEXT,
  note_id TEXT REFERENCES lecture_notes(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  title TEXT NOT NULL,
  context_config TEXT DEFAULT '{}',${SYNC_COLUMNS}
)`,

  chat_messages: `CREATE TABLE IF NOT EXISTS chat_messages (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  channel_id TEXT,
  session_id TEXT NOT NULL REFERENCES chat_sessions(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  role TEXT NOT NULL CHECK (role IN ('user', 'assistant', 'system')),
  content TEXT NOT NULL,
  is_aborted INTEGER DEFAULT 0,
  attachments TEXT,
  message_json TEXT,
  message_status TEXT CHECK (message_status IN ('complete', 'aborted', 'legacy')),${SYNC_COLUMNS}
)`,

  // ── What the cloud says about workspaces and team spaces (channels). It may leave out any column but the ids. ──

  // The ids that the account may still see; no row in the state table means that the cloud was never asked.
  workspace_access_snapshot: `CREATE TABLE IF NOT EXISTS workspace_access_snapshot (
  kind TEXT NOT NULL CHECK (kind IN ('workspace', 'team')),
  id TEXT NOT NULL,
  PRIMARY KEY (kind, id)
)`,

  workspace_access_snapshot_state: `CREATE TABLE IF NOT EXISTS workspace_access_snapshot_state (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  checked_at TEXT NOT NULL
)`,

  workspaces: `CREATE TABLE IF NOT EXISTS workspaces (
  id TEXT PRIMARY KEY,
  name TEXT,
  summary_settings TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
)`,

  workspace_members: `CREATE TABLE IF NOT EXISTS workspace_members (
  id TEXT PRIMARY KEY,
  workspace_id TEXT NOT NULL,
  user_id TEXT NOT NULL,
  role TEXT,
  status TEXT,
  email TEXT,
  display_name TEXT,
  created_at TEXT
)`,

  channels: `CREATE TABLE IF NOT EXISTS channels (
  id TEXT PRIMARY KEY,
  workspace_id TEXT,
  archived_at TEXT,
  name TEXT NOT NULL,
  subscription_status TEXT,
  summary_settings TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
)`,

  channel_members: `CREATE TABLE IF NOT EXISTS channel_members (
  id TEXT PRIMARY KEY,
  channel_id TEXT NOT NULL,
  user_id TEXT NOT NULL,
  role TEXT NOT NULL DEFAULT 'member',
  email TEXT NOT NULL,
  display_name TEXT,
  created_at TEXT
)`,

  // ── Of this device or store only ──

  installed_plugins: `CREATE TABLE IF NOT EXISTS installed_plugins (
  id TEXT PRIMARY KEY,
  version TEXT NOT NULL,
  name TEXT NOT NULL,
  description TEXT,
  author TEXT,
  icon TEXT,
  entry TEXT NOT NULL,
  manifest_json TEXT NOT NULL,
  install_path TEXT NOT NULL,
  enabled INTEGER NOT NULL DEFAULT 1,
  granted_permissions TEXT NOT NULL DEFAULT '[]',
  installed_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  updated_at DATETIME DEFAULT CURRENT_TIMESTAMP
)`,

  plugin_storage: `CREATE TABLE IF NOT EXISTS plugin_storage (
  plugin_id TEXT NOT NULL REFERENCES installed_plugins(id) ON DELETE CASCADE,
  key TEXT NOT NULL,
  value_json TEXT NOT NULL,
  updated_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (plugin_id, key)
)`,

  speaker_profiles: `CREATE TABLE IF NOT EXISTS speaker_profiles (
  id TEXT PRIMARY KEY,
  name TEXT NOT NULL DEFAULT '',
  is_me INTEGER NOT NULL DEFAULT 0,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP
)`,

  speaker_voiceprints: `CREATE TABLE IF NOT EXISTS speaker_voiceprints (
  id TEXT PRIMARY KEY,
  note_id TEXT NOT NULL,
  speaker_id TEXT NOT NULL,
  embedding BLOB NOT NULL,
  duration REAL NOT NULL,
  cohesion REAL NOT NULL,
  model_id TEXT NOT NULL,
  profile_id TEXT REFERENCES speaker_profiles(id) ON DELETE SET NULL,
  source TEXT CHECK (source IN ('confirmed', 'auto')),
  suggested_profile_id TEXT REFERENCES speaker_profiles(id) ON DELETE SET NULL,
  suggestion_dismissed INTEGER NOT NULL DEFAULT 0,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  UNIQUE (note_id, speaker_id)
)`,

  // Removals that the cloud sent and that wait until they are verified.
  pending_sync_removals: `CREATE TABLE IF NOT EXISTS pending_sync_removals (
  table_name TEXT NOT NULL,
  row_id TEXT NOT NULL,
  received_at TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now')),
  operation_token TEXT NOT NULL DEFAULT (lower(hex(randomblob(16)))),
  PRIMARY KEY (table_name, row_id)
)`,

  // Which id a row had while ids were still integers. Kept for ever: old links and shares name the integer.
  migrated_entity_ids: `CREATE TABLE IF NOT EXISTS migrated_entity_ids (
  entity_type TEXT NOT NULL CHECK (entity_type IN ${ENTITY_TYPES}),
  old_integer_id INTEGER NOT NULL,
  new_uuid TEXT NOT NULL,
  migrated_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (entity_type, old_integer_id),
  UNIQUE (entity_type, new_uuid)
)`,

  // Plugins know rows by integers; this gives each row a lasting one.
  plugin_entity_id_aliases: `CREATE TABLE IF NOT EXISTS plugin_entity_id_aliases (
  entity_type TEXT NOT NULL CHECK (entity_type IN ${ENTITY_TYPES}),
  entity_uuid TEXT NOT NULL,
  integer_alias INTEGER NOT NULL,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  PRIMARY KEY (entity_type, entity_uuid),
  UNIQUE (entity_type, integer_alias)
)`,
} as const;

/** Holds for a message whose record is there but is no message. */
export const UNREADABLE_MESSAGE_SQL =
  "iif(json_valid(message_json), json_type(message_json, '$.parts') IS NOT 'array', message_json IS NOT NULL)";

/**
 * By name, what each covers. None is unique: a unique index on a synced table refuses rows that a download brings,
 * and the download then stands still.
 */
export const INDEXES = {
  idx_folders_parent_id: 'folders (parent_id)',
  idx_folders_path: 'folders (path)',
  idx_folders_user_hlc: 'folders (user_id, updated_hlc)',
  idx_folders_user_deleted: 'folders (user_id, deleted_at) WHERE deleted_at IS NOT NULL',
  idx_file_refs_user_hlc: 'file_refs (user_id, updated_hlc)',
  idx_file_refs_user_deleted: 'file_refs (user_id, deleted_at) WHERE deleted_at IS NOT NULL',
  idx_file_refs_user_kind: 'file_refs (user_id, kind)',
  idx_file_refs_user_content_hash: 'file_refs (user_id, content_hash) WHERE content_hash IS NOT NULL',
  idx_file_refs_user_r2_key: 'file_refs (user_id, r2_key)',
  idx_lecture_notes_folder_id: 'lecture_notes (folder_id)',
  idx_lecture_notes_status: 'lecture_notes (status)',
  idx_lecture_notes_type: 'lecture_notes (type)',
  idx_lecture_notes_user_hlc: 'lecture_notes (user_id, updated_hlc)',
  idx_lecture_notes_user_deleted: 'lecture_notes (user_id, deleted_at) WHERE deleted_at IS NOT NULL',
  idx_lecture_notes_calendar_event_id:
    'lecture_notes (calendar_event_id) WHERE calendar_event_id IS NOT NULL AND deleted_at IS NULL',
  idx_note_components_note_id: 'note_components (note_id)',
  idx_note_components_type: 'note_components (component_type)',
  idx_note_components_file: 'note_components (file_inode)',
  idx_note_components_file_ref: 'note_components (file_ref_id) WHERE file_ref_id IS NOT NULL',
  idx_note_components_user_hlc: 'note_components (user_id, updated_hlc)',
  idx_note_components_user_deleted: 'note_components (user_id, deleted_at) WHERE deleted_at IS NOT NULL',
  idx_file_ref_local_files_inode: 'file_ref_local_files (file_inode)',
  idx_file_metadata_path: 'file_metadata (file_path)',
  idx_file_metadata_hash: 'file_metadata (hash_sha256)',
  idx_chat_sessions_note_id: 'chat_sessions (note_id)',
  idx_chat_sessions_user_hlc: 'chat_sessions (user_id, updated_hlc)',
  idx_chat_sessions_user_deleted: 'chat_sessions (user_id, deleted_at) WHERE deleted_at IS NOT NULL',
  idx_chat_messages_session_id: 'chat_messages (session_id)',
  idx_chat_messages_user_hlc: 'chat_messages (user_id, updated_hlc)',
  idx_chat_messages_user_deleted: 'chat_messages (user_id, deleted_at) WHERE deleted_at IS NOT NULL',
  // Always empty but for messages that a start has yet to complete; without it each start would read every message.
  idx_chat_messages_without_record: 'chat_messages (id) WHERE message_json IS NULL',
  // Nearly always empty; without it each list of chats would read every message.
  idx_chat_messages_unreadable: `chat_messages (session_id) WHERE ${UNREADABLE_MESSAGE_SQL}`,
  // Channels were once called spaces and team spaces; the names stayed.
  idx_folders_space_id: 'folders (channel_id) WHERE channel_id IS NOT NULL',
  idx_lecture_notes_space_id: 'lecture_notes (channel_id) WHERE channel_id IS NOT NULL',
  idx_teamspace_members_space_id: 'channel_members (channel_id)',
  idx_teamspaces_workspace_id: 'channels (workspace_id)',
  idx_workspace_members_workspace_id: 'workspace_members (workspace_id)',
  idx_plugin_storage_plugin_id: 'plugin_storage (plugin_id)',
  idx_speaker_voiceprints_profile_id: 'speaker_voiceprints (profile_id)',
  idx_speaker_voiceprints_note_id: 'speaker_voiceprints (note_id)',
  idx_migrated_entity_ids_new_uuid: 'migrated_entity_ids (entity_type, new_uuid)',
  idx_plugin_entity_id_aliases_integer_alias: 'plugin_entity_id_aliases (entity_type, integer_alias)',
} as const;

export function createIndexSql(name: keyof typeof INDEXES): string {
  return `CREATE INDEX IF NOT EXISTS ${name} ON ${INDEXES[name]}`;
}

// ── Triggers ──────────────────────────────────────────────────────────────────────────────────────────────────

/** Changing one of these alone is no edit of the row. */
export const COLUMNS_WITHOUT_REVISION: ReadonlySet<string> = new Set([
  'id',
  'created_at',
  'updated_at',
  'updated_hlc',
  // The cloud fills it in when a new row first comes back: all notes would count as edited then.
  'user_id',
]);

/**
 * Gives an edited row a new revision, unless the edit brought its own (as a download does) or changed no value.
 */
function createRevisionTriggerSql(table: string): string {
  const definition = DESKTOP_SYNC_TABLE_DEFINITIONS.find((candidate) => candidate.table === table);
  if (!definition) throw new Error(`No desktop sync definition for table: ${table}`);

  const columns = definition.columns
    .filter((column) => !COLUMNS_WITHOUT_REVISION.has(column))
    .map(channelStorageColumn);
  const changed = columns.map((column) => `NEW.${column} IS NOT OLD.${column}`).join(' OR ');
  return `CREATE TRIGGER IF NOT EXISTS ${table}_updated_at
AFTER UPDATE OF ${columns.join(', ')} ON ${table}
WHEN NEW.updated_hlc = OLD.updated_hlc AND (${changed})
BEGIN
  UPDATE ${table} SET updated_at = CURRENT_TIMESTAMP, updated_hlc = ${nextRevisionSql('OLD.updated_hlc')}
  WHERE id = NEW.id;
END`;
}

type TimedTable = SyncTableName | 'file_ref_local_files' | 'installed_plugins' | 'plugin_storage';

/** By name; the revision trigger of each synced table is named `<table>_updated_at`. */
export const TRIGGERS: Readonly<Record<`${TimedTable}_updated_at`, string>> = {
  ...(Object.fromEntries(
    DESKTOP_SYNC_TABLE_NAMES.map((table) => [`${table}_updated_at`, createRevisionTriggerSql(table)]),
  ) as Record<`${SyncTableName}_updated_at`, string>),

  file_ref_local_files_updated_at: `CREATE TRIGGER IF NOT EXISTS file_ref_local_files_updated_at
AFTER UPDATE OF file_ref_id, file_inode, local_cache_path ON file_ref_local_files
BEGIN
  UPDATE file_ref_local_files SET updated_at = CURRENT_TIMESTAMP WHERE file_ref_id = NEW.file_ref_id;
END`,

  installed_plugins_updated_at: `CREATE TRIGGER IF NOT EXISTS installed_plugins_updated_at
AFTER UPDATE ON installed_plugins
BEGIN
  UPDATE installed_plugins SET updated_at = CURRENT_TIMESTAMP WHERE id = NEW.id;
END`,

  plugin_storage_updated_at: `CREATE TRIGGER IF NOT EXISTS plugin_storage_updated_at
AFTER UPDATE ON plugin_storage
BEGIN
  UPDATE plugin_storage SET updated_at = CURRENT_TIMESTAMP WHERE plugin_id = NEW.plugin_id AND key = NEW.key;
END`,
};

/** Replaces triggers that an older version left under the same names. */
export function refreshSchemaTriggers(database: DatabaseSync): void {
  for (const [name, sql] of Object.entries(TRIGGERS)) {
    database.exec(`DROP TRIGGER IF EXISTS ${name}; ${sql}`);
  }
}

// ── The whole ─────────────────────────────────────────────────────────────────────────────────────────────────

/** Adds what a database lacks; one that has it all stays as it is. */
export function createLatestSchema(database: DatabaseSync): void {
  for (const sql of Object.values(TABLES)) database.exec(sql);
  for (const name of Object.keys(INDEXES) as (keyof typeof INDEXES)[]) database.exec(createIndexSql(name));
  for (const sql of Object.values(TRIGGERS)) database.exec(sql);
  ensureChannelSchema(database);
}
