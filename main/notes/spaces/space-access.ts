import {
  activeContentRowSql,
  activeRowSql,
  workspaceAccessSnapshotSql,
} from '#main/database/access-filters.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { rawSql, readFirst, type SqlFragment, sql } from '#main/database/store/sql.ts';
import { CodedError } from '#shared/coded-error.ts';

/**
 * Whether an account may write into a team space, as far as this device knows; the cloud decides again. The messages
 * are codes that callers tell apart.
 */
export type SpaceMoveErrorCode =
  | 'move_account_required'
  | 'space_not_found'
  | 'workspace_member_required'
  | 'space_member_required'
  | 'move_source_not_found'
  | 'move_inconsistent_scope'
  | 'move_contains_others_content'
  | 'move_shared_attachment_requires_copy'
  | 'transfer_attachment_reference_missing'
  | 'folder_not_found'
  | 'content_not_found';

export function refuse(code: SpaceMoveErrorCode): never {
  throw new CodedError(code);
}

/** For rows of `channels`. */
export function workspaceMemberSql(accountId: string | null): SqlFragment {
  return sql`workspace_id IN (
    SELECT member.workspace_id
    FROM workspace_members AS member JOIN workspaces AS workspace ON workspace.id = member.workspace_id
    WHERE member.user_id = ${accountId} AND member.status = 'active' AND workspace.deleted_at IS NULL)`;
}

/** For rows of `channels`. */
export function spaceMemberSql(accountId: string | null): SqlFragment {
  return sql`id IN (SELECT channel_id FROM channel_members WHERE user_id = ${accountId})`;
}

/** Null is the account's personal space, which it may always write. */
export async function assertSpaceWritable(
  store: DataStore,
  channelId: string | null,
  accountId: string | null,
): Promise<void> {
  if (channelId === null) return;
  if (accountId === null) refuse('move_account_required');

  const space = await readFirst<{ is_workspace_member: number; is_member: number }>(
    store,
    sql`SELECT workspace_id IS NULL OR ${workspaceMemberSql(accountId)} AS is_workspace_member,
        ${spaceMemberSql(accountId)} AS is_member
      FROM channels WHERE id = ${channelId} AND ${activeRowSql()} AND archived_at IS NULL
        AND ${workspaceAccessSnapshotSql('team', 'id')}`,
  );
  if (!space) refuse('space_not_found');
  if (!space.is_workspace_member) refuse('workspace_member_required');
  if (!space.is_member) refuse('space_member_required');
}

/** The team space that a new row belongs to: its folder's, or the given one at the top level. */
export async function resolveContentChannel(
  store: DataStore,
  parentId: string | null | undefined,
  explicitChannel: string | null | undefined,
): Promise<string | null> {
  let channelId = explicitChannel ?? null;
  if (parentId) {
    const parent = await readFirst<{ channel_id: string | null }>(
      store,
      sql`SELECT channel_id FROM folders WHERE id = ${parentId} AND ${activeContentRowSql()}`,
    );
    if (!parent) refuse('folder_not_found');
    channelId = parent.channel_id;
  }
  const context = getAccountOperationContext();
  if (context) await assertSpaceWritable(store, channelId, context.accountId);
  return channelId;
}

/**
 * Checks a new place within the same team space. A row that got under a folder of another space would be seen by some
 * members without its folder, and by others not at all; `TeamspacesRepository` moves between spaces.
 */
export async function assertContentScopeUpdate(
  store: DataStore,
  table: 'lecture_notes' | 'folders',
  id: string,
  parentId: string | null,
): Promise<void> {
  const row = await readFirst<{ channel_id: string | null }>(
    store,
    sql`SELECT channel_id FROM ${rawSql(table)} WHERE id = ${id} AND ${activeContentRowSql()}`,
  );
  if (!row) refuse('content_not_found');
  if (parentId === null) return;
  const channelId = await resolveContentChannel(store, parentId, row.channel_id);
  if (channelId !== row.channel_id) refuse('move_inconsistent_scope');
}
