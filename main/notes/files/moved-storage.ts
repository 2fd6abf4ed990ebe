import { existsSync } from 'node:fs';
import { getDatabasePaths, presentStoragePath } from '#main/database/paths.ts';
import { readAll, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { FileMetadataRepository } from './file-metadata-repository.ts';

/** Knows all files by where they are now, when the folder of the user's data has come to another place. */
export async function followMovedStorage(): Promise<void> {
  const store = getDataStore();
  const { storageDir } = getDatabasePaths();
  const elsewhere = await readAll<{ inode: string; file_path: string }>(
    store,
    // What lies in the folder comes from "/" on and before "0", so the index finds the others at once.
    sql`SELECT CAST(inode AS TEXT) AS inode, file_path FROM file_metadata
      WHERE file_path < ${`${storageDir}/`} OR file_path >= ${`${storageDir}0`}`,
  );
  for (const { inode, file_path } of elsewhere) {
    const path = presentStoragePath(file_path);
    if (path === file_path || !existsSync(path)) continue;
    if (await new FileMetadataRepository().getFileByPath(path)) continue;
    await write(store, sql`UPDATE file_metadata SET file_path = ${path} WHERE inode = ${inode}`);
    console.log(`[Notes] File path changed: ${file_path} → ${path}`);
  }
}
