import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import path from 'node:path';
import type { DataStore } from '#main/database/store/data-store.ts';
import { sql, write } from '#main/database/store/sql.ts';
import { FileMetadataRepository, hashSmallFile } from '#main/notes/files/file-metadata-repository.ts';
import type { DownloadPlace } from './download.ts';
import {
  type FileReference,
  forgetLocalFile,
  isOnlyOnDevices,
  joinComponents,
  readReferences,
} from './references.ts';
import {
  askForVersion,
  compareVersions,
  type FileVersion,
  isSameVersion,
  keepSyncedVersion,
} from './versions.ts';

/** What is to be done about a file; `rest`: nothing on this device, at least for now. */
export type FileVerdict = 'send' | 'fetch' | 'rest';

/**
 * Looks at a file on this device, and at what its row wants. Edits that were made here are marked for upload by whoever
 * makes them, once they pause; `isThorough` also finds those whose mark a crash has prevented.
 */
export async function judgeFile(
  store: DataStore,
  reference: FileReference,
  { run, isThorough }: { run: DownloadPlace['run']; isThorough: boolean },
): Promise<FileVerdict> {
  const { id, kind, local, wanted, synced } = reference;
  if (!local) return isOnlyOnDevices(reference) ? 'rest' : 'fetch';
  const size = await readSize(local.path);
  if (size === null) {
    if (isOnlyOnDevices(reference)) {
      console.warn(`[DesktopSync] the file of a blob is gone, and in no cloud (fileRef=${id})`);
      return 'rest';
    }
    // A folder that is gone as well lies on a disk that isn't there now.
    if (!existsSync(path.dirname(local.path))) return 'rest';
    // Slides that are being saved move from one name to another.
    if (await run(() => new FileMetadataRepository(store).verifyAndUpdateFile(local.inode))) return 'rest';
    if (!(await forgetLocalFile(store, reference))) return 'rest';
    console.warn(`[DesktopSync] the file of an uploaded blob is gone; it is fetched again (fileRef=${id})`);
    return 'fetch';
  }
  if (reference.hasLooseComponent) await joinComponents(store, reference);

  const isRecorded = size === local.version.size;
  const version = isRecorded ? local.version : await measure(local.path, size);
  const newer = compareVersions({ kind, local: version, wanted, synced });
  const isInCloud = !isOnlyOnDevices(reference);
  if (newer === 'same' && isInCloud) {
    if (!synced || !isSameVersion(synced, wanted)) await keepSyncedVersion(store, id, wanted);
    return 'rest';
  }
  // Where another device has newer bytes that aren't in the cloud, they will be.
  if (newer === 'elsewhere') return isInCloud ? 'fetch' : 'rest';
  if (newer === 'both' && isInCloud) return 'fetch';
  if (newer === 'same' || (newer === 'here' && !isInCloud)) return 'send';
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
  reference: FileReference,
  version: FileVersion,
): Promise<void> {
  await store.writeTransaction(async (transaction) => {
    const [now] = await readReferences(transaction, [reference.id]);
    // Whoever has changed it meanwhile is heard in his turn.
    if (now?.updated_hlc !== reference.updated_hlc) return;
    await askForVersion(transaction, reference.id, version);
    await write(
      transaction,
      sql`UPDATE file_metadata SET file_size = ${version.size}, hash_sha256 = ${version.hash},
          last_verified = CURRENT_TIMESTAMP
        WHERE inode = ${reference.local?.inode ?? null}`,
    );
  });
}
