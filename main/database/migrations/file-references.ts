import type { DatabaseSync } from 'node:sqlite';
import { buildLocalSyncBlobR2Key, LOCAL_SYNC_BLOB_USER } from '#main/foundation/records/blob-keys.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import { readStoredTime } from './stored-time.ts';

/**
 * Gives every component with a file on this device a file reference, which other devices can know too. Components
 * that show the same file share one, as long as the user and the kind of file are the same.
 */
export function backfillFileRefs(database: DatabaseSync): void {
  // Inodes may lie above 2^53, so they are read as text.
  const components = database
    .prepare(
      `SELECT rowid AS position, user_id, component_type, CAST(file_inode AS TEXT) AS inode, created_at, updated_at
       FROM note_components WHERE file_inode IS NOT NULL AND file_ref_id IS NULL ORDER BY created_at, id`,
    )
    .all();
  const insertReference = database.prepare(`
    INSERT INTO file_refs (
      id, r2_key, user_id, kind, content_hash, size_bytes, mime_type, original_name, created_at, updated_at, updated_hlc
    )
    SELECT
      ?, ?, component.user_id, component.component_type, file.hash_sha256, file.file_size, file.mime_type,
      file.file_name, component.created_at, component.updated_at, component.updated_hlc
    FROM note_components AS component LEFT JOIN file_metadata AS file ON file.inode = component.file_inode
    WHERE component.rowid = ?`);
  const linkFile = database.prepare(
    'INSERT OR IGNORE INTO file_ref_local_files (file_ref_id, file_inode) VALUES (?, ?)',
  );
  const setReference = database.prepare('UPDATE note_components SET file_ref_id = ? WHERE rowid = ?');

  const references = new Map<string, string>();
  for (const [index, component] of components.entries()) {
    const { position = null, user_id, component_type, inode = null, created_at, updated_at } = component;
    const key = `${user_id ?? LOCAL_SYNC_BLOB_USER}:${inode}:${component_type}`;
    let reference = references.get(key);
    if (!reference) {
      reference = createUuidV7({ msecs: readStoredTime(updated_at, created_at) ?? Date.now(), seq: index });
      references.set(key, reference);
      insertReference.run(reference, buildLocalSyncBlobR2Key(reference), position);
      linkFile.run(reference, inode);
    }
    setReference.run(reference, position);
  }
}
