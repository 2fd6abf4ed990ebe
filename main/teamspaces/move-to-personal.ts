/*
 * Empties a workspace into a new personal folder, and can say beforehand what that folder would be
 * called. The move first checks that the workspace exists, has no other member and holds
 * something. Then it makes the folders, and takes each topmost folder and note out of its channel
 * before putting it in its place. Names are looked up anew before each folder is made or moved,
 * since the steps before may have taken some.
 */
import { activeRowSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, valuesSql } from '#main/database/store/sql.ts';
import { FoldersRepository } from '#main/notes/library/folders-repository.ts';
import { LectureNotesRepository } from '#main/notes/library/lecture-notes-repository.ts';
import { TeamspacesRepository } from '#main/notes/spaces/teamspaces-repository.ts';
import { isDefaultChannel } from '#shared/accounts/channel-names.ts';

interface Row {
  id: string;
  name: string;
}
type ContentRow = Row & { channel_id: string };

/** "Design", or "Design (2)" where there is a personal folder of that name already. */
async function freshFolderName(store: DataStore, name: string, parentId: string | null): Promise<string> {
  // `IS` also matches when `parentId` is null, which means the top level; `=` would find nothing
  // there.
  const folders = await readAll<Pick<Row, 'name'>>(
    store,
    sql`SELECT name FROM folders WHERE parent_id IS ${parentId} AND channel_id IS NULL AND ${activeRowSql()}`,
  );
  const taken = new Set(folders.map((folder) => folder.name));
  let fresh = name;
  // With "Design" and "Design (2)" both taken, the loop ends at "Design (3)".
  for (let count = 2; taken.has(fresh); count++) fresh = `${name} (${count})`;
  return fresh;
}

const readWorkspace = (store: DataStore, id: string) =>
  readFirst<Row>(store, sql`SELECT id, name FROM workspaces WHERE id = ${id} AND ${activeRowSql()}`);

/** What the folder would be called that `moveWorkspaceToPersonal` makes. */
export async function workspaceMoveFolderName(store: DataStore, workspaceId: string): Promise<string | null> {
  const workspace = await readWorkspace(store, workspaceId);
  // Null for a workspace that isn't there. The name is only a forecast: the move works it out
  // again, and a folder made in between changes it.
  return workspace && freshFolderName(store, workspace.name, null);
}

/**
 * Puts all that a workspace with one member holds into a new personal folder, with a folder inside for each channel where
 * there are several. All of it, or nothing.
 */
export function moveWorkspaceToPersonal(
  store: DataStore,
  workspaceId: string,
  accountId: string | null,
  defaultChannelLabel: string | undefined,
): Promise<{ folderName: string; moved: number }> {
  return store.writeTransaction(async (transaction) => {
    // Built on the transaction, not on `store`, so that their writes stand or fall with the rest.
    const folders = new FoldersRepository(transaction);
    const lectureNotes = new LectureNotesRepository(transaction);
    const teamspaces = new TeamspacesRepository(transaction);
    const workspace = await readWorkspace(transaction, workspaceId);
    if (!workspace) throw new Error('workspace_not_found');
    const channels = await readAll<Row>(
      transaction,
      sql`SELECT id, name FROM channels WHERE workspace_id = ${workspaceId} AND ${activeRowSql()} ORDER BY name, id`,
    );
    const ids = valuesSql(channels.map(({ id }) => id));
    // `IS NOT` also works for a null account: then each member with a user id counts as somebody
    // else.
    const other = await readFirst(
      transaction,
      sql`SELECT 1 FROM channel_members WHERE channel_id IN ${ids} AND user_id IS NOT ${accountId}`,
    );
    if (other) throw new Error('workspace_move_requires_solo');

    // What lies in a deleted folder, or in one of another channel, is at the top, too.
    const topFolders = await readAll<ContentRow>(
      transaction,
      sql`SELECT id, name, channel_id FROM folders AS one WHERE channel_id IN ${ids} AND ${activeRowSql()}
        AND NOT EXISTS (SELECT 1 FROM folders AS parent WHERE parent.id = one.parent_id
          AND ${activeRowSql('parent')} AND parent.channel_id = one.channel_id)`,
    );
    // Notes in an active folder of their own channel are left out, as that folder is moved itself.
    const topNotes = await readAll<ContentRow>(
      transaction,
      sql`SELECT id, channel_id FROM lecture_notes AS one WHERE channel_id IN ${ids} AND ${activeRowSql()}
        AND NOT EXISTS (SELECT 1 FROM folders AS parent WHERE parent.id = one.folder_id
          AND ${activeRowSql('parent')} AND parent.channel_id = one.channel_id)`,
    );
    const content = [...topFolders, ...topNotes];
    // The last check before the first write.
    if (content.length === 0) throw new Error('workspace_move_empty');

    const addFolder = async (name: string, parentId: string | null) => {
      const fresh = await freshFolderName(transaction, name, parentId);
      return folders.createFolder({ name: fresh, parent_id: parentId, color_hue: null, channel_id: null });
    };
    const home = await addFolder(workspace.name, null);
    const destinations = new Map<string, string>();
    // The channels come sorted by name and id, so it is settled which of two with the same name
    // gets the "(2)".
    for (const channel of channels) {
      // An empty channel gets no folder.
      if (!content.some((row) => row.channel_id === channel.id)) continue;
      const isDefault = isDefaultChannel({ ...channel, workspace_id: workspaceId });
      // The label given by the caller applies to the default channel alone; if it is missing or
      // empty, the channel's own name is used.
      const label = (isDefault && defaultChannelLabel) || channel.name;
      // What counts is the number of all channels, not of those with content: of two channels with
      // one empty, the other still gets a folder of its own.
      destinations.set(channel.id, channels.length === 1 ? home.id : (await addFolder(label, home.id)).id);
    }
    const destinationOf = (row: ContentRow) => destinations.get(row.channel_id) ?? home.id;

    for (const folder of topFolders) {
      await teamspaces.moveFolderToSpace(folder.id, null, accountId, true);
      const destination = destinationOf(folder);
      // Folders from different depths can meet here under one name: a second "Week 1" becomes
      // "Week 1 (2)".
      const name = await freshFolderName(transaction, folder.name, destination);
      const moved = await folders.moveFolder(folder.id, destination, name);
      // Thrown rather than skipped, so that the transaction doesn't end with part of the content
      // moved.
      if (!moved) throw new Error('workspace_move_folder_failed');
    }
    for (const note of topNotes) {
      await teamspaces.moveNoteToSpace(note.id, null, accountId, true);
      await lectureNotes.updateLectureNote(note.id, { folder_id: destinationOf(note) });
    }
    // `moved` counts the topmost items only: a folder with ten notes in it is one.
    return { folderName: home.name, moved: content.length };
  });
}
