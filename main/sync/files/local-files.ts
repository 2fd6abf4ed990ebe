import { readdir, stat } from 'node:fs/promises';
import path from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { DataStore } from '#main/database/store/data-store.ts';
import { insertSql, readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { clearPath, HASHABLE_BYTES, inodeOf } from '#main/notes/files/file-metadata-repository.ts';
import { forgetFailuresSql } from './failures.ts';
import { type FileReference, readReferences } from './references.ts';
import { askForVersion, type FileVersion, isSameVersion, keepSyncedVersion } from './versions.ts';

/** A file on this device that has no record yet. */
export interface NewFile {
  readonly path: string;
  readonly version: FileVersion;
  /** What the cloud has, where something was drawn here as well. */
  readonly synced: FileVersion;
}

export interface TakenIn {
  /** Those that show the file. */
  readonly components: readonly { id: string; note_id: string }[];
  /** Nothing uses the file any more that was here before. */
  readonly isReplaced: boolean;
}

/**
 * Makes the file what this device has of the reference, in place of what it had before. Null when either has
 * changed since the reference was read: then other bytes are wanted, or the user has just written into the old ones.
 */
export async function takeInFile(
  store: DataStore,
  reference: FileReference,
  { path: file, version, synced }: NewFile,
): Promise<TakenIn | null> {
  const { id, mime_type, original_name, local } = reference;
  const inode = inodeOf(await stat(file, { bigint: true }));
  return store.writeTransaction(async (transaction) => {
    const [now] = await readReferences(transaction, [id]);
    if (!isDeepStrictEqual(now && bytesOf(now), bytesOf(reference))) return null;
    // File systems give the number of a deleted file to a new one: who still names that one has lost it.
    await write(transaction, sql`DELETE FROM file_metadata WHERE inode = ${inode}`);
    await clearPath(transaction, file, inode);
    await write(
      transaction,
      insertSql('file_metadata', {
        inode,
        file_path: file,
        file_name: path.basename(original_name || file),
        file_size: version.size,
        mime_type,
        hash_sha256: Number(version.size) < HASHABLE_BYTES ? version.hash : null,
        last_verified: sql`CURRENT_TIMESTAMP`,
      }),
    );
    await write(
      transaction,
      sql`INSERT INTO file_ref_local_files (file_ref_id, file_inode) VALUES (${id}, ${inode})
        ON CONFLICT (file_ref_id) DO UPDATE SET file_inode = excluded.file_inode`,
    );
    await write(
      transaction,
      sql`UPDATE note_components SET file_inode = ${inode} WHERE file_ref_id = ${id} AND file_inode IS NOT ${inode}`,
    );
    await keepSyncedVersion(transaction, id, synced);
    if (!isSameVersion(version, synced)) await askForVersion(transaction, id, version);
    await write(transaction, forgetFailuresSql(id));
    const components = await readAll<{ id: string; note_id: string }>(
      transaction,
      sql`SELECT id, note_id FROM note_components WHERE file_ref_id = ${id} AND deleted_at IS NULL`,
    );
    const isReplaced =
      local !== null && local.path !== file && (await forgetUnused(transaction, local.inode));
    return { components, isReplaced };
  });
}

const bytesOf = ({ r2_key, wanted, local }: FileReference) => ({ r2_key, wanted, local });

async function forgetUnused(transaction: DataStore, inode: string): Promise<boolean> {
  const { rowsAffected } = await write(
    transaction,
    sql`DELETE FROM file_metadata WHERE inode = ${inode}
      AND NOT EXISTS (SELECT 1 FROM file_ref_local_files WHERE file_inode = ${inode})
      AND NOT EXISTS (SELECT 1 FROM note_components WHERE file_inode = ${inode} AND deleted_at IS NULL)`,
  );
  return rowsAffected > 0;
}

/** The same bytes somewhere in the folder, in a file that nothing else uses. Looked for only where there was one. */
export async function findCopy(
  store: DataStore,
  { id, isLinked, wanted }: FileReference,
  place: string,
): Promise<string | null> {
  if (!isLinked || wanted.hash === null) return null;
  const folder = path.dirname(place);
  const others = (await readdir(folder).catch(() => [])).map((name) => path.join(folder, name));
  for (const file of new Set([place, ...others])) {
    const stats = await stat(file, { bigint: true }).catch(() => null);
    if (!stats?.isFile() || (file !== place && Number(stats.size) !== wanted.size)) continue;
    if (await isUsedElsewhere(store, id, inodeOf(stats))) continue;
    if ((await hashFile(file)) === wanted.hash) return file;
  }
  return null;
}

async function isUsedElsewhere(store: DataStore, id: string, inode: string): Promise<boolean> {
  const use = await readFirst(
    store,
    sql`SELECT 1 FROM file_ref_local_files WHERE file_inode = ${inode} AND file_ref_id <> ${id}
      UNION ALL SELECT 1 FROM note_components WHERE file_inode = ${inode} AND file_ref_id IS NOT ${id}`,
  );
  return use !== null;
}
