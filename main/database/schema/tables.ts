import type { DatabaseSync } from 'node:sqlite';

export interface TableColumn {
  readonly name: string;
  /** 1 when declared NOT NULL. */
  readonly notnull: number;
}

export function tableExists(database: DatabaseSync, table: string): boolean {
  return (
    database.prepare("SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = ?").get(table) !== undefined
  );
}

/** Empty when the table is missing. */
export function tableColumns(database: DatabaseSync, table: string): TableColumn[] {
  const rows = database.prepare('SELECT name, "notnull" FROM pragma_table_info(?)').all(table);
  return rows.map((row) => ({ name: String(row.name), notnull: Number(row.notnull) }));
}

export function columnExists(database: DatabaseSync, table: string, column: string): boolean {
  return (
    database.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined
  );
}

/** Whether a components table takes this type: one without a list of types takes every type. */
export function tableSupportsComponentType(
  database: DatabaseSync,
  table: string,
  componentType: string,
): boolean {
  const row = database.prepare("SELECT sql FROM sqlite_schema WHERE type = 'table' AND name = ?").get(table);
  if (typeof row?.sql !== 'string') return false;
  if (!row.sql.includes('component_type IN')) return true;
  return row.sql.includes(`'${componentType}'`);
}
