/**
 * Where the bytes of a file reference lie in the object store (`file_refs.r2_key`). The form is shared with the
 * server and with every other device.
 */

/** In place of a user while the bytes are only on a device and still have to be uploaded. */
export const LOCAL_SYNC_BLOB_USER = '__local__';

export function buildSyncBlobR2KeyPrefix(owner: string): string {
  return `sync-blobs/v1/users/${owner}/files/`;
}

export function buildSyncBlobR2Key(userId: string, fileRefId: string): string {
  return buildSyncBlobR2KeyPrefix(userId) + fileRefId;
}

export function buildLocalSyncBlobR2Key(fileRefId: string): string {
  return buildSyncBlobR2Key(LOCAL_SYNC_BLOB_USER, fileRefId);
}
