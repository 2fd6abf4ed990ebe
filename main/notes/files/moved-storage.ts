import { existsSync } from 'node:fs';
import { sep } from 'node:path';
import { getDatabasePaths, presentStoragePath } from '#main/database/paths.ts';
import { readAll, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { FileMetadataRepository } from './file-metadata-repository.ts';

/** Knows all files by where they are now, when the folder of the user's data has come to another place. */
export async function followMovedStorage(): Promise<void> {
  const store = getDataStore();
  const storage = getDatabasePaths().storageDir + sep;
  const elsewhere = await readAll<{ inode: string; file_path: string }>(
    store,
    sql`SELECT CAST(inode AS TEXT) AS inode, file_path FROM file_metadata
      WHERE substr(file_path, 1, ${storage.length}) <> ${storage}`,
  );
  for (const { inode, file_path } of elsewhere) {
    const path = presentStoragePath(file_path);
    if (path === file_path || !existsSync(path)) continue;
    if (await new FileMetadataRepository().getFileByPath(path)) continue;
    await write(store, sql`UPDATE file_metadata SET file_path = ${path} WHERE inode = ${inode}`);
    console.log(`[Notes] File path changed: ${file_path} → ${path}`);
  }
}
