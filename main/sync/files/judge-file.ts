import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { DataStore } from '#main/database/store/data-store.ts';
import { sql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { hashSmallFile } from '#main/notes/files/file-metadata-repository.ts';
import { type FileReference, forgetLocalFile, isOnlyOnDevices, joinComponents } from './references.ts';
import { compareVersions, type FileVersion, isSameVersion, keepSyncedVersion } from './versions.ts';

/** What is to be done about a file; `rest`: nothing on this device, at least for now. */
export type FileVerdict = 'send' | 'fetch' | 'rest';

/**
 * Looks at a file on this device, and at what its row wants. Edits that were made here are marked for upload by whoever
 * makes them, once they pause; `isThorough` also finds those whose mark a crash has prevented.
 */
export async function judgeFile(
  store: DataStore,
  reference: FileReference,
  isThorough: boolean,
): Promise<FileVerdict> {
  const { id, kind, local, wanted, synced } = reference;
  if (isOnlyOnDevices(reference)) return local ? 'send' : 'rest';
  if (!local) return 'fetch';
  const size = await readSize(local.path);
  if (size === null) {
    // A folder that is gone as well lies on a disk that isn't there now.
    if (!existsSync(path.dirname(local.path))) return 'rest';
    await forgetLocalFile(store, id);
    console.warn(`[DesktopSync] the file of an uploaded blob is gone; it is fetched again (fileRef=${id})`);
    return 'fetch';
  }
  if (reference.hasLooseComponent) await joinComponents(store, reference);

  const isRecorded = size === local.version.size;
  const version = isRecorded ? local.version : await measure(local.path, size);
  const newer = compareVersions({ kind, local: version, wanted, synced });
  if (newer === 'elsewhere') return 'fetch';
  if (newer === 'same') {
    if (!synced || !isSameVersion(synced, wanted)) await keepSyncedVersion(store, id, wanted);
    return 'rest';
  }
  if (!isThorough) return 'rest';
  await markForUpload(store, reference, version);
  console.log(`[DesktopSync] local blob changed since it was sent; it is sent again (fileRef=${id})`);
  return 'send';
}

async function readSize(file: string): Promise<number | null> {
  try {
    return (await stat(file)).size;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

const measure = async (file: string, size: number): Promise<FileVersion> => ({
  hash: await hashSmallFile(file, BigInt(size)),
  size,
});

async function markForUpload(
  store: DataStore,
  { id, r2_key, local }: FileReference,
  { hash, size }: FileVersion,
): Promise<void> {
  await store.writeTransaction(async (transaction) => {
    await write(
      transaction,
      sql`UPDATE file_refs SET r2_key = ${buildLocalSyncBlobR2Key(id)}, content_hash = ${hash}, size_bytes = ${size}
        WHERE id = ${id} AND r2_key = ${r2_key}`,
    );
    await write(
      transaction,
      sql`UPDATE file_metadata SET file_size = ${size}, hash_sha256 = ${hash}, last_verified = CURRENT_TIMESTAMP
        WHERE inode = ${local?.inode ?? null}`,
    );
  });
}
