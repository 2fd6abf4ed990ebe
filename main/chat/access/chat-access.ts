import { unreservedNoteSql } from '#main/accounts/stores/transfer-reservations.ts';
import {
  activeContentRowSql,
  activeRowSql,
  workspaceAccessSnapshotSql,
} from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { joinSql, readAll, readFirst, type SqlFragment, sql, valuesSql } from '#main/database/store/sql.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { spaceMemberSql, workspaceMemberSql } from '#main/notes/spaces/space-access.ts';
import { type ChatSourceScope, getChatSourceScope, getChatWorkspaceId } from '#shared/chat/source-scope.ts';
import { CodedError } from '#shared/coded-error.ts';

/**
 * What a chat may read, and whether that is still so: memberships end, notes move and folders go while chats about them
 * stay. Nothing is remembered from one question to the next. Refusals have a code as their message.
 */

/** Neither: everything that the account may read. */
export interface ChatScope {
  readonly workspaceId?: string | undefined;
  readonly sourceScope?: ChatSourceScope | undefined;
}

export function scopeOfConfiguration(configuration: Parameters<typeof getChatSourceScope>[0]): ChatScope {
  return {
    workspaceId: getChatWorkspaceId(configuration),
    sourceScope: getChatSourceScope(configuration),
  };
}

export const isScoped = ({ workspaceId, sourceScope }: ChatScope) =>
  workspaceId !== undefined || sourceScope !== undefined;

const accountId = () => getAccountOperationContext()?.accountId ?? null;

const ID_COLUMNS = { notes: 'id', components: 'note_id', folders: 'id' } as const;

/** A condition for the rows that the chat may read, which have to have that alias. */
export function chatAccessSql(
  { workspaceId, sourceScope }: ChatScope,
  rows: keyof typeof ID_COLUMNS,
  alias: string,
): SqlFragment {
  const column = (name: string): SqlFragment => ({ sql: `${alias}.${name}`, params: [] });
  const conditions = [activeContentRowSql(alias)];
  if (workspaceId !== undefined) {
    conditions.push(sql`${column('channel_id')} IN (SELECT id FROM channels
      WHERE workspace_id = ${workspaceId} AND deleted_at IS NULL AND archived_at IS NULL)`);
  }
  if (sourceScope) {
    const id = column(ID_COLUMNS[rows]);
    conditions.push(sourceScopeSql(sourceScope, rows, { id, channelId: column('channel_id'), column }));
  }
  return sql`(${joinSql(conditions, ' AND ')})`;
}

function sourceScopeSql(
  scope: ChatSourceScope,
  rows: keyof typeof ID_COLUMNS,
  { id, channelId, column }: Record<'id' | 'channelId', SqlFragment> & { column(name: string): SqlFragment },
): SqlFragment {
  switch (scope.kind) {
    // Inside a workspace nothing is private, so nothing passes both conditions.
    case 'private':
      return sql`${channelId} IS NULL`;
    case 'channel':
      return sql`${channelId} = ${scope.channelId}`;
    case 'folder': {
      const folders = foldersBelowSql(scope.folderId);
      if (rows === 'folders') return sql`${id} IN ${folders}`;
      if (rows === 'notes') return sql`${column('folder_id')} IN ${folders}`;
      return sql`${id} IN (SELECT id FROM lecture_notes WHERE folder_id IN ${folders})`;
    }
    case 'notes':
      return rows === 'folders' ? sql`FALSE` : sql`${id} IN ${valuesSql(scope.noteIds)}`;
  }
}

/** The folder itself and all below it. A folder that the account can't see hides what is below. */
function foldersBelowSql(folderId: string): SqlFragment {
  return sql`(WITH RECURSIVE subtree(id) AS (
      SELECT id FROM folders WHERE id = ${folderId} AND ${activeContentRowSql()}
      UNION
      SELECT below.id FROM folders AS below JOIN subtree ON below.parent_id = subtree.id
        WHERE ${activeContentRowSql('below')}
    ) SELECT id FROM subtree)`;
}

async function assertWorkspaceAccessible(workspaceId: string): Promise<void> {
  const workspace = await readFirst(
    getDataStore(),
    sql`SELECT 1 FROM workspaces AS workspace
        JOIN workspace_members AS member ON member.workspace_id = workspace.id
      WHERE workspace.id = ${workspaceId} AND ${activeRowSql('workspace')}
        AND member.user_id = ${accountId()} AND member.status = 'active'
        AND ${workspaceAccessSnapshotSql('workspace', 'workspace.id')}`,
  );
  if (!workspace) throw new CodedError('workspace_access_revoked');
}

/** The notes among these that the chat may read now. Those on their way to another account are left out. */
export async function readableChatNoteIds(
  noteIds: readonly string[],
  scope: ChatScope,
): Promise<Set<string>> {
  if (noteIds.length === 0) return new Set();
  const store = getDataStore();
  const notes = await readAll<{ id: string }>(
    store,
    sql`SELECT note.id FROM lecture_notes AS note WHERE note.id IN ${valuesSql(noteIds)}
      AND ${chatAccessSql(scope, 'notes', 'note')} AND ${await unreservedNoteSql(store, 'note')}`,
  );
  return new Set(notes.map(({ id }) => id));
}

/** Of a chat over everything, unless a scope is given. */
export async function assertChatNotesAccessible(
  noteIds: readonly string[],
  scope: ChatScope = {},
): Promise<void> {
  const wanted = new Set(noteIds);
  if (wanted.size === 0) return;
  const store = getDataStore();
  const notes = await readAll<{ isFree: number }>(
    store,
    sql`SELECT ${await unreservedNoteSql(store, 'note')} AS isFree FROM lecture_notes AS note
      WHERE note.id IN ${valuesSql(wanted)} AND ${chatAccessSql(scope, 'notes', 'note')}`,
  );
  if (notes.length < wanted.size) throw new CodedError('note_access_revoked');
  if (notes.some(({ isFree }) => !isFree)) throw new CodedError('transfer_in_progress');
}

/** Fails when the account may no longer read what the chat is about. */
export async function assertChatScopeAccessible({ workspaceId, sourceScope }: ChatScope): Promise<void> {
  if (workspaceId !== undefined) await assertWorkspaceAccessible(workspaceId);
  if (sourceScope?.kind === 'notes') await assertChatNotesAccessible(sourceScope.noteIds, { workspaceId });
  if (sourceScope?.kind === 'folder')
    await assertChatFoldersAccessible([sourceScope.folderId], { workspaceId });
  if (sourceScope?.kind === 'channel') await assertChannelAccessible(sourceScope.channelId, workspaceId);
}

export async function assertChatFoldersAccessible(
  folderIds: readonly string[],
  scope: ChatScope,
): Promise<void> {
  const wanted = new Set(folderIds);
  if (wanted.size === 0) return;
  const folders = await readAll(
    getDataStore(),
    sql`SELECT 1 FROM folders AS folder WHERE folder.id IN ${valuesSql(wanted)}
      AND ${chatAccessSql(scope, 'folders', 'folder')}`,
  );
  if (folders.length < wanted.size) throw new CodedError('folder_access_revoked');
}

async function assertChannelAccessible(channelId: string, workspaceId: string | undefined): Promise<void> {
  const account = accountId();
  const channel = await readFirst<{ workspace_id: string | null }>(
    getDataStore(),
    sql`SELECT workspace_id FROM channels
      WHERE id = ${channelId} AND ${activeRowSql()} AND archived_at IS NULL AND ${spaceMemberSql(account)}
        AND ${workspaceAccessSnapshotSql('team', 'id')}
        AND (workspace_id IS NULL OR (${workspaceMemberSql(account)}
          AND ${workspaceAccessSnapshotSql('workspace', 'workspace_id')}))`,
  );
  if (!channel || (workspaceId !== undefined && channel.workspace_id !== workspaceId)) {
    throw new CodedError('channel_access_revoked');
  }
}

/** What a chat about a note reads besides: the note's workspace, its team space, or, of a personal note, everything. */
export async function getNoteChatBoundary(noteId: string): Promise<ChatScope> {
  await assertChatNotesAccessible([noteId]);
  const note = await readFirst<{ channel_id: string | null; workspace_id: string | null }>(
    getDataStore(),
    sql`SELECT note.channel_id, channel.workspace_id
      FROM lecture_notes AS note LEFT JOIN channels AS channel ON channel.id = note.channel_id
      WHERE note.id = ${noteId}`,
  );
  if (!note) throw new CodedError('note_access_revoked');
  if (note.workspace_id !== null) return { workspaceId: note.workspace_id };
  return note.channel_id === null ? {} : { sourceScope: { kind: 'channel', channelId: note.channel_id } };
}
