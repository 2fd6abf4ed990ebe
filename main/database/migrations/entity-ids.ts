/*
 * Replaces the integer ids of folders, notes and components with UUID texts, and follows them into
 * the columns and chat messages that refer to them. The mappings are stored in
 * `migrated_entity_ids` and also held in memory per type, next to the set of ids that the rows
 * will have. All of that has to be ready before the first table is rebuilt, because the rebuilds
 * look up ids of other types through SQL functions. Those functions exist only while the callback
 * of `withSqlFunctions` runs.
 */
import type { DatabaseSync } from 'node:sqlite';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { createIndexSql, TABLES } from '../schema/schema.ts';
import { columnExists, tableExists } from '../schema/tables.ts';
import {
  createFoldersTableSql,
  createLectureNotesTableSql,
  createNoteComponentsTableSql,
  LATEST_NOTE_COMPONENT_TYPES,
} from './earlier-tables.ts';
import {
  type EntityIdMap,
  type EntityType,
  isLegacyIdSql,
  loadEntityIdMap,
  toLegacyInteger,
} from './entity-id-map.ts';
import { recreateSchemaObjects } from './entity-indexes.ts';
import { rewriteChatMessageAttachments, rewriteChatMessageJsonPayloads } from './message-note-ids.ts';
import { rebuildTable } from './rebuild-table.ts';
import { isRecord, keepingEditTimes, parseJson, rewriteTexts } from './rewrite-rows.ts';
import { withSqlFunctions } from './sql-functions.ts';
import { readStoredTime } from './stored-time.ts';

const TABLE_BY_TYPE = {
  folder: 'folders',
  lecture_note: 'lecture_notes',
  note_component: 'note_components',
} as const satisfies Record<EntityType, string>;

const ENTITY_TYPES = Object.keys(TABLE_BY_TYPE) as EntityType[];

interface EntityIds {
  /** For rows that had an integer. */
  readonly mapped: EntityIdMap;
  /** Of every row, as it will be afterwards. */
  readonly existing: ReadonlySet<string>;
}

/**
 * Folders, notes and components get ids that any device can make without asking another. Which integer became which
 * id is kept for ever, since shares and plugins still know the integers. Running again finds the same ids.
 */
export function giveEntitiesUuids(database: DatabaseSync): void {
  ensureMappingTables(database);
  const outdated = new Set(
    ENTITY_TYPES.filter((type) => tableHasLegacyIntegerIds(database, TABLE_BY_TYPE[type])),
  );

  // One time for the whole run: rows without a readable time share it, so their old integers alone
  // decide their order.
  const now = Date.now();
  const ids = {} as Record<EntityType, EntityIds>;
  for (const type of ENTITY_TYPES) {
    const mapped = buildEntityIdMap(database, type, now);
    ids[type] = { mapped, existing: buildExistingEntityIds(database, type, mapped) };
  }
  seedPluginEntityAliases(database);
  // Needs the map alone, so it runs outside the SQL functions. A message may go on naming a note
  // that was mapped once and deleted since.
  rewriteChatMessages(database, ids.lecture_note.mapped);

  const functions = {
    // `own_id` is for a row's own id and throws when a mapping is lost; `existing_id` is for
    // references and turns a dangling one into NULL.
    own_id: (type: unknown, id: unknown) => requireMappedId(ids[type as EntityType], id),
    existing_id: (type: unknown, id: unknown) => existingMappedId(ids[type as EntityType], id),
  };
  withSqlFunctions(database, functions, () => {
    // The order of the three is free as far as lookups go: the sets in `ids` were filled
    // beforehand and don't change while tables are replaced.
    if (outdated.has('note_component')) rebuildNoteComponents(database, ids.note_component);
    if (outdated.has('lecture_note')) rebuildLectureNotes(database);
    if (outdated.has('folder')) rebuildFolders(database);
    rewriteChatSessionNoteIds(database);
  });
  recreateSchemaObjects(database);
}

/**
 * `buildEntityIdMap` prepares its insert against `migrated_entity_ids`, which fails if the table
 * isn't there yet.
 */
function ensureMappingTables(database: DatabaseSync): void {
  database.exec(TABLES.migrated_entity_ids);
  database.exec(TABLES.plugin_entity_id_aliases);
  database.exec(createIndexSql('idx_migrated_entity_ids_new_uuid'));
  database.exec(createIndexSql('idx_plugin_entity_id_aliases_integer_alias'));
}

/**
 * One old id is enough, be it 42 or the text '42'. A table that is missing or has no `id` counts
 * as up to date and is not rebuilt.
 */
function tableHasLegacyIntegerIds(database: DatabaseSync, table: string): boolean {
  if (!columnExists(database, table, 'id')) return false;
  return database.prepare(`SELECT 1 FROM ${table} WHERE ${isLegacyIdSql('id')} LIMIT 1`).get() !== undefined;
}

/** An id made here has the age of its row, and rows of one age keep their order. */
function buildEntityIdMap(database: DatabaseSync, type: EntityType, now: number): EntityIdMap {
  // Starting from the stored pairs is what makes a second run find the same ids.
  const mapped = loadEntityIdMap(database, type);
  const table = TABLE_BY_TYPE[type];
  if (!columnExists(database, table, 'id')) return mapped;

  // An older table may lack the column; NULL in its place lets the same query work.
  const time = (column: string) => (columnExists(database, table, column) ? column : `NULL AS ${column}`);
  const rows = database
    .prepare(
      `SELECT id, ${time('created_at')}, ${time('updated_at')} FROM ${table} WHERE ${isLegacyIdSql('id')} ORDER BY id`,
    )
    .iterate();
  const insert = database.prepare(
    'INSERT OR IGNORE INTO migrated_entity_ids (entity_type, old_integer_id, new_uuid) VALUES (?, ?, ?)',
  );
  for (const row of rows) {
    const integer = toLegacyInteger(row.id);
    if (integer === undefined || mapped.has(integer)) continue;
    // Rows 7 and 8 created in the same second get equal `msecs` and the sequence numbers 7 and 8,
    // so 7 still sorts first. `updated_at` counts only when `created_at` can't be read.
    const uuid = createUuidV7({ msecs: readStoredTime(row.created_at, row.updated_at) ?? now, seq: integer });
    insert.run(type, integer, uuid);
    mapped.set(integer, uuid);
  }
  return mapped;
}

/**
 * The map alone can't tell which rows exist, since it also keeps the ids of rows deleted after an
 * earlier run. This set is made from the rows themselves, with old ids already translated.
 */
function buildExistingEntityIds(
  database: DatabaseSync,
  type: EntityType,
  mapped: EntityIdMap,
): ReadonlySet<string> {
  const existing = new Set<string>();
  if (!columnExists(database, TABLE_BY_TYPE[type], 'id')) return existing;
  for (const { id } of database.prepare(`SELECT id FROM ${TABLE_BY_TYPE[type]}`).iterate()) {
    const next = newId(mapped, id);
    if (next !== undefined) existing.add(next);
  }
  return existing;
}

/**
 * 12 and '12' are both looked up as 12, and the result is undefined if that was never mapped. Any
 * other text is taken as a new id and returned unchanged; NULL gives undefined.
 */
function newId(mapped: EntityIdMap, id: unknown): string | undefined {
  const integer = toLegacyInteger(id);
  if (integer !== undefined) return mapped.get(integer);
  return typeof id === 'string' ? id : undefined;
}

function requireMappedId(ids: EntityIds, id: unknown): string | null {
  const next = newId(ids.mapped, id);
  // Tells a lost mapping from a value that is no id at all. Throwing here undoes the migration,
  // rather than leaving a row without its id.
  if (next === undefined && toLegacyInteger(id) !== undefined) {
    throw new Error(`Missing UUID mapping for old id ${id}`);
  }
  return next ?? null;
}

/** Null when the row that is referred to is gone. */
function existingMappedId(ids: EntityIds, id: unknown): string | null {
  const next = newId(ids.mapped, id);
  return next !== undefined && ids.existing.has(next) ? next : null;
}

/** Plugins go on seeing the integers they have stored. Each stands for a row of an account; here that is the device's. */
function seedPluginEntityAliases(database: DatabaseSync): void {
  // Copies the whole mapping table, so it has to run after the maps of all types are built. The
  // NULL in the JSON pair is the place of the account. Aliases that exist already are left alone.
  database.exec(`
    INSERT OR IGNORE INTO plugin_entity_id_aliases (entity_type, entity_uuid, integer_alias)
    SELECT entity_type, json_array(NULL, new_uuid), old_integer_id FROM migrated_entity_ids ORDER BY entity_type, old_integer_id`);
}

const ROW_TIMES = { created_at: 'CURRENT_TIMESTAMP', updated_at: 'CURRENT_TIMESTAMP' };

/**
 * A component whose note is gone is not copied, while notes and folders stay and merely lose the
 * reference.
 */
function rebuildNoteComponents(database: DatabaseSync, ids: EntityIds): void {
  rebuildTable(database, {
    table: 'note_components',
    createTableSql: createNoteComponentsTableSql(LATEST_NOTE_COMPONENT_TYPES),
    values: {
      id: "own_id('note_component', old.id)",
      note_id: "existing_id('lecture_note', old.note_id)",
      display_order: 'coalesce(old.display_order, 0)',
    },
    fallbacks: {
      component_type: "'memo'",
      title: "'Component ' || old.id",
      display_order: '0',
      ...ROW_TIMES,
    },
    where: "existing_id('lecture_note', old.note_id) IS NOT NULL",
  });
  // The LIKE only narrows down which texts get parsed; `rewriteComponentMetadata` decides whether
  // a text really changes.
  rewriteTexts(
    database,
    { table: 'note_components', column: 'metadata', where: "metadata LIKE '%slidesComponentId%'" },
    (metadata) => rewriteComponentMetadata(metadata, ids),
  );
}

/** A page memo names the slides it belongs to. */
function rewriteComponentMetadata(text: string | null, ids: EntityIds): string | null {
  const metadata = parseJson(text);
  // Text that is no JSON object, or names its slides by a new id already, goes back exactly as it
  // was.
  if (!isRecord(metadata) || toLegacyInteger(metadata.slidesComponentId) === undefined) return text;
  return JSON.stringify({
    ...metadata,
    slidesComponentId: existingMappedId(ids, metadata.slidesComponentId),
  });
}

function rebuildLectureNotes(database: DatabaseSync): void {
  rebuildTable(database, {
    table: 'lecture_notes',
    createTableSql: createLectureNotesTableSql(),
    values: { id: "own_id('lecture_note', old.id)", folder_id: "existing_id('folder', old.folder_id)" },
    fallbacks: { title: "'Untitled Note ' || old.id", lecture_date: "date('now')", ...ROW_TIMES },
  });
}

/**
 * A parent is looked up in memory, so it needn't be copied before its children. With the parent
 * gone, the folder moves to the top with a NULL `parent_id`.
 */
function rebuildFolders(database: DatabaseSync): void {
  rebuildTable(database, {
    table: 'folders',
    createTableSql: createFoldersTableSql(),
    values: { id: "own_id('folder', old.id)", parent_id: "existing_id('folder', old.parent_id)" },
    fallbacks: { name: "'Untitled Folder ' || old.id", path: "'/'", ...ROW_TIMES },
  });
}

function rewriteChatSessionNoteIds(database: DatabaseSync): void {
  if (!columnExists(database, 'chat_sessions', 'note_id')) return;
  // Sessions whose note is gone remain, with NULL as their note. The rewrite is no edit by the
  // user, so `updated_at` must not move.
  keepingEditTimes(database, 'chat_sessions', () => {
    database.exec(`
      UPDATE chat_sessions SET note_id = existing_id('lecture_note', note_id) WHERE ${isLegacyIdSql('note_id')}`);
  });
}

function rewriteChatMessages(database: DatabaseSync, noteIds: EntityIdMap): void {
  if (!tableExists(database, 'chat_messages')) return;
  const rewrites = {
    attachments: rewriteChatMessageAttachments,
    message_json: rewriteChatMessageJsonPayloads,
  };
  for (const [column, rewrite] of Object.entries(rewrites)) {
    if (!columnExists(database, 'chat_messages', column)) continue;
    const target = { table: 'chat_messages', column, where: `${column} IS NOT NULL` };
    rewriteTexts(database, target, (text) => rewrite(text, noteIds));
  }
}
