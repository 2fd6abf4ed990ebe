import type { DatabaseSync } from 'node:sqlite';

/**
 * Changes how rows are stored without touching when they were last edited: a note list sorted by time must look the
 * same after an update of the program.
 */
export function keepingEditTimes(database: DatabaseSync, table: string, work: () => void): void {
  const trigger = `${table}_updated_at`;
  const row = database
    .prepare("SELECT sql FROM sqlite_schema WHERE type = 'trigger' AND name = ?")
    .get(trigger);
  if (typeof row?.sql !== 'string') {
    work();
    return;
  }
  // Left out when `work` fails: its transaction is undone as a whole.
  database.exec(`DROP TRIGGER ${trigger}`);
  work();
  database.exec(row.sql);
}

/**
 * Gives a text column of the chosen rows a new value, row by row: texts are large, so only one is in memory at a
 * time. Rows whose value stays the same aren't written.
 */
export function rewriteTexts(
  database: DatabaseSync,
  target: { readonly table: string; readonly column: string; readonly where: string },
  rewrite: (text: string | null) => string | null,
): void {
  const { table, column, where } = target;
  const rows = database.prepare(`SELECT rowid AS position FROM ${table} WHERE ${where} ORDER BY rowid`).all();
  const read = database.prepare(`SELECT CAST(${column} AS TEXT) AS text FROM ${table} WHERE rowid = ?`);
  const write = database.prepare(`UPDATE ${table} SET ${column} = ? WHERE rowid = ?`);

  for (const { position } of rows) {
    const text = read.get(position ?? null)?.text;
    const before = typeof text === 'string' ? text : null;
    const after = rewrite(before);
    if (after !== before) write.run(after, position ?? null);
  }
}

/** The value, or undefined when the text isn't JSON: such texts are left as they are. */
export function parseJson(text: string | null): unknown {
  if (!text) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}
