import type { DatabaseSync } from 'node:sqlite';
import { tableExists } from '../schema/tables.ts';

/** The kinds of row whose ids were integers once, as `migrated_entity_ids` names them. */
export type EntityType = 'folder' | 'lecture_note' | 'note_component';

/** Old integer to the id that the row has now. */
export type EntityIdMap = ReadonlyMap<number, string>;

// More digits than a safe integer has were never counted up by SQLite, so they are a text of somebody's own.
const LEGACY_ID = /^[0-9]{1,15}$/;

/** The integer that an id from before UUIDs stands for, given as a number or as digits. */
export function toLegacyInteger(id: unknown): number | undefined {
  if (typeof id === 'number') return Number.isSafeInteger(id) ? id : undefined;
  return typeof id === 'string' && LEGACY_ID.test(id) ? Number(id) : undefined;
}

/** The same test in SQL. */
export function isLegacyIdSql(column: string): string {
  const isDigits = `${column} GLOB '[0-9]*' AND ${column} NOT GLOB '*[^0-9]*' AND length(${column}) <= 15`;
  return `(typeof(${column}) = 'integer' OR (typeof(${column}) = 'text' AND ${isDigits}))`;
}

/** Empty while nothing was renumbered. */
export function loadEntityIdMap(database: DatabaseSync, type: EntityType): Map<number, string> {
  if (!tableExists(database, 'migrated_entity_ids')) return new Map();
  const rows = database
    .prepare('SELECT old_integer_id, new_uuid FROM migrated_entity_ids WHERE entity_type = ?')
    .all(type);
  return new Map(rows.map((row) => [Number(row.old_integer_id), String(row.new_uuid)]));
}
