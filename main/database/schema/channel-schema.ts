/*
 * Renames the team space tables and columns to their channel names in one transaction. Tables come
 * before columns, since the members are looked up under their new name. Each step first looks at
 * what is there, so a finished database passes through unchanged. Where old and new stand side by
 * side, they are joined only if their contents don't conflict; otherwise a coded error ends the
 * work.
 */
import type { DatabaseSync } from 'node:sqlite';
import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';
import { CodedError } from '#shared/coded-error.ts';
import { runInTransaction } from '../store/transaction.ts';
import { columnExists, tableExists } from './tables.ts';

/**
 * Team spaces became channels: `teamspaces` → `channels`, `teamspace_members` → `channel_members`, `space_id` →
 * `channel_id`. This brings a database that an older build wrote, or wrote to again, to the new names.
 */

const CHANNEL_REVISION = 'channel_storage';

const RENAMED_TABLES = [
  ['teamspaces', 'channels'],
  ['teamspace_members', 'channel_members'],
] as const;

/**
 * One sign is enough: workspaces without summary settings, a table under an old name, or a synced
 * table with `space_id`.
 */
export function needsChannelSchemaMigration(database: DatabaseSync): boolean {
  if (tableExists(database, 'workspaces') && !columnExists(database, 'workspaces', 'summary_settings'))
    return true;
  if (RENAMED_TABLES.some(([oldName]) => tableExists(database, oldName))) return true;
  return DESKTOP_SYNC_TABLE_NAMES.some((table) => columnExists(database, table, 'space_id'));
}

export function ensureChannelSchema(database: DatabaseSync): void {
  runInTransaction(database, () => {
    database.exec('CREATE TABLE IF NOT EXISTS local_schema_revisions (name TEXT PRIMARY KEY)');

    // Must be asked before the changes below, after which the answer would be no and the triggers
    // would have seen the renaming.
    if (needsChannelSchemaMigration(database)) {
      // The sync engine queues what these triggers see; renaming is no edit. The engine makes them anew.
      for (const table of DESKTOP_SYNC_TABLE_NAMES) {
        for (const write of ['insert', 'update', 'delete'])
          database.exec(`DROP TRIGGER IF EXISTS ${table}_${write}`);
      }
    }
    if (tableExists(database, 'workspaces') && !columnExists(database, 'workspaces', 'summary_settings')) {
      database.exec('ALTER TABLE workspaces ADD COLUMN summary_settings TEXT');
    }
    for (const [oldName, newName] of RENAMED_TABLES) renameTable(database, oldName, newName);
    for (const table of [...DESKTOP_SYNC_TABLE_NAMES, 'channel_members']) renameSpaceColumn(database, table);

    database.prepare('INSERT OR IGNORE INTO local_schema_revisions (name) VALUES (?)').run(CHANNEL_REVISION);
  });
}

/**
 * When both names exist, the empty table gives way: an empty old one is dropped, and an empty new
 * one is dropped to make room for the old. Rows in both throw, as neither can be given up.
 */
function renameTable(database: DatabaseSync, oldName: string, newName: string): void {
  if (!tableExists(database, oldName)) return;

  if (tableExists(database, newName)) {
    if (isEmpty(database, oldName)) {
      database.exec(`DROP TABLE ${oldName}`);
      return;
    }
    if (!isEmpty(database, newName)) throw new CodedError('channel_schema_ambiguous_tables');
    database.exec(`DROP TABLE ${newName}`);
  }
  database.exec(`ALTER TABLE ${oldName} RENAME TO ${newName}`);
}

function renameSpaceColumn(database: DatabaseSync, table: string): void {
  if (!columnExists(database, table, 'space_id')) return;
  if (columnExists(database, table, 'channel_id')) mergeSpaceColumn(database, table);
  else database.exec(`ALTER TABLE ${table} RENAME COLUMN space_id TO channel_id`);
}

function mergeSpaceColumn(database: DatabaseSync, table: string): void {
  // Looks for conflicts before anything in the table changes. A row with `space_id` 's1' and no
  // channel passes, as does one with 's1' in both; 's1' beside 's2' throws.
  const conflict = database
    .prepare(
      `SELECT 1 FROM ${table} WHERE space_id IS NOT NULL AND channel_id IS NOT NULL AND space_id <> channel_id`,
    )
    .get();
  if (conflict) throw new CodedError('channel_schema_ambiguous_columns');

  // Without their triggers the rows keep their revisions: the owner stays the same, only its column changes.
  const triggers = database
    .prepare("SELECT name, sql FROM sqlite_schema WHERE type = 'trigger' AND tbl_name = ?")
    .all(table);
  // Their SQL was read above, because it is gone from the schema once they are dropped. SQLite
  // would also refuse to drop a column that a trigger still names.
  for (const trigger of triggers) database.exec(`DROP TRIGGER "${trigger.name}"`);

  const kept = database
    .prepare(`UPDATE ${table} SET channel_id = space_id WHERE channel_id IS NULL AND space_id IS NOT NULL`)
    .run();
  dropIndexesOn(database, table, 'space_id');
  database.exec(`ALTER TABLE ${table} DROP COLUMN space_id`);

  for (const { sql } of triggers) {
    // A trigger that names `space_id` isn't made again, since the column no longer exists.
    if (typeof sql === 'string' && !sql.includes('space_id')) database.exec(sql);
  }
  console.log(
    `[Database] Dropped ${table}.space_id re-added by a pre-channel build (${kept.changes} owner(s) kept)`,
  );
}

/** SQLite refuses to drop a column that an index covers. */
function dropIndexesOn(database: DatabaseSync, table: string, column: string): void {
  const indexes = database
    .prepare(
      'SELECT list.name FROM pragma_index_list(?) AS list JOIN pragma_index_info(list.name) AS info WHERE info.name = ?',
    )
    .all(table, column);
  for (const index of indexes) database.exec(`DROP INDEX "${index.name}"`);
}

function isEmpty(database: DatabaseSync, table: string): boolean {
  // Stops at the first row instead of counting them all.
  return database.prepare(`SELECT 1 FROM ${table} LIMIT 1`).get() === undefined;
}
