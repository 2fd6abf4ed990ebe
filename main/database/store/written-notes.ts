import type { DatabaseSync } from 'node:sqlite';

/** Which column of a table says what note its rows belong to. */
const NOTE_COLUMNS = { lecture_notes: 'id', note_components: 'note_id' } as const;

/**
 * Tells which notes were written, their components included. SQLite itself reports it, through triggers of this
 * connection alone: a statement doesn't say which rows it meets.
 */
export class WrittenNotes {
  readonly #ids = new Set<string>();

  constructor(database: DatabaseSync) {
    database.function('orvo_note_written', (id) => {
      this.#ids.add(String(id));
      return null;
    });
    for (const [table, column] of Object.entries(NOTE_COLUMNS)) {
      const exists = database
        .prepare("SELECT 1 FROM main.sqlite_schema WHERE type = 'table' AND name = ?")
        .get(table);
      if (!exists) continue;
      for (const [event, rows] of Object.entries({
        INSERT: ['NEW'],
        UPDATE: ['OLD', 'NEW'],
        DELETE: ['OLD'],
      })) {
        const calls = rows.map((row) => `orvo_note_written(${row}.${column})`).join(', ');
        database.exec(`CREATE TEMP TRIGGER IF NOT EXISTS orvo_${table}_${event} AFTER ${event} ON main.${table}
          BEGIN SELECT ${calls}; END`);
      }
    }
  }

  /** Those written since the last time. */
  take(): string[] {
    const ids = [...this.#ids];
    this.#ids.clear();
    return ids;
  }
}
