/*
 * Migration steps that give a local database its team space tables and columns, move ownership
 * into memberships, and add subscription, summary and workspace data. Added columns go through one
 * helper that passes over an absent table or a column already there, so a step can meet a database
 * that has part of its changes. The workspace step ends in `ensureChannelSchema`, which gives the
 * old tables and columns their channel names.
 */
import type { DatabaseSync } from 'node:sqlite';
import { DESKTOP_SYNC_TABLE_NAMES } from '#main/foundation/records/table-definitions.ts';
import { ensureChannelSchema } from '../schema/channel-schema.ts';
import { createIndexSql, TABLES } from '../schema/schema.ts';
import { columnExists, tableExists } from '../schema/tables.ts';
import { createTeamspaceIndexesSql, TEAMSPACE_MEMBERS_INDEX_SQL } from './earlier-indexes.ts';
import { createTeamspaceMembersTableSql, createTeamspacesTableSql } from './earlier-tables.ts';

/** Team spaces, from their first tables until they became the channels of a workspace. */

export function addTeamSpaces(database: DatabaseSync): void {
  for (const table of DESKTOP_SYNC_TABLE_NAMES) addColumn(database, table, 'space_id');
  database.exec(createTeamspacesTableSql());
  database.exec(createTeamspaceMembersTableSql());

  // SQLite can't index an absent table, so without both note tables only the members get their
  // index.
  const hasNotes = tableExists(database, 'folders') && tableExists(database, 'lecture_notes');
  database.exec(hasNotes ? createTeamspaceIndexesSql() : TEAMSPACE_MEMBERS_INDEX_SQL);
}

/** A space had one owner; now a member can have the role. */
export function moveOwnershipIntoMembership(database: DatabaseSync): void {
  addColumn(database, 'teamspace_members', 'role', "TEXT NOT NULL DEFAULT 'member'");
  // The column is dropped below, so a second run stops here and leaves the roles alone.
  if (!columnExists(database, 'teamspaces', 'owner_user_id')) return;
  // The roles are set before the drop because the owner is read from that column: with owner `u`
  // in space `s`, the row (`s`, `u`) becomes 'owner' and (`s`, `v`) stays 'member'.
  database.exec(`
    UPDATE teamspace_members SET role = 'owner'
    WHERE EXISTS (
      SELECT 1 FROM teamspaces AS space
      WHERE space.id = teamspace_members.space_id AND space.owner_user_id = teamspace_members.user_id
    );
    ALTER TABLE teamspaces DROP COLUMN owner_user_id;`);
}

export function addSubscriptionStatus(database: DatabaseSync): void {
  addColumn(database, 'teamspaces', 'subscription_status');
}

export function addSummarySettings(database: DatabaseSync): void {
  addColumn(database, 'teamspaces', 'summary_settings');
}

export function addWorkspaces(database: DatabaseSync): void {
  database.exec(TABLES.workspace_access_snapshot);
  database.exec(TABLES.workspace_access_snapshot_state);
  database.exec(TABLES.workspaces);
  database.exec(TABLES.workspace_members);
  if (tableExists(database, 'teamspaces')) {
    addColumn(database, 'teamspaces', 'workspace_id');
    addColumn(database, 'teamspaces', 'archived_at');
    database.exec('CREATE INDEX IF NOT EXISTS idx_teamspaces_workspace_id ON teamspaces(workspace_id)');
  }
  database.exec(createIndexSql('idx_workspace_members_workspace_id'));
  // Comes last, so that the columns just added to `teamspaces` travel along when the table is
  // renamed.
  ensureChannelSchema(database);
}

function addColumn(database: DatabaseSync, table: string, column: string, definition = 'TEXT'): void {
  if (!tableExists(database, table) || columnExists(database, table, column)) return;
  database.exec(`ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`);
}
