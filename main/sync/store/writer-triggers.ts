import type { DatabaseSync } from 'node:sqlite';
import { rawSql, type SqlFragment, sql } from '#main/database/store/sql.ts';
import {
  channelStorageColumn,
  channelStorageTable,
  DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_DEFINITIONS,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';
import { NOTE_MEMO_COMPONENT_TYPE } from '#shared/notes/note-memo.ts';
import { REFUSED_FILE_TRIGGER } from '../files/versions.ts';
import { ARRIVED_ROW_TRIGGER } from '../upload/arriving-rows.ts';

/**
 * Temporary triggers of the one connection that writes. They leave no trace in the file: a changed schema would make
 * the next start look through all of it.
 *
 * None says `OR IGNORE`: the engine writes by upserts, and SQLite then forgets what a trigger says of conflicts. Only an
 * `ON CONFLICT` of its own holds.
 */

/** What a table calls the note that its rows belong to. */
const NOTE_COLUMNS: Readonly<Record<string, string>> = { lecture_notes: 'id', note_components: 'note_id' };

/** A download may change them also where it brings nothing that anybody sees, as after each upload. */
const UNSEEN_COLUMNS: ReadonlySet<string> = new Set([
  'user_id',
  'created_at',
  'updated_at',
  'updated_hlc',
  'schema_version',
]);

/** Each says where a row belongs, or that it is gone, which other rows may count on: their order in the queue stays. */
const PLACING_COLUMNS = ['channel_id', 'folder_id', 'parent_id', 'note_id', 'session_id', 'deleted_at'];

/** All of an entry before its values: `{"op":"PUT","id":"…","type":"folders","`. */
const rowOf = (data: string) => `substr(${data}, 1, instr(${data}, '"data":'))`;
const isPatch = (data: string) => `substr(${data}, 1, 13) = '{"op":"PATCH"'`;

/** `is_download` tells the engine's own writes apart, which come in between those of the program. */
const TABLES = [
  'CREATE TEMP TABLE changed_rows (is_download INTEGER NOT NULL, table_name TEXT NOT NULL, note_id TEXT)',
  'CREATE TEMP TABLE changed_files (file_ref_id TEXT PRIMARY KEY)',
];

export function writerTriggers(reader: DatabaseSync): string[] {
  return [
    ...TABLES,
    ...changeTriggers(),
    ...OWN_TEXT_TRIGGERS,
    REPLACED_TEXT_TRIGGER,
    DELETED_TEXT_TRIGGER,
    REPLACED_TRANSCRIPT_TRIGGER,
    ...changedFileTriggers(),
    REFUSED_FILE_TRIGGER,
    ...foreignKeyTriggers(reader),
    WAITING_PATCH_TRIGGER,
    ARRIVED_ROW_TRIGGER,
  ];
}

/** Which notes a write met, and which rows a download really changed. */
function changeTriggers(): string[] {
  const tables = [...DESKTOP_SYNC_TABLE_DEFINITIONS, ...DESKTOP_SYNC_DOWNLOAD_ONLY_TABLE_DEFINITIONS];
  return tables.flatMap((definition) => {
    const table = channelStorageTable(definition.table);
    const noteColumn = NOTE_COLUMNS[table];
    const contents = definition.columns
      .filter((column) => !UNSEEN_COLUMNS.has(column))
      .map(channelStorageColumn);
    const isChanged = contents.map((column) => `OLD."${column}" IS NOT NEW."${column}"`).join(' OR ');
    const record = (row: 'OLD' | 'NEW') => `INSERT INTO changed_rows (is_download, table_name, note_id)
      VALUES (powersync_in_sync_operation(), '${table}', ${noteColumn ? `${row}.${noteColumn}` : 'NULL'});`;
    const trigger = (event: string, condition: string, rows: ('OLD' | 'NEW')[]) =>
      `CREATE TEMP TRIGGER changed_${table}_${event} AFTER ${event} ON main.${table}
        WHEN ${condition} BEGIN ${rows.map(record).join(' ')} END`;
    // Of its own writes the program wants to know the notes alone.
    const isWanted = noteColumn ? '1' : 'powersync_in_sync_operation()';
    return [
      trigger('INSERT', isWanted, ['NEW']),
      trigger('UPDATE', `(NOT powersync_in_sync_operation() OR ${isChanged}) AND ${isWanted}`, [
        'OLD',
        'NEW',
      ]),
      trigger('DELETE', isWanted, ['OLD']),
    ];
  });
}

/** Whose metadata hold the document that they were written in: that may bring what the text alone doesn't tell. */
const WITH_DOCUMENT = [NOTE_MEMO_COMPONENT_TYPE, 'summary', 'slide_memo', 'slide_comment'];

/** Which texts were last written on this device. A download that replaces one may cost its user words. */
export const OWN_TEXTS_TABLE =
  'CREATE TABLE IF NOT EXISTS desktop_sync_own_texts (component_id TEXT PRIMARY KEY) WITHOUT ROWID';

export const ALL_TEXTS_ARE_OWN =
  'INSERT INTO desktop_sync_own_texts SELECT id FROM note_components WHERE content_text IS NOT NULL AND id IS NOT NULL';

/**
 * What downloads have replaced, until it is joined with what came. In the file: the cloud need never have had such a text, and
 * Orvo may end, or crash, before its turn comes. No number comes twice, so that whoever reads them knows what is new.
 */
export const REPLACED_TEXTS_TABLE = `CREATE TABLE IF NOT EXISTS desktop_sync_replaced_texts (
  id INTEGER PRIMARY KEY AUTOINCREMENT, component_id TEXT NOT NULL, note_id TEXT NOT NULL, before TEXT, after TEXT,
  metadata_before TEXT, metadata_after TEXT, is_own INTEGER NOT NULL
)`;
const INSERT_REPLACED_TEXT = `INSERT INTO desktop_sync_replaced_texts
  (component_id, note_id, before, after, metadata_before, metadata_after, is_own)`;

const ownTextTrigger = (event: 'INSERT' | 'UPDATE', isChanged: string) =>
  `CREATE TEMP TRIGGER own_text_${event} AFTER ${event} ON main.note_components
    WHEN NOT powersync_in_sync_operation() AND ${isChanged}
    BEGIN INSERT INTO desktop_sync_own_texts VALUES (NEW.id) ON CONFLICT (component_id) DO NOTHING; END`;

const OWN_TEXT_TRIGGERS = [
  ownTextTrigger('INSERT', 'NEW.content_text IS NOT NULL'),
  ownTextTrigger('UPDATE', 'OLD.content_text IS NOT NEW.content_text'),
];

/** What a text was before a download, so that theirs can be joined with what is being typed. */
const REPLACED_TEXT_TRIGGER = `CREATE TEMP TRIGGER replaced_text AFTER UPDATE OF content_text, metadata ON main.note_components
  WHEN powersync_in_sync_operation()
    AND (OLD.content_text IS NOT NEW.content_text
      OR (OLD.metadata IS NOT NEW.metadata AND NEW.component_type IN (${WITH_DOCUMENT.map((type) => `'${type}'`).join(', ')})))
  BEGIN
    ${INSERT_REPLACED_TEXT}
      VALUES (OLD.id, OLD.note_id, OLD.content_text, NEW.content_text, OLD.metadata, NEW.metadata,
        EXISTS (SELECT 1 FROM desktop_sync_own_texts WHERE component_id = OLD.id));
    DELETE FROM desktop_sync_own_texts WHERE component_id = OLD.id;
  END`;

/** The same where somebody else has deleted what was written here. */
const DELETED_TEXT_TRIGGER = `CREATE TEMP TRIGGER deleted_text AFTER UPDATE OF deleted_at ON main.note_components
  WHEN powersync_in_sync_operation() AND OLD.deleted_at IS NULL AND NEW.deleted_at IS NOT NULL
    AND EXISTS (SELECT 1 FROM desktop_sync_own_texts WHERE component_id = OLD.id)
  BEGIN
    ${INSERT_REPLACED_TEXT}
      VALUES (OLD.id, OLD.note_id, OLD.content_text, NEW.content_text, OLD.metadata, NEW.metadata, 1);
  END`;

/** Of two transcripts that began at the same moment on two computers only the first is shown. */
const REPLACED_TRANSCRIPT_TRIGGER = `CREATE TEMP TRIGGER replaced_transcript AFTER INSERT ON main.note_components
  WHEN powersync_in_sync_operation() AND NEW.component_type = 'transcript' AND NEW.deleted_at IS NULL
  BEGIN
    ${INSERT_REPLACED_TEXT}
      SELECT NEW.id, note_id, content_text, NEW.content_text, metadata, NEW.metadata, 1 FROM note_components
      WHERE note_id = NEW.note_id AND component_type = 'transcript' AND deleted_at IS NULL AND id > NEW.id LIMIT 1;
  END`;

/** Which files may have to be sent or fetched: looking at all of them with every change would take too long. */
function changedFileTriggers(): string[] {
  const trigger = (table: string, event: string, condition: string, id: string) =>
    `CREATE TEMP TRIGGER file_changed_with_${table}_${event} AFTER ${event} ON main.${table} WHEN ${condition}
      BEGIN
        INSERT INTO changed_files VALUES (${id})
          ON CONFLICT (file_ref_id) DO UPDATE SET file_ref_id = excluded.file_ref_id;
      END`;
  const isOther = ['r2_key', 'content_hash', 'size_bytes', 'deleted_at', 'channel_id']
    .map((column) => `OLD.${column} IS NOT NEW.${column}`)
    .join(' OR ');
  // A component that came from elsewhere doesn't know yet which file it has here.
  const lacksFile = 'NEW.file_ref_id IS NOT NULL AND NEW.deleted_at IS NULL';
  return [
    trigger('file_refs', 'INSERT', '1', 'NEW.id'),
    trigger('file_refs', 'UPDATE', isOther, 'NEW.id'),
    trigger('file_ref_local_files', 'INSERT', '1', 'NEW.file_ref_id'),
    trigger('file_ref_local_files', 'UPDATE', 'OLD.file_inode IS NOT NEW.file_inode', 'NEW.file_ref_id'),
    trigger('file_ref_local_files', 'DELETE', '1', 'OLD.file_ref_id'),
    trigger('note_components', 'INSERT', `${lacksFile} AND NEW.file_inode IS NULL`, 'NEW.file_ref_id'),
    trigger(
      'note_components',
      'UPDATE',
      `${lacksFile} AND (OLD.file_ref_id IS NOT NEW.file_ref_id OR OLD.deleted_at IS NOT NULL)`,
      'NEW.file_ref_id',
    ),
  ];
}

/**
 * Does what foreign keys do elsewhere. They are off here: rows come down in any order, and one that arrives before its
 * parent would hold up all others. For the same reason nothing is refused but a new row of this device that can't be
 * without its parent.
 */
function foreignKeyTriggers(reader: DatabaseSync): string[] {
  const keys = reader
    .prepare(
      `SELECT child.name AS child, key."from" AS childColumn, key."table" AS parent, key."to" AS parentColumn,
        key.on_delete AS action, column."notnull" AS isRequired
      FROM sqlite_schema AS child JOIN pragma_foreign_key_list(child.name) AS key
        JOIN pragma_table_info(child.name) AS column ON column.name = key."from"
      WHERE child.type = 'table'`,
    )
    .all();
  return keys.flatMap(({ child, childColumn, parent, parentColumn, action, isRequired }) => {
    const ofDeleted = `${childColumn} = OLD.${parentColumn}`;
    const name = `${parent}_of_${child}_${childColumn}`;
    const follow = (statement: string) =>
      `CREATE TEMP TRIGGER deleted_${name} AFTER DELETE ON main.${parent} BEGIN ${statement}; END`;
    if (action === 'CASCADE') return follow(`DELETE FROM ${child} WHERE ${ofDeleted}`);
    if (action === 'SET NULL') return follow(`UPDATE ${child} SET ${childColumn} = NULL WHERE ${ofDeleted}`);
    if (!isRequired) return [];
    return `CREATE TEMP TRIGGER missing_${name} BEFORE INSERT ON main.${child}
      WHEN NOT powersync_in_sync_operation()
        AND NOT EXISTS (SELECT 1 FROM ${parent} WHERE ${parentColumn} = NEW.${childColumn})
      BEGIN SELECT RAISE(ABORT, 'FOREIGN KEY constraint failed'); END`;
  });
}

/** Finds the waiting changes of a row. Lives in the file, beside the engine's queue. */
export const WAITING_CHANGES_INDEX = `CREATE INDEX IF NOT EXISTS desktop_sync_waiting_changes
  ON ps_crud (${rowOf('data')})`;

/** Whether the cloud has yet to hear that there is such a row. */
export function waitingInsertSql(table: SyncTableName, id: string): SqlFragment {
  const row = `{"op":"PUT","id":${JSON.stringify(id)},"type":"${table}","`;
  return sql`SELECT 1 FROM ps_crud WHERE ${rawSql(rowOf('data'))} = ${row}`;
}

/**
 * Each save of a text queues all of it. While nothing can be sent, a later change takes the place of a waiting one that
 * it covers. It is a new entry: the old one may just be on its way, and is crossed off when it has arrived.
 */
const WAITING_PATCH_TRIGGER = `CREATE TEMP TRIGGER replaced_patch AFTER INSERT ON main.ps_crud
  WHEN ${isPatch('NEW.data')}
    AND NOT EXISTS (SELECT 1 FROM json_each(NEW.data, '$.data')
      WHERE key IN (${PLACING_COLUMNS.map((column) => `'${column}'`).join(', ')}))
  BEGIN
    DELETE FROM ps_crud WHERE ${isPatch('data')} AND ${rowOf('data')} = ${rowOf('NEW.data')} AND id < NEW.id
      AND NOT EXISTS (SELECT key FROM json_each(ps_crud.data, '$.data')
        EXCEPT SELECT key FROM json_each(NEW.data, '$.data'));
  END`;
