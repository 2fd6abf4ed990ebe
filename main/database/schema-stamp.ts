import { createHash } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { INDEXES, TABLES, TRIGGERS } from './schema.ts';

/**
 * Remembers that a database has this build's whole schema, so that the next start needn't go through every table.
 * The stamp holds the number that SQLite raises at each change of a schema: whatever changes one, an older build or a
 * tool, makes the next start look again.
 */

const PREFIX = 'whole_schema:';

let fingerprint: string | null = null;

function stampPrefix(): string {
  fingerprint ??= createHash('sha256')
    .update(JSON.stringify([TABLES, INDEXES, TRIGGERS]))
    .digest('hex');
  return `${PREFIX}${fingerprint}:`;
}

/** The database has a `local_schema_revisions` table. */
export function hasWholeSchema(database: DatabaseSync): boolean {
  const row = database
    .prepare(
      'SELECT 1 FROM local_schema_revisions WHERE name = ? || (SELECT schema_version FROM pragma_schema_version)',
    )
    .get(stampPrefix());
  return row !== undefined;
}

export function markWholeSchema(database: DatabaseSync): void {
  database.prepare("DELETE FROM local_schema_revisions WHERE name LIKE ? || '%'").run(PREFIX);
  database
    .prepare(
      'INSERT INTO local_schema_revisions (name) SELECT ? || schema_version FROM pragma_schema_version',
    )
    .run(stampPrefix());
}
