/**
 * Which tables and columns travel between devices, by the names they have on the way. The database stores a few of
 * them under other names (`channelStorageTable`, `channelStorageColumn`).
 *
 * A listed column is overwritten whenever its row is downloaded. So what is true of this device only, such as the
 * inode of a component's file, must stay off the lists.
 */
export interface SyncTableDefinition {
  readonly table: string;
  readonly columns: readonly string[];
}

const REVISION_COLUMNS = ['created_at', 'updated_at', 'updated_hlc', 'deleted_at', 'schema_version'] as const;

/** Uploaded and downloaded; parents before the rows that refer to them. */
export const DESKTOP_SYNC_TABLE_DEFINITIONS = [
  {
    table: 'folders',
    columns: [
      'id',
      'user_id',
      'space_id',
      'name',
      'parent_id',
      'path',
      'color_hue',
      'keywords',
      ...REVISION_COLUMNS,
    ],
  },
  {
    table: 'file_refs',
    columns: [
      'id',
      'user_id',
      'space_id',
      'kind',
      'content_hash',
      'r2_key',
      'size_bytes',
      'mime_type',
      'original_name',
      ...REVISION_COLUMNS,
    ],
  },
  {
    table: 'lecture_notes',
    columns: [
      'id',
      'user_id',
      'space_id',
      'folder_id',
      'title',
      'lecture_date',
      'status',
      'type',
      'is_favorite',
      'calendar_event_id',
      'calendar_event_start',
      'calendar_event_end',
      ...REVISION_COLUMNS,
    ],
  },
  {
    table: 'note_components',
    columns: [
      'id',
      'user_id',
      'space_id',
      'note_id',
      'component_type',
      'title',
      'content_text',
      'metadata',
      'display_order',
      'file_ref_id',
      ...REVISION_COLUMNS,
    ],
  },
  {
    table: 'chat_sessions',
    columns: ['id', 'user_id', 'space_id', 'note_id', 'title', 'context_config', ...REVISION_COLUMNS],
  },
  {
    table: 'chat_messages',
    columns: [
      'id',
      'user_id',
      'space_id',
      'session_id',
      'role',
      'content',
      'is_aborted',
      'attachments',
      'message_json',
      'message_status',
      ...REVISION_COLUMNS,
    ],
  },
] as const satisfies readonly SyncTableDefinition[];

export type SyncTableName = (typeof DESKTOP_SYNC_TABLE_DEFINITIONS)[number]['table'];

export const DESKTOP_SYNC_TABLE_NAMES: readonly SyncTableName[] = DESKTOP_SYNC_TABLE_DEFINITIONS.map(
  (definition) => definition.table,
);

/** Decided by the server and never uploaded. */
export const DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_DEFINITIONS: readonly SyncTableDefinition[] = [
  {
    table: 'teamspaces',
    columns: [
      'id',
      'workspace_id',
      'archived_at',
      'name',
      'subscription_status',
      'summary_settings',
      'created_at',
      'updated_at',
      'deleted_at',
    ],
  },
  {
    table: 'teamspace_members',
    columns: ['id', 'space_id', 'user_id', 'role', 'email', 'display_name', 'created_at'],
  },
  {
    table: 'workspaces',
    columns: ['id', 'name', 'summary_settings', 'created_at', 'updated_at', 'deleted_at'],
  },
  {
    table: 'workspace_members',
    columns: ['id', 'workspace_id', 'user_id', 'role', 'status', 'email', 'display_name', 'created_at'],
  },
];

export const DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_NAMES: readonly string[] =
  DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_DEFINITIONS.map((definition) => definition.table);

export function channelStorageTable(wireTable: string): string {
  if (wireTable === 'teamspaces') return 'channels';
  if (wireTable === 'teamspace_members') return 'channel_members';
  return wireTable;
}

export function channelStorageColumn(wireColumn: string): string {
  return wireColumn === 'space_id' ? 'channel_id' : wireColumn;
}
