import { openAsBlob } from 'node:fs';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readFirst, sql, write } from '#main/database/store/sql.ts';
import { hashFile } from '#main/foundation/files/hash-file.ts';
import { buildSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { waitingInsertSql } from '../store/writer-triggers.ts';
import { forgetFailuresSql } from './failures.ts';
import { type FileReference, isOnlyOnDevices } from './references.ts';
import type { TransferNeeds, TransferOutcome } from './transfer-lane.ts';
import { compareVersions, type FileVersion, keepSyncedVersion } from './versions.ts';

/** Sends the file to the cloud, if it is the one that the cloud is to have. */
export async function sendFile(
  reference: FileReference,
  { store, client, userId }: TransferNeeds,
  signal: AbortSignal,
): Promise<TransferOutcome> {
  const { id, kind, local, wanted, synced } = reference;
  if (!local || !isOnlyOnDevices(reference)) return 'over';
  // Nobody may leave a file there before the cloud has its row; that is on its way.
  if (await readFirst(store, waitingInsertSql('file_refs', id))) return 'later';

  const blob = await openFile(local.path);
  if (!blob) {
    console.warn(`[DesktopSync] blob upload skipped, the file is gone and in no cloud (fileRef=${id})`);
    return 'over';
  }
  const sent: FileVersion = { hash: await hashFile(local.path, signal), size: blob.size };
  const newer = compareVersions({ kind, local: sent, wanted, synced });
  if (newer === 'elsewhere' || newer === 'both') {
    // Another device has newer bytes. Until they are in the cloud this copy may be the only one there will ever be.
    console.log(`[DesktopSync] blob upload skipped, another device has a newer one (fileRef=${id})`);
    return 'over';
  }
  await client.upload(id, blob, signal);
  return (await recordUpload(store, userId, reference, sent)) ? 'done' : 'later';
}

/** False when the file was changed meanwhile: then the cloud hasn't got it yet. */
function recordUpload(
  store: DataStore,
  userId: string,
  { id, r2_key, wanted }: FileReference,
  sent: FileVersion,
): Promise<boolean> {
  return store.writeTransaction(async (transaction) => {
    await write(transaction, forgetFailuresSql(id));
    const { rowsAffected } = await write(
      transaction,
      sql`UPDATE file_refs
        SET r2_key = ${buildSyncBlobR2Key(userId, id)}, content_hash = ${sent.hash}, size_bytes = ${sent.size}
        WHERE id = ${id} AND r2_key = ${r2_key} AND content_hash IS ${wanted.hash} AND size_bytes IS ${wanted.size}`,
    );
    if (rowsAffected > 0) await keepSyncedVersion(transaction, id, sent);
    else console.log(`[DesktopSync] blob changed during upload, kept pending for re-upload (fileRef=${id})`);
    return rowsAffected > 0;
  });
}

async function openFile(path: string): Promise<Blob | null> {
  try {
    return await openAsBlob(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}
