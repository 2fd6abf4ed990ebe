import { withoutReservedRows } from '#main/accounts/stores/transfer-guards.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { DESKTOP_SYNC_TABLE_NAMES, type SyncTableName } from '#main/foundation/records/table-definitions.ts';
import { REMOVAL_SNAPSHOT_MINIMUM_COUNT } from '../constants.ts';

/** The removals that wait in a store. The rows that they mean stay until then. */
export interface ParkedRemoval {
  readonly table_name: SyncTableName;
  readonly row_id: string;
  /** Another one each time that the row is parked. */
  readonly operation_token: string;
}

const CHUNK = 200;

/** What was written here names nobody before it has come back from the cloud. */
const isPersonalOf = (userId: string | null) =>
  userId === null ? rawSql('0') : sql`(channel_id IS NULL AND coalesce(user_id, ${userId}) = ${userId})`;

/** Personal rows of this user lose their entries first: they survive while they don't sync. */
export async function readParkedRemovals(
  store: DataStore,
  preservedUser: string | null,
): Promise<ParkedRemoval[]> {
  if (preservedUser !== null) {
    await store.writeTransaction(async (transaction) => {
      for (const table of DESKTOP_SYNC_TABLE_NAMES) {
        await write(
          transaction,
          sql`DELETE FROM pending_sync_removals WHERE table_name = ${table}
            AND row_id IN (SELECT id FROM ${rawSql(table)} WHERE ${isPersonalOf(preservedUser)})`,
        );
      }
    });
  }
  const parked = await readAll<ParkedRemoval>(
    store,
    sql`SELECT table_name, row_id, operation_token FROM pending_sync_removals ORDER BY table_name, row_id`,
  );
  // Rows on their way into another account can't go now. They wait until the move has ended.
  const ready = DESKTOP_SYNC_TABLE_NAMES.map((table) =>
    withoutReservedRows(
      store,
      table,
      parked.filter(({ table_name }) => table_name === table),
      ({ row_id }) => row_id,
    ),
  );
  return (await Promise.all(ready)).flat();
}

/** What goes with its parent is counted with it. */
const PARENTS: Readonly<Record<SyncTableName, string>> = {
  lecture_notes: '1',
  folders: '1',
  file_refs: '1',
  note_components: "NOT isParked('lecture_notes', note_id)",
  chat_sessions: "(note_id IS NULL OR NOT isParked('lecture_notes', note_id))",
  chat_messages: `NOT isParked('chat_sessions', session_id) AND NOT EXISTS (
    SELECT 1 FROM chat_sessions AS session WHERE session.id = session_id AND isParked('lecture_notes', session.note_id))`,
};

const parkedSql = (condition: string) =>
  condition.replace(
    /isParked\('(\w+)', ([\w.]+)\)/g,
    "EXISTS (SELECT 1 FROM pending_sync_removals WHERE table_name = '$1' AND row_id = $2)",
  );

/** Many rows at once, or the last ones of their kind: then the whole store is copied first. */
export async function warrantsSnapshot(store: DataStore): Promise<boolean> {
  let all = 0;
  for (const table of DESKTOP_SYNC_TABLE_NAMES) {
    const counts = await readFirst<{ parked: number; living: number }>(
      store,
      sql`SELECT count(*) AS living, count(*) FILTER (WHERE id IN (
            SELECT row_id FROM pending_sync_removals WHERE table_name = ${table})
          AND ${rawSql(parkedSql(PARENTS[table]))}) AS parked
        FROM ${rawSql(table)} WHERE deleted_at IS NULL`,
    );
    if (!counts) continue;
    if (counts.living > 0 && counts.parked === counts.living) return true;
    all += counts.parked;
  }
  return all >= REMOVAL_SNAPSHOT_MINIMUM_COUNT;
}

/**
 * Deletes the rows, children first, and answers how many of each table. An entry that was parked anew since it was read,
 * or taken back, matches nothing any more.
 */
export async function deleteParkedRows(
  transaction: DataStore,
  removals: readonly ParkedRemoval[],
  preservedUser: string | null,
): Promise<Map<string, number>> {
  const counts = new Map<string, number>();
  for (const table of DESKTOP_SYNC_TABLE_NAMES.toReversed()) {
    const ofTable = removals.filter(({ table_name }) => table_name === table);
    for (let start = 0; start < ofTable.length; start += CHUNK) {
      const pairs = ofTable.slice(start, start + CHUNK).map((one) => [one.row_id, one.operation_token]);
      const entries = sql`table_name = ${table} AND (row_id, operation_token) IN (
        SELECT value ->> 0, value ->> 1 FROM json_each(${JSON.stringify(pairs)}))`;
      const { rowsAffected } = await write(
        transaction,
        sql`DELETE FROM ${rawSql(table)} WHERE NOT ${isPersonalOf(preservedUser)}
          AND id IN (SELECT row_id FROM pending_sync_removals WHERE ${entries})`,
      );
      counts.set(table, (counts.get(table) ?? 0) + rowsAffected);
      await write(transaction, sql`DELETE FROM pending_sync_removals WHERE ${entries}`);
    }
  }
  return counts;
}
