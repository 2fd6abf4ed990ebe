import type { DatabaseSync } from 'node:sqlite';

export interface TableRebuild {
  readonly table: string;
  /** The `CREATE TABLE` of the new form, under the table's own name. */
  readonly createTableSql: string;
  /** SQL by column, over the old row (`old`), for columns that it has. Others that it has keep their values. */
  readonly values?: Readonly<Record<string, string>>;
  /** SQL by column: for an old table without that column, and for an empty value where none is allowed. */
  readonly fallbacks?: Readonly<Record<string, string>>;
  /** Old rows that don't meet it stay behind. */
  readonly where?: string;
  /** What the old table is called meanwhile; a leftover table of that name is dropped first. */
  readonly oldTable?: string;
}

/**
 * Gives a table a new form, which SQLite can't do in place. Every column that both forms have is carried over, so
 * nothing is lost when a database is ahead of the migration. Indexes and triggers of the old table go with it.
 *
 * The old table is renamed, not copied aside: notes and transcripts are large, and so they are written only once.
 * With foreign keys on, the rows that refer to the old table would follow it and be deleted with it.
 */
export function rebuildTable(database: DatabaseSync, rebuild: TableRebuild): void {
  const { table, createTableSql, where = 'TRUE', oldTable = `${table}_backup` } = rebuild;

  if (database.prepare('PRAGMA foreign_keys').get()?.foreign_keys !== 0) {
    throw new Error(`Foreign keys must be off while ${table} is rebuilt`);
  }
  database.exec(`DROP TABLE IF EXISTS ${oldTable}`);
  // In this mode other tables go on referring to the table by its name instead of following the renamed one.
  database.exec('PRAGMA legacy_alter_table = ON');
  try {
    database.exec(`ALTER TABLE ${table} RENAME TO ${oldTable}`);
  } finally {
    database.exec('PRAGMA legacy_alter_table = OFF');
  }
  database.exec(createTableSql);

  const values = carriedOverValues(database, oldTable, rebuild);
  // By rowid, so that the rows keep the order in which they were made.
  database.exec(`
    INSERT INTO ${table} (${Object.keys(values).join(', ')})
    SELECT ${Object.values(values).join(', ')} FROM ${oldTable} AS old WHERE ${where} ORDER BY old.rowid;
    DROP TABLE ${oldTable};`);
}

function carriedOverValues(database: DatabaseSync, oldTable: string, rebuild: TableRebuild) {
  const { table, values = {}, fallbacks = {} } = rebuild;
  const describe = database.prepare('SELECT name, "notnull", dflt_value FROM pragma_table_info(?)');
  const existing = new Set(describe.all(oldTable).map((column) => column.name));

  const carried: Record<string, string> = {};
  for (const column of describe.all(table)) {
    const name = String(column.name);
    const fallback = fallbacks[name] ?? column.dflt_value;
    if (!existing.has(name)) carried[name] = String(fallback ?? 'NULL');
    else if (values[name]) carried[name] = values[name];
    else carried[name] = column.notnull && fallback ? `coalesce(old.${name}, ${fallback})` : `old.${name}`;
  }
  return carried;
}
