import type { DatabaseSync } from 'node:sqlite';
import { tableExists, tableSupportsComponentType } from '../schema/tables.ts';
import { createFileMetadataTableSql, createNoteComponentsTableSql } from './earlier-tables.ts';
import { rebuildTable } from './rebuild-table.ts';

/** Lets components be of one more type, while the database still checked the type against a list. */
export function allowComponentType(database: DatabaseSync, type: string, types: readonly string[]): void {
  database.exec(createFileMetadataTableSql());
  if (!tableExists(database, 'note_components')) {
    database.exec(createNoteComponentsTableSql(types));
    return;
  }
  if (tableSupportsComponentType(database, 'note_components', type)) return;
  rebuildTable(database, { table: 'note_components', createTableSql: createNoteComponentsTableSql(types) });
}

/** A note shows one summary, the first in display order; the others were left by generating it again. */
export function keepOneSummaryPerNote(database: DatabaseSync): void {
  if (!tableExists(database, 'note_components')) return;
  database.exec(`
    WITH ranked AS (
      SELECT
        rowid AS position,
        first_value(id) OVER display AS kept_id,
        row_number() OVER display AS place
      FROM note_components
      WHERE component_type = 'summary' AND note_id IS NOT NULL
      WINDOW display AS (
        PARTITION BY note_id
        ORDER BY display_order IS NULL, display_order, coalesce(title, ''), coalesce(CAST(id AS TEXT), '')
      )
    )
    DELETE FROM note_components
    WHERE rowid IN (SELECT position FROM ranked WHERE place > 1 AND kept_id IS NOT NULL)`);
}
