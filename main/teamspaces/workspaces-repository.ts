/*
 * Reads an account's workspaces with one query and their members with a second, then joins the two
 * in memory, so the number of queries doesn't grow with the number of workspaces.
 */
import type { ListedWorkspace, WorkspaceMember } from '#bridge/contract/workspaces.ts';
import { activeRowSql, workspaceAccessSnapshotSql } from '#main/database/access-filters.ts';
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, type SqlFragment, sql } from '#main/database/store/sql.ts';

/**
 * A fragment that both queries nest in `IN (...)`, so they agree on which memberships count.
 */
const ownWorkspacesSql = (accountId: string): SqlFragment =>
  sql`SELECT workspace_id FROM workspace_members WHERE user_id = ${accountId} AND status = 'active'`;

/** The workspaces that the account is in, as far as this device knows. */
export async function listWorkspaces(store: DataStore, accountId: string): Promise<ListedWorkspace[]> {
  const workspaces = await readAll<Omit<ListedWorkspace, 'members'>>(
    store,
    sql`SELECT * FROM workspaces WHERE id IN (${ownWorkspacesSql(accountId)}) AND ${activeRowSql()}
      AND ${workspaceAccessSnapshotSql('workspace', 'id')} ORDER BY name COLLATE NOCASE`,
  );
  if (workspaces.length === 0) return [];
  const members = await readAll<WorkspaceMember>(
    store,
    sql`SELECT * FROM workspace_members WHERE status = 'active' AND workspace_id IN (${ownWorkspacesSql(accountId)})
      ORDER BY created_at, id`,
  );
  const byWorkspace = Map.groupBy(members, ({ workspace_id }) => workspace_id);
  // Groups keep the query's order. A group whose workspace the stricter first query left out is
  // never looked up.
  return workspaces.map((workspace) => ({ ...workspace, members: byWorkspace.get(workspace.id) ?? [] }));
}
