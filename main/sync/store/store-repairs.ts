/*
 * Mends two faults in the rows of a store and returns how many rows it met. Blank ids are replaced
 * table by table, with a transaction for each row. File references are mended in a single
 * transaction: one query finds the components concerned, and each is then pointed at a reference
 * that fits its space, found if there is one and made if not. Both searches ask for the fault
 * itself, so a mended row no longer matches and a repeated run leaves it alone.
 */
import type { DataStore, SqlRow } from '#main/database/store/data-store.ts';
import { insertSql, rawSql, readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import { buildLocalSyncBlobR2Key } from '#main/foundation/records/blob-keys.ts';
import { createDesktopSyncHlc } from '#main/foundation/records/hlc.ts';
import { createUuidV7 } from '#main/foundation/records/row-id.ts';
import {
  channelStorageColumn,
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';

/** What earlier programs left in rows that would keep them from syncing. Looked for before a store connects. */

/** A row without an id can't be sent. It gets one; what referred to it named nothing. */
export async function repairMissingSyncIds(store: DataStore): Promise<Record<SyncTableName, number>> {
  // Empty at first despite its type; the loop enters a number for each defined table, 0 where
  // nothing was wrong.
  const counts = {} as Record<SyncTableName, number>;
  for (const { table, columns } of DESKTOP_SYNC_TABLE_DEFINITIONS) {
    const names = columns.map(channelStorageColumn).join(', ');
    // The rowid comes along because the id can't single out a row here: it may be NULL, or the
    // same blank text in several rows.
    const rows = await readAll<SqlRow>(
      store,
      // Blank ids sort before all others, so the index finds them.
      sql`SELECT rowid AS row_number, ${rawSql(names)} FROM ${rawSql(table)}
        WHERE id IS NULL OR (id < '!' AND trim(id) = '')`,
    );
    // `row_number` is split off, as it is no column of the table and must not reach the insert.
    for (const { row_number, ...row } of rows) {
      const now = new Date();
      // Deleting and inserting succeed or fail together, so a failure in between doesn't cost the
      // row.
      await store.writeTransaction(async (transaction) => {
        // The old row goes first, so that the new one can't collide with it over a unique value.
        await write(transaction, sql`DELETE FROM ${rawSql(table)} WHERE rowid = ${row_number as number}`);
        const renewed = {
          id: createUuidV7(),
          updated_at: now.toISOString(),
          updated_hlc: createDesktopSyncHlc(now),
        };
        // `renewed` is spread last and so wins over the blank id and the old stamps in `row`.
        await write(transaction, insertSql(table, { ...row, ...renewed }));
      });
    }
    counts[table] = rows.length;
    if (rows.length === 0) continue;
    const outcome = 'row(s) with a missing id by assigning new ids so they can sync.';
    console.log(`[DesktopSync] Repaired ${rows.length} ${table} ${outcome}`);
  }
  return counts;
}

/**
 * `ref` is the reference that the component has, or the one its file led to; `channel` is the
 * space of the note, null for none. `inode` is text, because a 64-bit integer may not fit a
 * JavaScript number exactly; the queries cast it back.
 */
interface WrongReference {
  id: string;
  ref: string;
  inode: string;
  channel: string | null;
}

/**
 * A recording or slides whose file reference is in another space than the note, or missing: others would never get the
 * file. Each space has a reference of its own to it.
 */
export async function repairFileReferenceScopes(
  store: DataStore,
  owner: string | null = null,
): Promise<number> {
  // Without an owner the comparison with NULL is never true, so rows that have no user are all
  // that pass. With 'ann' her rows pass as well.
  const isOwn = (column: string) => sql`(${rawSql(column)} IS NULL OR ${rawSql(column)} = ${owner})`;
  return store.writeTransaction(async (transaction) => {
    // A reference that the component names comes first; otherwise the oldest living one of the
    // same file, user and kind is taken. The joins to the local file leave out references without
    // a file here. `IS` treats two NULLs as equal, so a note in no space is compared like any
    // other. Components whose own space differs from that of their note are not touched.
    const wrong = await readAll<WrongReference>(
      transaction,
      sql`SELECT component.id, ref.id AS ref, CAST(link.file_inode AS TEXT) AS inode, note.channel_id AS channel
        FROM note_components AS component
          JOIN lecture_notes AS note ON note.id = component.note_id AND note.deleted_at IS NULL
          JOIN file_refs AS ref ON ref.deleted_at IS NULL AND ref.id = coalesce(component.file_ref_id, (
            SELECT other.id FROM file_ref_local_files AS own JOIN file_refs AS other ON other.id = own.file_ref_id
            WHERE own.file_inode = component.file_inode AND other.deleted_at IS NULL
              AND other.user_id IS component.user_id AND other.kind = component.component_type
            ORDER BY other.created_at, other.id LIMIT 1))
          JOIN file_ref_local_files AS link ON link.file_ref_id = ref.id
          JOIN file_metadata AS file ON file.inode = link.file_inode
        WHERE component.component_type IN ('recording', 'slides') AND component.deleted_at IS NULL
          AND ${isOwn('component.user_id')} AND ${isOwn('ref.user_id')}
          AND component.channel_id IS note.channel_id
          AND (component.file_ref_id IS NULL OR ref.channel_id IS NOT note.channel_id)`,
    );
    // One after the other, within the same transaction: a reference made for one component is
    // found for the next one with the same file, user, kind and space.
    for (const component of wrong) {
      const ref =
        (await findReference(transaction, component)) ?? (await createReference(transaction, component));
      await write(
        transaction,
        sql`UPDATE note_components SET file_ref_id = ${ref} WHERE id = ${component.id}`,
      );
    }
    // Counts components, not references: two that now share a new reference make 2.
    return wrong.length;
  });
}

/**
 * May return `ref` itself, where a component merely lacked the reference and the one found through
 * its file already lies in the right space. Sorting by age and then by id makes the choice the
 * same each time.
 */
async function findReference(
  store: DataStore,
  { ref, inode, channel }: WrongReference,
): Promise<string | undefined> {
  const found = await readFirst<{ id: string }>(
    store,
    sql`SELECT other.id FROM file_refs AS other
        JOIN file_ref_local_files AS link ON link.file_ref_id = other.id
        JOIN file_refs AS current ON current.id = ${ref}
      WHERE link.file_inode = CAST(${inode} AS INTEGER) AND other.deleted_at IS NULL
        AND other.channel_id IS ${channel} AND other.user_id IS current.user_id AND other.kind = current.kind
      ORDER BY other.created_at, other.id LIMIT 1`,
  );
  return found?.id;
}

/** Its bytes go up again: the cloud keeps those of each space apart. */
async function createReference(store: DataStore, { ref, inode, channel }: WrongReference): Promise<string> {
  const id = createUuidV7();
  // What describes the file is copied from the old reference, which stays as it is. The key is
  // built from the new id, so the two don't share one.
  await write(
    store,
    sql`INSERT INTO file_refs
        (id, user_id, channel_id, kind, content_hash, r2_key, size_bytes, mime_type, original_name)
      SELECT ${id}, user_id, ${channel}, kind, content_hash, ${buildLocalSyncBlobR2Key(id)}, size_bytes, mime_type,
        original_name
      FROM file_refs WHERE id = ${ref}`,
  );
  // `findReference` goes through this link; without it the next component with this file would get
  // yet another reference.
  await write(
    store,
    sql`INSERT INTO file_ref_local_files (file_ref_id, file_inode) VALUES (${id}, CAST(${inode} AS INTEGER))`,
  );
  return id;
}
