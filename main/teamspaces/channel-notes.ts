/*
 * Lists the active channel notes that a move of one note, a folder or a whole workspace takes
 * along. `conditionOf` turns the place into a piece of SQL, and `listChannelNotes` adds what holds
 * for all three.
 */
import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import { readFolderSubtree } from '#main/notes/spaces/space-moves.ts';

type Place = { noteId: string } | { folderId: string } | { workspaceId: string };

/** The notes of channels that move when this does. */
export async function listChannelNotes(store: DataStore, place: Place): Promise<string[]> {
  const notes = await readAll<{ id: string }>(
    store,
    sql`SELECT id FROM lecture_notes
      WHERE channel_id IS NOT NULL AND ${activeRowSql()} AND ${await conditionOf(store, place)}`,
  );
  return notes.map(({ id }) => id);
}

async function conditionOf(store: DataStore, place: Place): Promise<SqlFragment> {
  if ('noteId' in place) return sql`id = ${place.noteId}`;
  if ('workspaceId' in place) {
    return sql`channel_id IN (SELECT id FROM channels WHERE workspace_id = ${place.workspaceId})`;
  }
  // Notes in nested folders move as well, so the ids of the whole subtree are read before the
  // condition is built.
  const folders = await readFolderSubtree(store, place.folderId);
  return sql`folder_id IN ${valuesSql(folders.map(({ id }) => id))}`;
}
