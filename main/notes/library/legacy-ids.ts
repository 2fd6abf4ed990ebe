import { isDatabaseOpen } from '#main/database/store/connection.ts';
import { hasTable, readFirst, type SqlFragment, sql } from '#main/database/store/sql.ts';
import { deviceDataStore } from '#main/database/store/sqlite-data-store.ts';

/** Notes and folders had numbers once. What was written down under them elsewhere is still found by them. */
type LegacyEntity = 'lecture_note' | 'folder';

/** The number that it had, in decimal; null for newer ones. */
export function resolveLegacyEntityId(entity: LegacyEntity, id: string): Promise<string | null> {
  return readMigratedId(
    sql`SELECT old_integer_id AS id FROM migrated_entity_ids
      WHERE entity_type = ${entity} AND new_uuid = ${id}`,
  );
}

export function resolveMigratedNoteId(oldIntegerId: number): Promise<string | null> {
  return readMigratedId(
    sql`SELECT new_uuid AS id FROM migrated_entity_ids
      WHERE entity_type = 'lecture_note' AND old_integer_id = ${oldIntegerId}`,
  );
}

async function readMigratedId(query: SqlFragment): Promise<string | null> {
  if (!isDatabaseOpen() || !(await hasTable(deviceDataStore, 'migrated_entity_ids'))) return null;
  const row = await readFirst<{ id: string | number }>(deviceDataStore, query);
  return row === null ? null : String(row.id);
}
