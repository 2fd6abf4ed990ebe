import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';
import type { DesktopSyncStore } from './open-store.ts';

/** A change of a row that is in a team space, or was until now. */
const IS_TEAM_CHANGE = `(json_type(data, '$.data.channel_id') IS NOT NULL
  OR ${DESKTOP_SYNC_TABLE_NAMES.map(
    (table) => `(data ->> 'type' = '${table}'
      AND EXISTS (SELECT 1 FROM ${table} WHERE id = data ->> 'id' AND channel_id IS NOT NULL))`,
  ).join(' OR ')})`;

/**
 * Makes the engine forget what it has sent, and what the cloud has sent it; the notes themselves stay. With
 * `keepTeamChanges` what waits for team spaces still goes up.
 */
export async function clearSyncState(
  { database, dataStore }: DesktopSyncStore,
  { keepTeamChanges = false } = {},
): Promise<void> {
  await database.disconnect();
  await dataStore.writeTransaction(async (transaction) => {
    await transaction.exec(
      `CREATE TEMP TABLE kept_changes AS SELECT id, data FROM ps_crud WHERE ${keepTeamChanges ? IS_TEAM_CHANGE : 0}`,
    );
    await transaction.getAll('SELECT powersync_clear(1)');
    await transaction.exec('DELETE FROM desktop_sync_arriving_rows');
    await transaction.exec(`INSERT INTO powersync_crud (op, id, type, data)
      SELECT data ->> 'op', data ->> 'id', data ->> 'type', data -> 'data' FROM kept_changes ORDER BY id`);
    await transaction.exec('DROP TABLE kept_changes');
    // All that a claim had queued is gone with the rest.
    await transaction.execute("DELETE FROM __desktop_sync_store_meta WHERE key = 'claim_queued_at'");
  });
}
