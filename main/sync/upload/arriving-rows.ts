import type { DataStore } from '#main/database/store/data-store.ts';
import { sql, write } from '#main/database/store/sql.ts';
import type { SyncUploadOperation } from './sent-hlcs.ts';

/** New rows that the cloud has taken, and that haven't come back down yet: the engine alone would pass them for unsent. */
export const ARRIVING_ROWS_TABLE = `CREATE TABLE IF NOT EXISTS desktop_sync_arriving_rows (
  table_name TEXT NOT NULL, row_id TEXT NOT NULL, PRIMARY KEY (table_name, row_id)
) WITHOUT ROWID`;

/** The engine forgets which rows were written here once it has taken in a download, which then holds all that was sent. */
export const ARRIVED_ROW_TRIGGER = `CREATE TEMP TRIGGER arrived_row AFTER DELETE ON main.ps_updated_rows
  BEGIN DELETE FROM desktop_sync_arriving_rows WHERE table_name = OLD.row_type AND row_id = OLD.row_id; END`;

export async function recordArrivingRows(
  store: DataStore,
  accepted: readonly SyncUploadOperation[],
): Promise<void> {
  const rows = accepted.filter(({ op }) => op === 'put').map(({ table, id }) => [table, id]);
  if (rows.length === 0) return;
  await write(
    store,
    sql`INSERT INTO desktop_sync_arriving_rows
      SELECT value ->> 0, value ->> 1 FROM json_each(${JSON.stringify(rows)}) WHERE 1
      ON CONFLICT (table_name, row_id) DO NOTHING`,
  );
}
