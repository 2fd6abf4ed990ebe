import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, valuesSql, write } from '#main/database/store/sql.ts';
import { buildSyncBlobR2KeyPrefix, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import type { FileVersion } from './versions.ts';

/** The files that accounts have on all devices. Films stay where they were made. */
export type SyncedFileKind = 'slides' | 'recording' | 'image';
const KINDS = sql`('slides', 'recording', 'image')`;

/** One of them as its row has it, and what this device has of it. */
export interface FileReference {
  readonly id: string;
  readonly kind: SyncedFileKind;
  readonly channel_id: string | null;
  /** Where the cloud has the bytes; a local key while no device has sent these. */
  readonly r2_key: string;
  readonly mime_type: string | null;
  readonly original_name: string | null;
  readonly updated_hlc: string;
  /** What all devices are to have. */
  readonly wanted: FileVersion;
  /** The file on this device, by its record. */
  readonly local: { readonly inode: string; readonly path: string; readonly version: FileVersion } | null;
  /** There was one here before. */
  readonly isLinked: boolean;
  /** What this device and the cloud had in common last. */
  readonly synced: FileVersion | null;
  /** Of a transfer that failed, for as long as the row is the same. */
  readonly failures: number;
  /** A component came without knowing that its file is here. */
  readonly hasLooseComponent: boolean;
}

export function isOnlyOnDevices({ r2_key }: Pick<FileReference, 'r2_key'>): boolean {
  return r2_key.startsWith(buildSyncBlobR2KeyPrefix(LOCAL_SYNC_BLOB_USER));
}

/** All that aren't deleted, oldest first. */
export async function listReferences(store: DataStore): Promise<string[]> {
  const rows = await readAll<{ id: string }>(
    store,
    sql`SELECT id FROM file_refs WHERE deleted_at IS NULL AND kind IN ${KINDS} ORDER BY created_at, id`,
  );
  return rows.map(({ id }) => id);
}

/** Those of the given ones that aren't deleted. */
export async function readReferences(store: DataStore, ids: readonly string[]): Promise<FileReference[]> {
  const rows = await readAll<Record<string, string | number | null>>(
    store,
    sql`SELECT ref.id, ref.kind, ref.channel_id, ref.r2_key, ref.content_hash, ref.size_bytes, ref.mime_type,
        ref.original_name, ref.updated_hlc, link.file_ref_id IS NOT NULL AS is_linked,
        CAST(file.inode AS TEXT) AS inode, file.file_path, file.hash_sha256, file.file_size,
        synced.file_ref_id IS NOT NULL AS is_synced, synced.content_hash AS synced_hash, synced.size_bytes AS synced_size,
        wait.retry_count,
        file.inode IS NOT NULL AND EXISTS (SELECT 1 FROM note_components AS component
          WHERE component.file_ref_id = ref.id AND component.deleted_at IS NULL
            AND component.channel_id IS ref.channel_id AND component.file_inode IS NOT file.inode) AS is_loose
      FROM ${valuesSql(ids)} AS asked CROSS JOIN file_refs AS ref ON ref.id = asked.value
        LEFT JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
        LEFT JOIN file_metadata AS file ON file.inode = link.file_inode
        LEFT JOIN desktop_sync_file_versions AS synced ON synced.file_ref_id = ref.id
        LEFT JOIN file_ref_upload_quarantine AS wait
          ON wait.file_ref_id = ref.id AND wait.observed_updated_hlc = ref.updated_hlc
      WHERE ref.deleted_at IS NULL AND ref.kind IN ${KINDS}`,
  );
  return rows.map((row) => ({
    id: String(row.id),
    kind: row.kind as SyncedFileKind,
    channel_id: row.channel_id as string | null,
    r2_key: String(row.r2_key),
    mime_type: row.mime_type as string | null,
    original_name: row.original_name as string | null,
    updated_hlc: String(row.updated_hlc),
    wanted: versionOf(row.content_hash, row.size_bytes),
    local:
      row.inode === null
        ? null
        : {
            inode: String(row.inode),
            path: String(row.file_path),
            version: versionOf(row.hash_sha256, row.file_size),
          },
    isLinked: row.is_linked === 1,
    synced: row.is_synced === 1 ? versionOf(row.synced_hash, row.synced_size) : null,
    failures: Number(row.retry_count ?? 0),
    hasLooseComponent: row.is_loose === 1,
  }));
}

const versionOf = (hash: unknown, size: unknown): FileVersion => ({
  hash: hash as string | null,
  size: size as number | null,
});

/** What a component shows here until its new file has come: somebody has cut the old one, or joined it with another. */
export interface OutdatedFile {
  readonly noteId: string;
  readonly path: string;
  /** The new one was made of as much. What is behind it has never been heard elsewhere, or is another device's to keep. */
  readonly heardBytes: number;
}

export async function findOutdatedFile(
  store: DataStore,
  { id }: Pick<FileReference, 'id'>,
): Promise<OutdatedFile | null> {
  const sourceBytes = sql`CASE WHEN json_valid(component.metadata) AND fetched.file_ref_id IS NULL
    THEN component.metadata ->> '$.sourceBytes' END`;
  return readFirst<OutdatedFile>(
    store,
    sql`SELECT component.note_id AS noteId, file.file_path AS path,
        min(old.size_bytes, coalesce(${sourceBytes}, old.size_bytes)) AS heardBytes
      FROM note_components AS component JOIN file_metadata AS file ON file.inode = component.file_inode
        JOIN file_ref_local_files AS link ON link.file_inode = file.inode
        JOIN file_refs AS old ON old.id = link.file_ref_id AND old.deleted_at IS NOT NULL
        LEFT JOIN desktop_sync_fetched_recordings AS fetched
          ON fetched.file_ref_id = old.id AND fetched.size_bytes = file.file_size
      WHERE component.file_ref_id = ${id} AND component.deleted_at IS NULL AND old.size_bytes > 0`,
  );
}

/** Points the components of a file at what this device has of it. */
export async function joinComponents(store: DataStore, { id, local }: FileReference): Promise<void> {
  await write(
    store,
    sql`UPDATE note_components SET file_inode = ${local?.inode ?? null}
      WHERE file_ref_id = ${id} AND deleted_at IS NULL AND file_inode IS NOT ${local?.inode ?? null}
        AND channel_id IS (SELECT channel_id FROM file_refs WHERE id = ${id})
        AND EXISTS (SELECT 1 FROM file_ref_local_files
          WHERE file_ref_id = ${id} AND file_inode = ${local?.inode ?? null})`,
  );
}

/** The file has gone from this device, to be fetched again. False when there is another one by now. */
export async function forgetLocalFile(store: DataStore, { id, local }: FileReference): Promise<boolean> {
  return store.writeTransaction(async (transaction) => {
    const { rowsAffected } = await write(
      transaction,
      sql`DELETE FROM file_ref_local_files WHERE file_ref_id = ${id} AND file_inode IS ${local?.inode ?? null}`,
    );
    if (rowsAffected === 0) return false;
    await write(
      transaction,
      sql`UPDATE note_components SET file_inode = NULL WHERE file_ref_id = ${id} AND file_inode IS NOT NULL`,
    );
    return true;
  });
}
