import type { DataStore } from '#main/database/store/data-store.ts';
import { nextDesktopSyncHlc } from '#main/foundation/records/hlc.ts';
import type { SyncTableName } from '#main/foundation/records/table-definitions.ts';

/** One change on its way to the cloud. */
export interface SyncUploadOperation {
  id: string;
  op: 'put' | 'patch' | 'delete';
  opData: Record<string, unknown>;
  table: SyncTableName;
}

/** The highest stamp that the cloud may have had of each row. */
export const SENT_HLC_TABLE = `CREATE TABLE IF NOT EXISTS desktop_sync_sent_hlc (
  table_name TEXT NOT NULL, row_id TEXT NOT NULL, hlc TEXT NOT NULL, PRIMARY KEY (table_name, row_id)
)`;

/** The last stamp of each row in a batch. */
export type SentHlcs = ReadonlyMap<string, { readonly operation: SyncUploadOperation; readonly hlc: string }>;

/**
 * Gives every change a stamp above all that this device ever sent for its row. The cloud refuses what isn't newer, and
 * a row may go out again unchanged, or after the clock went back. Only what is sent changes, not the stored row.
 */
export async function stampPastSentHlcs(
  database: DataStore,
  operations: readonly SyncUploadOperation[],
): Promise<SentHlcs> {
  await database.exec(SENT_HLC_TABLE);

  const last = new Map<string, { operation: SyncUploadOperation; hlc: string }>();
  for (const operation of operations) {
    const stamp = operation.opData.updated_hlc;
    if (operation.op === 'delete' || typeof stamp !== 'string') continue;

    const row = JSON.stringify([operation.table, operation.id]);
    const previous = last.get(row)?.hlc ?? (await readSentHlc(database, operation));
    const hlc = previous !== undefined && stamp <= previous ? nextDesktopSyncHlc(previous) : stamp;
    operation.opData.updated_hlc = hlc;
    last.set(row, { operation, hlc });
  }
  return last;
}

async function readSentHlc(
  database: DataStore,
  { table, id }: SyncUploadOperation,
): Promise<string | undefined> {
  const row = await database.getOptional<{ hlc: string }>(
    'SELECT hlc FROM desktop_sync_sent_hlc WHERE table_name = ? AND row_id = ?',
    [table, id],
  );
  return row?.hlc;
}

/** A stored stamp never goes down. */
export async function recordSentHlcs(database: DataStore, sent: SentHlcs): Promise<void> {
  if (sent.size === 0) return;
  await database.writeTransaction(async (transaction) => {
    for (const { operation, hlc } of sent.values()) {
      await transaction.execute(
        `INSERT INTO desktop_sync_sent_hlc (table_name, row_id, hlc) VALUES (?, ?, ?)
        ON CONFLICT (table_name, row_id) DO UPDATE SET hlc = excluded.hlc WHERE excluded.hlc > hlc`,
        [operation.table, operation.id, hlc],
      );
    }
  });
}
