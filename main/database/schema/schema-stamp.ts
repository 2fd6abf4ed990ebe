import { createHash } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import { LATEST_MIGRATION_VERSION } from '../migrations/latest-version.ts';
import { INDEXES, TABLES, TRIGGERS } from './schema.ts';
import { tableExists } from './tables.ts';

/**
 * Remembers that a database was brought to this build's schema, so that the next start needn't go through every
 * table. The stamp ends with the number that SQLite raises at each change of a schema: whatever changes one, an older
 * build or a tool, makes the next start look again.
 */

const PREFIX = 'up_to_date:';

function stampOfThisBuild(): string {
  const schema = JSON.stringify([TABLES, INDEXES, TRIGGERS, LATEST_MIGRATION_VERSION]);
  return `${PREFIX}${createHash('sha256').update(schema).digest('hex')}:`;
}

export function isUpToDate(database: DatabaseSync): boolean {
  if (!tableExists(database, 'local_schema_revisions')) return false;
  const stamp = database
    .prepare(
      'SELECT 1 FROM local_schema_revisions WHERE name = ? || (SELECT schema_version FROM pragma_schema_version)',
    )
    .get(stampOfThisBuild());
  if (!stamp) return false;

  // Rows can change without the schema: a newer build's migration, a message that lacks its record.
  const rows = database
    .prepare(
      `SELECT (SELECT max(version) FROM migrations) AS version,
        EXISTS (SELECT 1 FROM chat_messages WHERE message_json IS NULL) AS hasIncompleteMessages`,
    )
    .get();
  return rows?.version === LATEST_MIGRATION_VERSION && rows.hasIncompleteMessages === 0;
}

export function markUpToDate(database: DatabaseSync): void {
  database.prepare("DELETE FROM local_schema_revisions WHERE name LIKE ? || '%'").run(PREFIX);
  database
    .prepare(
      'INSERT INTO local_schema_revisions (name) SELECT ? || schema_version FROM pragma_schema_version',
    )
    .run(stampOfThisBuild());
}
