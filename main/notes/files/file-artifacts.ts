/*
 * Brings the database back in line with a stored file whose bytes were just rewritten in place.
 * The file's own record gets the new size and hash first; then each active reference linked to it
 * is compared with them, and those that differ get a local key again. Both steps share one
 * transaction, so neither is kept without the other. A failure is only logged: callers can't tell
 * from the returned promise.
 */
import { stat } from 'node:fs/promises';
import { activeRowSql } from '#main/database/access-filters.ts';
import { readAll, sql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { FileMetadataRepository, hashSmallFile, inodeOf } from './file-metadata-repository.ts';

interface LinkedFileRef {
  id: string;
  content_hash: string | null;
  size_bytes: number | null;
}

/** After a stored file's bytes changed: records what it is now, and has its changed bytes uploaded again. */
export async function refreshFileArtifactsAfterWrite(filePath: string): Promise<void> {
  try {
    const stats = await stat(filePath, { bigint: true });
    // In a copied library another file may still be known by this one's number.
    const known = await new FileMetadataRepository().getFileByPath(filePath);
    const inode = known?.inode ?? inodeOf(stats);
    const size = Number(stats.size);
    // Hashing reads the whole file, so it is done before the transaction opens.
    const hash = await hashSmallFile(filePath, stats.size);

    await getDataStore().writeTransaction(async (transaction) => {
      await write(
        transaction,
        sql`UPDATE file_metadata SET file_size = ${size}, hash_sha256 = ${hash}, last_verified = CURRENT_TIMESTAMP
          WHERE inode = ${inode}`,
      );
      const refs = await readAll<LinkedFileRef>(
        transaction,
        sql`SELECT ref.id, ref.content_hash, ref.size_bytes
          FROM file_refs AS ref JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
          WHERE link.file_inode = ${inode} AND ${activeRowSql('ref')}`,
      );
      // A reference without a `content_hash` counts as changed as soon as the file has a hash.
      for (const { id, content_hash, size_bytes } of refs) {
        // Files too large to hash are compared by their size.
        if (hash ? hash === content_hash : size === size_bytes) continue;
        // Hash and size are stored along with the key, so another call with the same bytes skips
        // this reference.
        await write(
          transaction,
          sql`UPDATE file_refs SET r2_key = ${buildLocalSyncBlobR2Key(id)}, content_hash = ${hash}, size_bytes = ${size}
            WHERE id = ${id}`,
        );
        console.log(
          `[recordingUtils] File bytes changed; reverted file_ref to __local__ for re-upload (fileRef=${id}, size=${size})`,
        );
      }
    });
  } catch (error) {
    console.error('[recordingUtils] Failed to refresh file artifacts:', error);
  }
}
