import type { DatabaseSync, SQLInputValue, SQLOutputValue } from 'node:sqlite';

type SqlFunction = (...values: SQLOutputValue[]) => SQLInputValue;

/**
 * Lends SQL some functions of ours while `work` runs. So one statement copies a large table while ids and JSON change
 * on the way, and no text has to be held here. An error thrown in a function fails the statement with it.
 */
export function withSqlFunctions(
  database: DatabaseSync,
  functions: Readonly<Record<string, SqlFunction>>,
  work: () => void,
): void {
  for (const [name, run] of Object.entries(functions)) database.function(name, { varargs: true }, run);
  try {
    work();
  } finally {
    // A function can't be taken back, only replaced; this lets go of the maps that ours hold.
    for (const name of Object.keys(functions)) database.function(name, { varargs: true }, () => null);
  }
}
