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

interface TextColumn {
  readonly table: string;
  readonly column: string;
  /** Which rows. */
  readonly where: string;
}

/**
 * Gives a text column of the chosen rows a new value, row by row: texts are large, so only one is in memory at a
 * time. Rows whose value stays the same aren't written.
 */
export function rewriteTexts(
  database: DatabaseSync,
  target: TextColumn,
  rewrite: (text: string | null) => string | null,
): void {
  rewriteTextsTogether(database, target, 1, (texts) => texts.map(rewrite));
}

/** The same for work that goes faster with several texts at once. */
export function rewriteTextsTogether(
  database: DatabaseSync,
  { table, column, where }: TextColumn,
  batchSize: number,
  rewrite: (texts: (string | null)[]) => (string | null)[],
): void {
  const rows = database.prepare(`SELECT rowid AS position FROM ${table} WHERE ${where} ORDER BY rowid`).all();
  const read = database.prepare(`SELECT CAST(${column} AS TEXT) AS text FROM ${table} WHERE rowid = ?`);
  const write = database.prepare(`UPDATE ${table} SET ${column} = ? WHERE rowid = ?`);

  for (let start = 0; start < rows.length; start += batchSize) {
    const positions = rows.slice(start, start + batchSize).map((row) => row.position ?? null);
    const before = positions.map((position) => (read.get(position)?.text ?? null) as string | null);
    for (const [index, text] of rewrite(before).entries()) {
      if (text !== before[index]) write.run(text, positions[index] ?? null);
    }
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
