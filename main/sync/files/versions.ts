import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readFirst, sql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';

/** What tells the bytes of a file from those that it had before. Large files are known by their size alone. */
export interface FileVersion {
  /** SHA-256. */
  readonly hash: string | null;
  readonly size: number | null;
}

const versionsTable = (name: string) => `CREATE TABLE IF NOT EXISTS ${name} (
  file_ref_id TEXT PRIMARY KEY REFERENCES file_refs(id) ON UPDATE CASCADE ON DELETE CASCADE,
  content_hash TEXT, size_bytes INTEGER
)`;

/**
 * The bytes of each file that were last the same here and in the cloud. When the two differ, this tells on which side
 * something was changed: the file's record alone can't, since every change here is written down there.
 */
export const FILE_VERSIONS_TABLE = versionsTable('desktop_sync_file_versions');

/**
 * The bytes of each recording as they came from elsewhere. While they are the same, nothing in it was recorded on this device,
 * and it isn't this device that has to keep its sound.
 */
export const FETCHED_RECORDINGS_TABLE = versionsTable('desktop_sync_fetched_recordings');

/**
 * The cloud has refused what this device says of a file, since another one was quicker: what was sent isn't there, and the
 * two differ now. Nothing of it is the user's, so it needs no place among the changes that he can look through.
 */
export const REFUSED_FILE_TRIGGER = `CREATE TEMP TRIGGER refused_file AFTER INSERT ON main.desktop_sync_unapplied_writes
  WHEN NEW.table_name = 'file_refs' AND NEW.reason_code = 'stale_hlc'
  BEGIN
    UPDATE desktop_sync_file_versions SET content_hash = '', size_bytes = -1 WHERE file_ref_id = NEW.row_id;
    DELETE FROM desktop_sync_unapplied_writes WHERE id = NEW.id;
  END`;

const keepVersionIn =
  (table: string) =>
  async (store: DataStore, fileRefId: string, { hash, size }: FileVersion): Promise<void> => {
    await write(
      store,
      sql`INSERT OR REPLACE INTO ${rawSql(table)} (file_ref_id, content_hash, size_bytes)
        VALUES (${fileRefId}, ${hash}, ${size})`,
    );
  };

export const keepSyncedVersion = keepVersionIn('desktop_sync_file_versions');
export const keepFetchedVersion = keepVersionIn('desktop_sync_fetched_recordings');

/** Also false of what an earlier Orvo has fetched. */
export async function isAsFetched(store: DataStore, fileRefId: string, now: FileVersion): Promise<boolean> {
  const fetched = await readFirst<FileVersion>(
    store,
    sql`SELECT content_hash AS hash, size_bytes AS size FROM desktop_sync_fetched_recordings
      WHERE file_ref_id = ${fileRefId}`,
  );
  return fetched !== null && isSameVersion(fetched, now);
}

/** The bytes on this device are those that all are to have. */
export async function askForVersion(
  store: DataStore,
  fileRefId: string,
  { hash, size }: FileVersion,
): Promise<void> {
  await write(
    store,
    sql`UPDATE file_refs SET r2_key = ${buildLocalSyncBlobR2Key(fileRefId)}, content_hash = ${hash}, size_bytes = ${size}
      WHERE id = ${fileRefId}`,
  );
}

export function isSameVersion(one: FileVersion, other: FileVersion): boolean {
  if (one.hash !== null && other.hash !== null) return one.hash === other.hash;
  // Of what nobody has measured nobody can say that it is something else.
  return one.size === null || other.size === null || one.size === other.size;
}

export interface FileVersions {
  readonly kind: string;
  readonly local: FileVersion;
  readonly wanted: FileVersion;
  readonly synced: FileVersion | null;
}

/** Which of the two is newer, the file here or what its row says. `both`: each has what the other lacks. */
export function compareVersions({
  kind,
  local,
  wanted,
  synced,
}: FileVersions): 'same' | 'here' | 'elsewhere' | 'both' {
  if (isSameVersion(local, wanted)) return 'same';
  // What was never in the cloud can't have been replaced there.
  if (!synced) return 'here';
  if (isSameVersion(local, synced)) return 'elsewhere';
  if (isSameVersion(wanted, synced)) return 'here';
  if (kind === 'slides') return 'both';
  // Recorded further on two devices: the longer one has more of it.
  return kind === 'recording' && Number(local.size) < Number(wanted.size) ? 'elsewhere' : 'here';
}
