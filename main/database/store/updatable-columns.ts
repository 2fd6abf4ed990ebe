import type { SqlValue } from './data-store.ts';
import { joinSql, rawSql, type SqlFragment, sql } from './sql.ts';

/** Column names of an update come from its record, so they are checked before they enter the SQL text. */
export function assertUpdatableColumns(updates: object, updatable: readonly string[]): void {
  const refused = Object.keys(updates).filter((key) => !updatable.includes(key));
  if (refused.length > 0) throw new Error(`Cannot update column: ${refused.join(', ')}`);
}

/** The `SET` part of an update whose columns passed the check above; columns without a value are left out. */
export function assignmentsSql(updates: Readonly<Record<string, SqlValue | undefined>>): SqlFragment {
  const assignments = Object.entries(updates).flatMap(([column, value]) =>
    value === undefined ? [] : [sql`${rawSql(column)} = ${value}`],
  );
  return joinSql(assignments, ', ');
}
