/*
 * Checks the access conditions by running them in an in-memory SQLite database with the latest
 * schema. The same queries run outside an account operation, without an account and as a given
 * user, and the notes that come back are compared. Each test starts from fresh rows, but the steps
 * within the first one build on each other: the snapshot stays in force when the membership ends.
 */
import { DatabaseSync } from 'node:sqlite';
import { beforeEach, expect, test } from 'vitest';
import {
  activeContentRowSql,
  activeRowSql,
  assertNoteAccessible,
  workspaceAccessSnapshotSql,
} from './access-filters.ts';
import { runWithAccountOperation } from './operation-context.ts';
import { createLatestSchema } from './schema/schema.ts';
import { readAll, sql } from './store/sql.ts';
import { SqliteDataStore } from './store/sqlite-data-store.ts';

let database: DatabaseSync;
let store: SqliteDataStore;

beforeEach(() => {
  database = new DatabaseSync(':memory:');
  createLatestSchema(database);
  // One note for each case: ann belongs to "free", which has no workspace, and to "team" through
  // her active membership in "w"; "foreign" has only bob.
  database.exec(`
    INSERT INTO workspaces (id) VALUES ('w');
    INSERT INTO workspace_members (id, workspace_id, user_id, status) VALUES ('wm', 'w', 'ann', 'active');
    INSERT INTO channels (id, name, workspace_id) VALUES ('free', '', NULL), ('team', '', 'w'), ('foreign', '', NULL);
    INSERT INTO channel_members (id, channel_id, user_id, email)
      VALUES ('1', 'free', 'ann', ''), ('2', 'team', 'ann', ''), ('3', 'foreign', 'bob', '');
    INSERT INTO lecture_notes (id, channel_id, lecture_date, deleted_at)
      VALUES ('personal', NULL, '', NULL), ('deleted', NULL, '', 'then'), ('in free', 'free', '', NULL),
        ('in team', 'team', '', NULL), ('in foreign', 'foreign', '', NULL);
  `);
  store = new SqliteDataStore(() => database);
});

/**
 * The account has to last through the promise that `work` returns, since `visibleNotes` builds its
 * second condition after an await.
 */
function inAccount<T>(accountId: string | null, work: () => T): T {
  return runWithAccountOperation({ accountId, dataStore: store, storageRoot: '', auth: null }, work);
}

/**
 * Runs the condition with and without a table alias and expects the same rows from both.
 */
async function visibleNotes(): Promise<string[]> {
  const bare = await readAll<{ id: string }>(
    store,
    sql`SELECT id FROM lecture_notes WHERE ${activeContentRowSql()}`,
  );
  const named = await readAll(store, sql`SELECT n.id FROM lecture_notes n WHERE ${activeContentRowSql('n')}`);
  expect(named).toEqual(bare);
  return bare.map(({ id }) => id);
}

test('what an account sees follows its memberships', async () => {
  expect(await visibleNotes()).toEqual(['personal', 'in free', 'in team', 'in foreign']);
  expect(await inAccount(null, visibleNotes)).toEqual(['personal']);
  expect(await inAccount('ann', visibleNotes)).toEqual(['personal', 'in free', 'in team']);
  // The id is bound as a parameter, so this is just a user without memberships. Joined into the
  // SQL text, it would change the condition.
  expect(await inAccount("x' OR 1=1 --", visibleNotes)).toEqual(['personal']);

  // Once the cloud has listed what the account may see, a channel missing there is hidden, membership or not.
  database.exec(`
    INSERT INTO workspace_access_snapshot_state VALUES (1, 'now');
    INSERT INTO workspace_access_snapshot VALUES ('team', 'team'), ('workspace', 'free');
  `);
  // "free" is listed, but as a workspace and not as a team, so its note disappears although ann is
  // still a member.
  expect(await inAccount('ann', visibleNotes)).toEqual(['personal', 'in team']);
  const listed = sql`SELECT id FROM workspaces WHERE ${activeRowSql()} AND ${workspaceAccessSnapshotSql('workspace', 'id')}`;
  // "w" isn't deleted, but the snapshot lists only "free" as a workspace.
  expect(await readAll(store, listed)).toEqual([]);

  // Being listed isn't enough: "team" is still in the snapshot, but its workspace no longer has
  // ann as an active member.
  database.exec("UPDATE workspace_members SET status = 'left'");
  expect(await inAccount('ann', visibleNotes)).toEqual(['personal']);
});

test('work on a note that went out of reach is refused', async () => {
  // Outside an account operation the check returns before it queries anything, so even a deleted
  // note passes.
  await assertNoteAccessible('deleted');
  await inAccount('ann', () => assertNoteAccessible('in team'));
  // A deleted note, one in another's channel and one that doesn't exist all end in the same error,
  // as the query finds no row for them.
  for (const id of ['deleted', 'in foreign', 'unknown']) {
    await expect(inAccount('ann', () => assertNoteAccessible(id))).rejects.toThrow('note_access_revoked');
  }
});
