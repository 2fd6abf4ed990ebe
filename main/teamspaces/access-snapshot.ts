/*
 * Replaces the stored list of visible workspaces and teams when the cloud's list differs from it
 * as a set. Reading, comparing and writing share one transaction, so that the list and the note of
 * the last check belong together.
 */
import type { DataStore } from '#main/database/store/data-store.ts';
import { readAll, readFirst, sql, write } from '#main/database/store/sql.ts';
import type { WorkspaceAccessSnapshot } from './teamspace-service.ts';

/** Keeps what the cloud lets the account see, and answers whether that has changed. The first answer always has. */
export function applyWorkspaceAccessSnapshot(
  store: DataStore,
  { workspaces, teams }: WorkspaceAccessSnapshot,
): Promise<boolean> {
  const rows = [
    ...[...new Set(workspaces)].map((id) => ({ kind: 'workspace', id })),
    ...[...new Set(teams)].map((id) => ({ kind: 'team', id })),
  ];
  // The kind keeps a workspace and a team with the same id apart.
  const keyOf = ({ kind, id }: { kind: string; id: string }) => `${kind}:${id}`;
  return store.writeTransaction(async (transaction) => {
    const held = await readAll<{ kind: string; id: string }>(
      transaction,
      sql`SELECT kind, id FROM workspace_access_snapshot`,
    );
    // Tells an empty list from none at all: the first answer counts as a change even if it grants
    // nothing.
    const isKnown = await readFirst(transaction, sql`SELECT 1 FROM workspace_access_snapshot_state`);
    const next = new Set(rows.map(keyOf));
    // The size alone isn't enough: held a and b against new a and c agree in number, but b is
    // gone.
    const hasChanged = !isKnown || held.length !== next.size || held.some((row) => !next.has(keyOf(row)));
    if (hasChanged) {
      await write(transaction, sql`DELETE FROM workspace_access_snapshot`);
      for (const { kind, id } of rows) {
        await write(
          transaction,
          sql`INSERT INTO workspace_access_snapshot (kind, id) VALUES (${kind}, ${id})`,
        );
      }
    }
    const now = new Date().toISOString();
    await write(
      transaction,
      sql`INSERT OR REPLACE INTO workspace_access_snapshot_state (id, checked_at) VALUES (1, ${now})`,
    );
    return hasChanged;
  });
}
