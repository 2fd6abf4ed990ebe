/*
 * Each builder returns the text of one CREATE TABLE statement and runs nothing. Because of IF NOT
 * EXISTS, running it on a database that has the table changes nothing, even if the columns differ;
 * altering an existing table takes a rebuild or an added column. Synced tables share one block of
 * time and revision columns, and two builders take a parameter for a variation that some
 * migrations need.
 */
import { NEW_ROW_REVISION_SQL } from '../schema/revision-sql.ts';

/**
 * The tables as they stood before team spaces became channels: owners in `space_id`, the tables `teamspaces` and
 * `teamspace_members`. Migrations that make a table anew use these and never today's builders, so a later change of
 * the schema can't change what an old migration does.
 */

const FILE_COMPONENT_TYPES: readonly string[] = ['slides', 'recording', 'video'];

/** What a component could be when slide summaries came. */
export const LEGACY_NOTE_COMPONENT_TYPES_V4 = [
  'memo',
  'transcript',
  'summary',
  'slides',
  'recording',
  'video',
  'slide_summary',
] as const;

/** Every type that the database ever listed by name; later tables take any type. */
export const LATEST_NOTE_COMPONENT_TYPES = [
  ...LEGACY_NOTE_COMPONENT_TYPES_V4,
  'meeting_notes',
  'slide_memo',
  'slide_comment',
] as const;

/**
 * Goes last in a column list, since it ends without a comma. The defaults give a row inserted
 * without times or revision all three, and a null `deleted_at` marks a row that is not deleted.
 */
const SYNC_COLUMNS = `created_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_hlc TEXT NOT NULL DEFAULT ${NEW_ROW_REVISION_SQL},
  deleted_at TEXT,
  schema_version INTEGER NOT NULL DEFAULT 1`;

/**
 * Where foreign keys are enforced, a folder that still has subfolders can't be deleted, while a
 * changed id is passed on to them.
 */
export function createFoldersTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS folders (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  space_id TEXT,
  name TEXT NOT NULL,
  parent_id TEXT REFERENCES folders(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  path TEXT NOT NULL,
  color_hue INTEGER,
  ${SYNC_COLUMNS}
)`;
}

export function createFileRefsTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS file_refs (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  space_id TEXT,
  kind TEXT NOT NULL,
  content_hash TEXT,
  r2_key TEXT NOT NULL,
  size_bytes BIGINT CHECK (size_bytes IS NULL OR size_bytes >= 0),
  mime_type TEXT,
  original_name TEXT,
  ${SYNC_COLUMNS}
)`;
}

/**
 * A CHECK fails only on false, so a null `status` passes; `type` is barred from null by its own
 * NOT NULL.
 */
export function createLectureNotesTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS lecture_notes (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  space_id TEXT,
  folder_id TEXT REFERENCES folders(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  title TEXT,
  lecture_date DATE NOT NULL,
  status TEXT DEFAULT 'draft' CHECK (status IN ('draft', 'in_progress', 'completed')),
  type TEXT NOT NULL DEFAULT 'note' CHECK (type IN ('slide', 'note', 'legacy')),
  is_favorite INTEGER NOT NULL DEFAULT 0,
  calendar_event_id TEXT,
  calendar_event_start TEXT,
  calendar_event_end TEXT,
  ${SYNC_COLUMNS}
)`;
}

/**
 * BIGINT PRIMARY KEY is no alias of the rowid, as INTEGER would be, so SQLite doesn't fill in an
 * inode by itself. A path can belong to one inode only: when a file is replaced, the old row has
 * to give up the path first.
 */
export function createFileMetadataTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS file_metadata (
  inode BIGINT PRIMARY KEY,
  file_path TEXT NOT NULL UNIQUE,
  file_name TEXT NOT NULL,
  file_size BIGINT NOT NULL,
  mime_type TEXT,
  hash_sha256 TEXT,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  last_verified DATETIME
)`;
}

/** Components from the time when the database still checked their type, and that only files have an inode. */
export function createNoteComponentsTableSql(types: readonly string[]): string {
  const quoted = (list: readonly string[]) => list.map((type) => `'${type}'`).join(', ');
  // Whatever is not a file type must have no inode. From the V4 list this leaves memo, transcript,
  // summary and slide_summary. A 'slides' row without an inode is refused, and so is a 'memo' row
  // with one.
  const textTypes = types.filter((type) => !FILE_COMPONENT_TYPES.includes(type));

  return `CREATE TABLE IF NOT EXISTS note_components (
  id TEXT PRIMARY KEY,
  note_id TEXT NOT NULL REFERENCES lecture_notes(id) ON DELETE CASCADE,
  component_type TEXT NOT NULL CHECK (component_type IN (${quoted(types)})),
  title TEXT NOT NULL,
  file_inode BIGINT REFERENCES file_metadata(inode) ON DELETE SET NULL,
  content_text TEXT,
  metadata TEXT,
  display_order INTEGER DEFAULT 0,
  created_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  updated_at DATETIME DEFAULT CURRENT_TIMESTAMP,
  CHECK (
    (component_type IN (${quoted(FILE_COMPONENT_TYPES)}) AND file_inode IS NOT NULL) OR
    (component_type IN (${quoted(textTypes)}) AND file_inode IS NULL)
  )
)`;
}

/**
 * Deleting a note no longer takes its components along: RESTRICT refuses the deletion while any
 * row still refers to it, even one marked with `deleted_at`. A null `display_order` is refused
 * too, so rows copied from the older table need a number there.
 */
export function createLatestNoteComponentsTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS note_components (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  space_id TEXT,
  note_id TEXT NOT NULL REFERENCES lecture_notes(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  component_type TEXT NOT NULL,
  title TEXT NOT NULL,
  file_inode BIGINT REFERENCES file_metadata(inode) ON DELETE SET NULL,
  content_text TEXT,
  metadata TEXT,
  display_order INTEGER NOT NULL DEFAULT 0,
  file_ref_id TEXT REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  ${SYNC_COLUMNS}
)`;
}

/**
 * At most one local file for each file ref, and it goes when the ref goes. Losing the metadata row
 * only clears the inode; the cache path stays.
 */
export function createFileRefLocalFilesTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS file_ref_local_files (
  file_ref_id TEXT PRIMARY KEY REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE CASCADE,
  file_inode BIGINT REFERENCES file_metadata(inode) ON DELETE SET NULL,
  local_cache_path TEXT,
  created_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  updated_at DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP
)`;
}

/**
 * One row for each user and file ref. The count starts at 1 and can't be 0, and the time of the
 * next probe has no default, so the insert must give it.
 */
export function createFileRefUploadQuarantineTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS file_ref_upload_quarantine (
  user_id TEXT NOT NULL,
  file_ref_id TEXT NOT NULL REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE CASCADE,
  observed_updated_hlc TEXT NOT NULL,
  retry_count INTEGER NOT NULL DEFAULT 1 CHECK (retry_count >= 1),
  next_probe_at_ms BIGINT NOT NULL,
  PRIMARY KEY (user_id, file_ref_id)
)`;
}

/**
 * `note_id` may be null, which `allowChatsWithoutNote` relies on when it rebuilds with this
 * layout. The default of `context_config` applies only when the column is left out; an explicit
 * null is stored as null.
 */
export function createChatSessionsTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS chat_sessions (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  space_id TEXT,
  note_id TEXT REFERENCES lecture_notes(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  title TEXT NOT NULL,
  context_config TEXT DEFAULT '{}',
  ${SYNC_COLUMNS}
)`;
}

/**
 * Without the flag the table lacks `is_aborted`, as it was before `addAbortedFlag` adds it. A null
 * `message_status` passes its CHECK.
 */
export function createChatMessagesTableSql(includeIsAborted = false): string {
  return `CREATE TABLE IF NOT EXISTS chat_messages (
  id TEXT PRIMARY KEY,
  user_id TEXT,
  space_id TEXT,
  session_id TEXT NOT NULL REFERENCES chat_sessions(id) ON UPDATE CASCADE ON DELETE RESTRICT,
  role TEXT NOT NULL CHECK (role IN ('user', 'assistant', 'system')),
  content TEXT NOT NULL,${includeIsAborted ? '\n  is_aborted INTEGER DEFAULT 0,' : ''}
  attachments TEXT,
  message_json TEXT,
  message_status TEXT CHECK (message_status IN ('complete', 'aborted', 'legacy')),
  ${SYNC_COLUMNS}
)`;
}

export function createTeamspacesTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS teamspaces (
  id TEXT PRIMARY KEY,
  workspace_id TEXT,
  archived_at TEXT,
  name TEXT NOT NULL,
  subscription_status TEXT,
  summary_settings TEXT,
  created_at TEXT,
  updated_at TEXT,
  deleted_at TEXT
)`;
}

/**
 * `space_id` has no foreign key, so members can be stored before their team space, and deleting
 * the space leaves them behind.
 */
export function createTeamspaceMembersTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS teamspace_members (
  id TEXT PRIMARY KEY,
  space_id TEXT NOT NULL,
  user_id TEXT NOT NULL,
  role TEXT NOT NULL DEFAULT 'member',
  email TEXT NOT NULL,
  display_name TEXT,
  created_at TEXT
)`;
}

/**
 * A speaker has one voiceprint in a note, so a second insert for the same pair conflicts. Deleting
 * a profile clears the links to it but keeps the embedding.
 */
export function createSpeakerVoiceprintsTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS speaker_voiceprints (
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
)`;
}

/**
 * A row can wait for removal only once per table, so a plain second insert conflicts. The token is
 * 16 random bytes as 32 lowercase hex digits, new for each insert that leaves it out.
 * `received_at` has milliseconds and a Z, unlike the CURRENT_TIMESTAMP columns above.
 */
export function createPendingSyncRemovalsTableSql(): string {
  return `CREATE TABLE IF NOT EXISTS pending_sync_removals (
  table_name TEXT NOT NULL,
  row_id TEXT NOT NULL,
  received_at TEXT NOT NULL DEFAULT (strftime('%Y-%m-%dT%H:%M:%fZ', 'now')),
  operation_token TEXT NOT NULL DEFAULT (lower(hex(randomblob(16)))),
  PRIMARY KEY (table_name, row_id)
)`;
}
