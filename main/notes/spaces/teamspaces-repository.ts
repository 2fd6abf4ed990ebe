/*
 * Reads the team spaces that the current account may see, and moves single notes or whole folder
 * trees between spaces. Each move is one write transaction that checks first, then changes the
 * rows, then queues whole rows for upload. The plan made before the first change names the notes
 * and the images in their texts, and the later steps work from it. The notes are held as being
 * worked on for the length of the move and let go whether it succeeds or fails.
 */
import { activeRowSql, workspaceAccessSnapshotSql } from '#main/database/access-filters.ts';
import { acquireNoteWork } from '#main/database/note-work.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, type SqlFragment, sql, valuesSql, write } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import type { Teamspace, TeamspaceMember } from '#shared/notes/folder.ts';
import { refuse, spaceMemberSql, workspaceMemberSql } from './space-access.ts';
import {
  cascadeNoteContent,
  enqueuePutsForSpaceRows,
  enqueueSpaceContentPuts,
  type FolderInSubtree,
  planSpaceMove,
  type RowSet,
  readFolderSubtree,
  validateMove,
  validateMoveContent,
} from './space-moves.ts';

/** Team spaces (`channels`), and the ways of notes and folders between them. */
export class TeamspacesRepository {
  readonly store: DataStore;

  constructor(store: DataStore = getDataStore()) {
    this.store = store;
  }

  /** Archived ones too. */
  getTeamspaceById(id: string): Promise<Omit<Teamspace, 'members'> | null> {
    // A space that the account may not see gives null, just like one that doesn't exist.
    return readFirst(this.store, sql`SELECT * FROM channels WHERE id = ${id} AND ${visibleSpaceSql()}`);
  }

  async listTeamspaces(): Promise<Teamspace[]> {
    const spaces = await readAll<Omit<Teamspace, 'members'>>(
      this.store,
      sql`SELECT * FROM channels WHERE archived_at IS NULL AND ${visibleSpaceSql()} ORDER BY name COLLATE NOCASE`,
    );
    if (spaces.length === 0) return [];
    // Reads the members of all spaces in one query and groups them afterwards. Grouping keeps the
    // order of the rows, so each space lists its members by creation time.
    const members = await readAll<TeamspaceMember>(
      this.store,
      sql`SELECT * FROM channel_members ORDER BY created_at, id`,
    );
    const bySpace = Map.groupBy(members, (member) => member.channel_id);
    return spaces.map((space) => ({ ...space, members: bySpace.get(space.id) ?? [] }));
  }

  /**
   * Null is the personal space. A moved note lands at the top level of its new space, since a folder lives in one
   * space. `leavesNothingBehind` is for moving all that a workspace holds.
   */
  async moveNoteToSpace(
    noteId: string,
    targetChannel: string | null,
    accountId: string | null,
    leavesNothingBehind = false,
  ): Promise<void> {
    // Taken before the `try`: if other work holds the note this throws, and there is nothing to
    // release.
    const release = acquireNoteWork(accountId, [noteId], 'move');
    try {
      await this.store.writeTransaction(async (transaction) => {
        await validateMove(transaction, 'lecture_notes', noteId, targetChannel, accountId);
        const move = await planSpaceMove(transaction, [noteId], targetChannel, accountId);
        // Has to run before the update below, since it compares the channel of the images with the
        // one that the note still has.
        await validateMoveContent(transaction, move, leavesNothingBehind);
        // `IS NOT` also compares null correctly. A note that is already in the target space
        // matches no row here and so keeps its folder.
        await write(
          transaction,
          sql`UPDATE lecture_notes SET channel_id = ${targetChannel}, folder_id = NULL
            WHERE id = ${noteId} AND ${activeRowSql()} AND channel_id IS NOT ${targetChannel}`,
        );
        // Finds its rows by note id, not by channel, so it still reaches them after the note has
        // moved.
        await cascadeNoteContent(transaction, move);
        // Comes last because it picks only rows that already carry the target channel; before the
        // cascade it would miss them.
        await enqueueSpaceContentPuts(transaction, move);
      });
    } finally {
      release();
    }
  }

  /** Takes along all folders below and their notes. The folder becomes one of the top level. */
  async moveFolderToSpace(
    folderId: string,
    targetChannel: string | null,
    accountId: string | null,
    leavesNothingBehind = false,
  ): Promise<void> {
    // Which notes are affected is known only inside the transaction. Until then there is nothing
    // to let go, and `finally` can call this in any case.
    let release = () => {};
    try {
      await this.store.writeTransaction(async (transaction) => {
        const subtree = await readFolderSubtree(transaction, folderId);
        const folders: RowSet = {
          table: 'folders',
          condition: sql`id IN ${valuesSql(subtree.map(({ id }) => id))}`,
        };
        const notes = await readAll<{ id: string; channel_id: string | null }>(
          transaction,
          sql`SELECT id, channel_id FROM lecture_notes
            WHERE folder_id IN ${valuesSql(subtree.map(({ id }) => id))} AND ${activeRowSql()}`,
        );
        const noteIds = notes.map(({ id }) => id);
        release = acquireNoteWork(accountId, noteIds, 'move');

        await validateMove(transaction, 'folders', folderId, targetChannel, accountId);
        // The subtree lists the folder itself first, and is empty if the folder is gone.
        const moved = subtree[0];
        if (!moved) refuse('move_source_not_found');
        // Everything in the tree must lie in the space of the moved folder. One note of another
        // space among them refuses the whole move, rather than being swept along.
        if ([...subtree, ...notes].some((row) => row.channel_id !== moved.channel_id)) {
          refuse('move_inconsistent_scope');
        }
        const move = await planSpaceMove(transaction, noteIds, targetChannel, accountId);
        await validateMoveContent(transaction, move, leavesNothingBehind, folders);

        // Into the personal space the contents go first and the folders last. The other direction
        // below runs the opposite way, so a folder is in the team space before anything inside it.
        if (targetChannel === null) {
          await stampNotes(transaction, noteIds, null);
          await cascadeNoteContent(transaction, move);
          // From the bottom up: no folder is ever, not even in the cloud, in another space than those inside it.
          for (const folder of placeAtTopLevel(subtree).reverse()) await place(transaction, folder, null);
          return;
        }
        for (const folder of placeAtTopLevel(subtree)) await place(transaction, folder, targetChannel);
        await stampNotes(transaction, noteIds, targetChannel);
        await cascadeNoteContent(transaction, move);
        // Folders are queued before the notes that name them, and only now that all rows carry the
        // target channel, which the queueing filters by.
        await enqueuePutsForSpaceRows(transaction, folders, targetChannel);
        await enqueueSpaceContentPuts(transaction, move);
      });
    } finally {
      release();
    }
  }
}

/** For rows of `channels`. Those of a workspace show only to members of both. */
function visibleSpaceSql(): SqlFragment {
  // Outside an account operation the account is null. Spaces without a workspace skip the
  // membership checks.
  const accountId = getAccountOperationContext()?.accountId ?? null;
  return sql`${activeRowSql()} AND ${workspaceAccessSnapshotSql('team', 'id')}
    AND (workspace_id IS NULL OR (${workspaceMemberSql(accountId)} AND ${spaceMemberSql(accountId)}))`;
}

/** The subtree with the parents and paths that it has once its first folder has left its parent. */
function placeAtTopLevel(subtree: readonly FolderInSubtree[]): FolderInSubtree[] {
  const [moved] = subtree;
  // A folder that is already at the top level keeps its path, and so do those below it.
  if (!moved || moved.parent_id === null) return [...subtree];
  const path = `/${moved.name}`;
  return subtree.map((folder) => {
    if (folder === moved) return { ...folder, parent_id: null, path };
    // The slash keeps a sibling like `/a/bc` from counting as below `/a/b`. When `/T/A/B` moves,
    // its child `/T/A/B/C` keeps the part after the old path, `/C`, and becomes `/B/C`.
    const isBelow = folder.path.startsWith(`${moved.path}/`);
    return isBelow ? { ...folder, path: path + folder.path.slice(moved.path.length) } : folder;
  });
}

async function place(
  transaction: DataStore,
  { id, parent_id, path }: FolderInSubtree,
  channelId: string | null,
): Promise<void> {
  // Rows that already have these values are left untouched, so they produce no change.
  await write(
    transaction,
    sql`UPDATE folders SET channel_id = ${channelId}, parent_id = ${parent_id}, path = ${path}
      WHERE id = ${id} AND (channel_id IS NOT ${channelId} OR parent_id IS NOT ${parent_id} OR path <> ${path})`,
  );
}

/**
 * Leaves `folder_id` alone, unlike the move of a single note, because the folders come along.
 */
async function stampNotes(
  transaction: DataStore,
  noteIds: readonly string[],
  channelId: string | null,
): Promise<void> {
  await write(
    transaction,
    sql`UPDATE lecture_notes SET channel_id = ${channelId}
      WHERE id IN ${valuesSql(noteIds)} AND ${activeRowSql()} AND channel_id IS NOT ${channelId}`,
  );
}
