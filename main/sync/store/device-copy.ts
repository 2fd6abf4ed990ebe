import { pathToFileURL } from 'node:url';
import { orderFoldersParentFirst } from './folder-order.ts';
import type { DesktopSyncStore } from './open-store.ts';

/**
 * Copies rows of another file of notes into a store, once. Each is queued for upload like any local write, so parents come
 * before what refers to them.
 */

/** What of the device's own notes an account from before there were several accounts takes along. */
const DESKTOP_SYNC_STORE_COPY_TABLES = [
  'folders',
  'file_refs',
  'lecture_notes',
  'file_metadata',
  'note_components',
  'file_ref_local_files',
  'chat_sessions',
  'chat_messages',
] as const;

/** A part whose whole isn't there would be seen by nobody, and is refused. */
const PARENTS: Readonly<Record<string, string>> = {
  note_components: 'note_id IN (SELECT id FROM main.lecture_notes)',
  chat_messages: 'session_id IN (SELECT id FROM main.chat_sessions)',
};

/** Remembers, with the rows, that they were copied. Fails when they were before. */
async function copyStoreRowsIntoStore(
  { database, dataStore }: DesktopSyncStore,
  sourcePath: string,
): Promise<void> {
  // Both files in one statement: integers stay whole, and nothing goes through this thread.
  await database.writeLock((connection) =>
    connection.executeRaw('ATTACH ? AS source', [pathToFileURL(sourcePath).href]),
  );
  try {
    await dataStore.writeTransaction(async (transaction) => {
      for (const table of DESKTOP_SYNC_STORE_COPY_TABLES) {
        const columns = await transaction.getAll<{ name: string }>(
          `SELECT name FROM pragma_table_info(?, 'source') WHERE name IN (SELECT name FROM pragma_table_info(?, 'main'))`,
          [table, table],
        );
        const names = columns.map(({ name }) => `"${name}"`).join(', ');
        const copy = (condition: string, params: string[] = []) =>
          transaction.execute(
            `INSERT OR IGNORE INTO main."${table}" (${names}) SELECT ${names} FROM source."${table}"
              WHERE ${PARENTS[table] ?? '1'} AND ${condition}`,
            params,
          );
        if (table !== 'folders') {
          await copy('1');
          continue;
        }
        const folders = await transaction.getAll<{ id: string | null; parent_id: string | null }>(
          'SELECT id, parent_id FROM source.folders',
        );
        for (const { id } of orderFoldersParentFirst(folders)) if (id) await copy('id = ?', [id]);
      }
      await transaction.execute('INSERT INTO __desktop_sync_store_meta (key, value) VALUES (?, ?)', [
        'app_db_migrated_at',
        new Date().toISOString(),
      ]);
    });
  } finally {
    await database.writeLock((connection) => connection.executeRaw('DETACH source'));
  }
}

/** Has nothing to do where the marker stands. */
export async function migrateAppDbIntoStore(
  store: DesktopSyncStore,
  appDbPath: string,
): Promise<{ migrated: boolean }> {
  const marker = await store.dataStore.getOptional(
    "SELECT 1 FROM __desktop_sync_store_meta WHERE key = 'app_db_migrated_at'",
  );
  if (marker) return { migrated: false };
  await copyStoreRowsIntoStore(store, appDbPath);
  return { migrated: true };
}
