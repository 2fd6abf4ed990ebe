import { setTimeout as sleep } from 'node:timers/promises';
import type { PowerSyncDatabase } from '@powersync/node';
import type { DataStore } from '#main/database/store/data-store.ts';
import {
  joinSql,
  rawSql,
  readAll,
  readFirst,
  type SqlFragment,
  sql,
  write,
} from '#main/database/store/sql.ts';
import {
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  DESKTOP_SYNC_TABLE_NAMES,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';
import { buildEnqueuePutSql } from '#main/foundation/records/upload-queue.ts';
import { orderFoldersParentFirst } from '../store/folder-order.ts';
import { getErrorMessage, isRetryableDesktopSyncError } from '../upload/sync-errors.ts';

/** The upload of all rows that an account has on this device. */

const POLL_MS = 500;
const NO_PROGRESS_MS = 180_000;

/**
 * Queues whole rows, also deleted ones: folders after those that they lie in, all else after the folders. Joins the
 * transaction of its caller, if there is one.
 */
export async function enqueueRows(
  store: DataStore,
  /** Of the rows that go up; folders are also looked at again when their turn comes. */
  condition: SqlFragment,
  options: { preserveNulls?: boolean } = {},
): Promise<number> {
  return store.writeTransaction(async (transaction) => {
    let queued = 0;
    for (const definition of DESKTOP_SYNC_TABLE_DEFINITIONS) {
      const enqueue = async (rows: SqlFragment) => {
        const statement = joinSql([rawSql(buildEnqueuePutSql(definition, options)), rows], ' WHERE ');
        const { rowsAffected } = await write(transaction, statement);
        queued += rowsAffected;
      };
      if (definition.table !== 'folders') {
        await enqueue(condition);
        continue;
      }
      const folders = await readAll<{ id: string | null; parent_id: string | null }>(
        transaction,
        sql`SELECT id, parent_id FROM folders WHERE ${condition}`,
      );
      for (const { id } of orderFoldersParentFirst(folders)) if (id) await enqueue(sql`id = ${id}`);
    }
    return queued;
  });
}

const ALL = rawSql('1');
const PERSONAL = rawSql('channel_id IS NULL');

export async function rebuildClaimUploadQueue(
  store: DataStore,
  options: { personalOnly?: boolean } = {},
): Promise<void> {
  if (!options.personalOnly) await enqueueRows(store, ALL);
  // The cloud may still have what was emptied here since: a note's folder, or that it was deleted.
  else await enqueueRows(store, PERSONAL, { preserveNulls: true });
}

/** All personal rows of the account go up once more, with their empty columns. Answers how many. */
export async function enqueuePersonalSyncRetry(store: DataStore, accountId: string): Promise<number> {
  if (!accountId) throw new Error('desktop_sync_recovery_auth_required');
  return enqueueRows(store, sql`channel_id IS NULL AND (user_id IS NULL OR user_id = ${accountId})`, {
    preserveNulls: true,
  });
}

/**
 * Until all is sent that waits now; somebody may be writing all the while. Passing failures are waited through for as long
 * as it still gets less now and then.
 */
export async function waitForUploadQueueDrain(
  database: PowerSyncDatabase,
  { noProgressMs = NO_PROGRESS_MS, signal }: { noProgressMs?: number; signal?: AbortSignal } = {},
): Promise<void> {
  const { last } = await database.get<{ last: number | null }>('SELECT max(id) AS last FROM ps_crud');
  let lowest = Number.POSITIVE_INFINITY;
  let progressAt = Date.now();
  let logged: unknown;
  for (;;) {
    const { count } = await database.get<{ count: number }>(
      'SELECT count(*) AS count FROM ps_crud WHERE id <= ?',
      [last],
    );
    if (count === 0) return;
    const error = database.currentStatus.dataFlowStatus.uploadError;
    if (error && !isTransientUploadError(error)) {
      console.error('[DesktopSync] Sync engine rejected an upload during claim:', error);
      throw new Error(getErrorMessage(error), { cause: error });
    }
    if (error && error !== logged) {
      logged = error;
      const message = '[DesktopSync] Upload attempt failed during claim; waiting for the engine to retry:';
      console.warn(message, getErrorMessage(error));
    }
    if (count < lowest) [lowest, progressAt] = [count, Date.now()];
    else if (Date.now() - progressAt > noProgressMs) throw new Error('desktop_sync_upload_timeout');
    await sleep(POLL_MS, undefined, { ...(signal && { signal }) });
  }
}

/** The engine's own word for a pause belongs to them. */
const isTransientUploadError = (error: unknown) =>
  isRetryableDesktopSyncError(error) || getErrorMessage(error).startsWith('Delaying due to');

/** Deleted rows included. */
export async function countStoreSyncRows(store: DataStore): Promise<Record<SyncTableName, number>> {
  const counts = await Promise.all(
    DESKTOP_SYNC_TABLE_NAMES.map(async (table) => {
      const row = await readFirst<{ count: number }>(
        store,
        sql`SELECT count(*) AS count FROM ${rawSql(table)}`,
      );
      return [table, row?.count ?? 0] as const;
    }),
  );
  return Object.fromEntries(counts) as Record<SyncTableName, number>;
}
