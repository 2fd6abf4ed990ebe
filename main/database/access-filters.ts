import { CodedError } from '#shared/coded-error.ts';
import { getAccountOperationContext } from './operation-context.ts';
import { rawSql, type SqlFragment, sql } from './store/sql.ts';

/**
 * The conditions that every query of notes, folders and what hangs on them puts in: rows are never deleted by a
 * local delete but stamped, and a row of a channel (team space) shows only to the channel's members.
 *
 * Aliases and column names given here are fixed in the calling code, never text from outside.
 */

export function activeRowSql(alias?: string): SqlFragment {
  return rawSql(`${column('deleted_at', alias)} IS NULL`);
}

export function softDeleteAssignmentsSql(options: { clearFileInode?: boolean } = {}): SqlFragment {
  const stamp = "deleted_at = strftime('%Y-%m-%dT%H:%M:%fZ', 'now')";
  return rawSql(options.clearFileInode ? `${stamp}, file_inode = NULL` : stamp);
}

/**
 * True when the cloud listed the id, or was never asked. Here and below the id stands outside the subquery: inside it
 * a bare column name would mean the subquery's own column, and every row would pass.
 */
export function workspaceAccessSnapshotSql(kind: 'workspace' | 'team', idExpression: string): SqlFragment {
  return rawSql(
    `(NOT EXISTS (SELECT 1 FROM workspace_access_snapshot_state)
      OR ${idExpression} IN (SELECT id FROM workspace_access_snapshot WHERE kind = '${kind}'))`,
  );
}

/** The rows that live and that the running account may see. */
export function activeContentRowSql(alias?: string): SqlFragment {
  const active = activeRowSql(alias);
  const context = getAccountOperationContext();
  if (!context) return active;

  const channel = column('channel_id', alias);
  const { accountId } = context;
  if (accountId === null) return sql`(${active} AND ${rawSql(channel)} IS NULL)`;

  return sql`(${active} AND (${rawSql(channel)} IS NULL OR (
    ${workspaceAccessSnapshotSql('team', channel)}
    AND ${rawSql(channel)} IN (
      SELECT membership.channel_id
      FROM channel_members AS membership JOIN channels AS owner ON owner.id = membership.channel_id
      WHERE membership.user_id = ${accountId} AND owner.deleted_at IS NULL AND owner.archived_at IS NULL
        AND (owner.workspace_id IS NULL OR owner.workspace_id IN (
          SELECT member.workspace_id
          FROM workspace_members AS member JOIN workspaces AS workspace ON workspace.id = member.workspace_id
          WHERE member.user_id = ${accountId} AND member.status = 'active' AND workspace.deleted_at IS NULL
        ))
    )
  )))`;
}

/**
 * Long work on a note asks this before each write: meanwhile the note may have been deleted, moved to a channel that
 * the account left, or carried over into another account.
 */
export async function assertNoteAccessible(noteId: string): Promise<void> {
  const context = getAccountOperationContext();
  if (!context) return;

  const note = sql`SELECT id FROM lecture_notes WHERE id = ${noteId} AND ${activeContentRowSql()}`;
  if (!(await context.dataStore.getOptional(note.sql, note.params)))
    throw new CodedError('note_access_revoked');
}

function column(name: string, alias: string | undefined): string {
  return alias ? `${alias}.${name}` : name;
}
