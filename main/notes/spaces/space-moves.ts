import { activeRowSql, workspaceAccessSnapshotSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import {
  hasTable,
  joinSql,
  rawSql,
  readAll,
  readFirst,
  type SqlFragment,
  sql,
  valuesSql,
  write,
} from '#main/database/store/sql.ts';
import {
  DESKTOP_SYNC_TABLE_DEFINITIONS,
  type SyncTableName,
} from '#main/foundation/records/table-definitions.ts';
import { buildEnqueuePutSql, isInCloudSql } from '#main/foundation/records/upload-queue.ts';
import { findShownImages, type InlineImageRows, inlineImagesForNotes } from '../components/inline-images.ts';
import { assertSpaceWritable, refuse } from './space-access.ts';

/**
 * The steps by which notes get into another team space (channel), or back into the personal one (null). All run inside
 * the transaction of the move.
 */
export interface SpaceMove {
  readonly noteIds: readonly string[];
  readonly targetChannel: string | null;
  readonly accountId: string | null;
  /** The images that the moved texts show, and the rows that hold those texts. */
  readonly images: { readonly ids: readonly string[]; readonly rows: InlineImageRows };
}

/** Rows of one table. */
export interface RowSet {
  readonly table: SyncTableName;
  readonly condition: SqlFragment;
}

/** Each member has chats of their own on a shared note; only those of the one who moves it go along. */
function movableChatRowSql(accountId: string | null): SqlFragment {
  return sql`(user_id IS NULL OR user_id IS ${accountId})`;
}

/** Rows that another member made and that would change hands. */
function othersCrossingRowSql({ accountId, targetChannel }: SpaceMove): SqlFragment {
  return sql`(user_id IS NOT NULL AND user_id IS NOT ${accountId} AND channel_id IS NOT ${targetChannel})`;
}

export async function planSpaceMove(
  transaction: DataStore,
  noteIds: readonly string[],
  targetChannel: string | null,
  accountId: string | null,
): Promise<SpaceMove> {
  const images = await inlineImagesForNotes(transaction, noteIds, movableChatRowSql(accountId));
  return { noteIds, targetChannel, accountId, images };
}

/** All that hangs on the notes, in the order in which it is uploaded: files before the rows that name them. */
export function noteContentRows({ noteIds, accountId, images }: SpaceMove): RowSet[] {
  const notes = valuesSql(noteIds);
  const chats = movableChatRowSql(accountId);
  return [
    ...(images.ids.length > 0
      ? [{ table: 'file_refs', condition: sql`id IN ${valuesSql(images.ids)}` } as const]
      : []),
    { table: 'lecture_notes', condition: sql`id IN ${notes}` },
    { table: 'file_refs', condition: sql`id IN (${componentFilesSql(notes)})` },
    { table: 'note_components', condition: sql`note_id IN ${notes}` },
    { table: 'chat_sessions', condition: sql`note_id IN ${notes} AND ${chats}` },
    {
      table: 'chat_messages',
      condition: sql`session_id IN (SELECT id FROM chat_sessions WHERE note_id IN ${notes}) AND ${chats}`,
    },
  ];
}

function componentFilesSql(notes: SqlFragment): SqlFragment {
  return sql`SELECT file_ref_id FROM note_components
    WHERE note_id IN ${notes} AND ${activeRowSql()} AND file_ref_id IS NOT NULL`;
}

/** The files of notes that live on where they are. */
function filesStayingBehindSql(noteIds: readonly string[]): SqlFragment {
  return sql`SELECT component.file_ref_id
    FROM note_components AS component JOIN lecture_notes AS note ON note.id = component.note_id
    WHERE component.file_ref_id IS NOT NULL AND ${activeRowSql('component')} AND ${activeRowSql('note')}
      AND note.id NOT IN ${valuesSql(noteIds)}`;
}

/** The account must be allowed to write where the row is and where it goes. */
export async function validateMove(
  transaction: DataStore,
  table: 'lecture_notes' | 'folders',
  id: string,
  targetChannel: string | null,
  accountId: string | null,
): Promise<void> {
  const source = await readFirst<{ channel_id: string | null }>(
    transaction,
    sql`SELECT channel_id FROM ${rawSql(table)} WHERE id = ${id} AND ${activeRowSql()}
      AND (channel_id IS NULL OR ${workspaceAccessSnapshotSql('team', 'channel_id')})`,
  );
  if (!source) refuse('move_source_not_found');
  for (const channelId of new Set([source.channel_id, targetChannel])) {
    await assertSpaceWritable(transaction, channelId, accountId);
  }
}

/** `leavesNothingBehind`: no note stays that could share a file with the moved ones. */
export async function validateMoveContent(
  transaction: DataStore,
  move: SpaceMove,
  leavesNothingBehind: boolean,
  folderSubtree?: RowSet,
): Promise<void> {
  const rowSets = [...noteContentRows(move), ...(folderSubtree ? [folderSubtree] : [])];
  const others = rowSets.map(
    ({ table, condition }) =>
      sql`EXISTS (SELECT 1 FROM ${rawSql(table)}
        WHERE ${activeRowSql()} AND ${condition} AND ${othersCrossingRowSql(move)})`,
  );
  const found = await readFirst<{ crosses: number }>(
    transaction,
    sql`SELECT ${joinSql(others, ' OR ')} AS crosses`,
  );
  if (found?.crosses) refuse('move_contains_others_content');
  if (leavesNothingBehind) return;

  const shared = await readFirst(
    transaction,
    sql`SELECT 1 FROM file_refs WHERE ${activeRowSql()} AND channel_id IS NOT ${move.targetChannel}
      AND id IN (${componentFilesSql(valuesSql(move.noteIds))}) AND id IN (${filesStayingBehindSql(move.noteIds)})`,
  );
  if (shared) refuse('move_shared_attachment_requires_copy');
  await validateImages(transaction, move);
}

async function validateImages(transaction: DataStore, move: SpaceMove): Promise<void> {
  const { noteIds, targetChannel, images } = move;
  if (images.ids.length === 0) return;

  const source = await readFirst<{ channel_id: string | null }>(
    transaction,
    sql`SELECT channel_id FROM lecture_notes WHERE id IN ${valuesSql(noteIds)} AND ${activeRowSql()}`,
  );
  const idsOf = (table: keyof InlineImageRows) => images.rows[table].map(({ id }) => String(id));
  const moved = {
    note_components: idsOf('note_components'),
    chat_sessions: idsOf('chat_sessions'),
    chat_messages: idsOf('chat_messages'),
  };
  const shownElsewhere = await findShownImages(transaction, images.ids, moved);
  for (const id of images.ids) {
    const image = await readFirst<{ channel_id: string | null; stays: number }>(
      transaction,
      sql`SELECT channel_id, id IN (${filesStayingBehindSql(noteIds)}) AS stays
        FROM file_refs WHERE id = ${id} AND kind = 'image' AND ${activeRowSql()}`,
    );
    if (!image || image.channel_id !== (source?.channel_id ?? null)) {
      refuse('transfer_attachment_reference_missing');
    }
    if (image.channel_id === targetChannel) continue;
    if (image.stays || shownElsewhere.has(id)) refuse('move_shared_attachment_requires_copy');
  }
}

/** Brings along what hangs on the notes; the notes themselves have been moved. */
export async function cascadeNoteContent(transaction: DataStore, move: SpaceMove): Promise<void> {
  for (const { table, condition } of noteContentRows(move)) {
    if (table === 'lecture_notes') continue;
    await write(
      transaction,
      sql`UPDATE ${rawSql(table)} SET channel_id = ${move.targetChannel}
        WHERE ${condition} AND ${activeRowSql()} AND channel_id IS NOT ${move.targetChannel}`,
    );
  }
}

/**
 * A move goes up as a change of one column, which the cloud applies only to rows that it has. A row that never got
 * there would not be shared, and later be removed here as unknown; so whatever is new to the cloud goes up whole. Other
 * rows must not: what somebody else has changed in them may not have arrived here yet.
 */
export async function enqueueSpaceContentPuts(transaction: DataStore, move: SpaceMove): Promise<void> {
  if (move.targetChannel === null) return;
  for (const rows of noteContentRows(move)) {
    await enqueuePutsForSpaceRows(transaction, rows, move.targetChannel);
  }
}

export async function enqueuePutsForSpaceRows(
  transaction: DataStore,
  { table, condition }: RowSet,
  targetChannel: string,
): Promise<void> {
  const definition = DESKTOP_SYNC_TABLE_DEFINITIONS.find((candidate) => candidate.table === table);
  if (!definition) throw new Error(`No sync table definition for ${table}`);
  const isKnown = (await hasTable(transaction, 'ps_oplog')) ? isInCloudSql(table) : '0';
  await write(
    transaction,
    sql`${rawSql(buildEnqueuePutSql(definition))}
      WHERE ${condition} AND channel_id IS ${targetChannel} AND NOT ${rawSql(isKnown)}`,
  );
}

export interface FolderInSubtree {
  readonly id: string;
  readonly name: string;
  readonly parent_id: string | null;
  readonly path: string;
  readonly channel_id: string | null;
}

/** The folder and all below it, each after its parent. */
export async function readFolderSubtree(
  transaction: DataStore,
  folderId: string,
): Promise<FolderInSubtree[]> {
  const folders = await readAll<FolderInSubtree>(
    transaction,
    // A union drops what it has seen, so folders that contain each other come to an end.
    sql`WITH RECURSIVE subtree (id) AS (
        SELECT id FROM folders WHERE id = ${folderId} AND ${activeRowSql()}
        UNION
        SELECT child.id FROM folders AS child JOIN subtree ON child.parent_id = subtree.id
        WHERE ${activeRowSql('child')})
      SELECT id, name, parent_id, path, channel_id FROM folders WHERE id IN (SELECT id FROM subtree)`,
  );
  const children = Map.groupBy(folders, (folder) => folder.parent_id);
  const ordered = new Set(folders.filter(({ id }) => id === folderId));
  // A set's iteration goes on into what is added on the way.
  for (const folder of ordered) for (const child of children.get(folder.id) ?? []) ordered.add(child);
  return [...ordered];
}
