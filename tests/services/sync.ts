/*
 * Keeps rows by table and id in memory and passes each change on to the sync service, which
 * streams it to devices. An upload goes through `apply` one operation at a time, then through
 * `store` or `remove`, which pick the bucket from the row itself. The routes for removals, files
 * and transfers read the same map, so they answer from what was uploaded. The returned object
 * changes that state from outside, past the checks that uploads go through.
 */
import type { CloudAccounts, CloudUser } from './accounts.ts';
import type { ObjectStore } from './object-store.ts';
import type { ServiceServer } from './server.ts';
import { addFileRoutes, objectKey } from './sync-files.ts';
import { createSyncService, type SyncService } from './sync-service.ts';
import { addTransferRoutes } from './sync-transfers.ts';
import { createTeamRows, type TeamRows } from './team-rows.ts';

type Value = string | number | null;
export type Row = Record<string, Value>;

interface Operation {
  id: string;
  op: 'put' | 'patch' | 'delete';
  opData: Record<string, Value | boolean>;
  table: string;
}

export interface CloudSync
  extends Pick<SyncService, 'requests' | 'refuse' | 'cut' | 'damage' | 'delay' | 'rebuild'> {
  /** Everything that devices have sent and that wasn't deleted, also deleted notes. */
  rows(table: string): Row[];
  /** As another client of the account would write it. */
  write(email: string, table: string, id: string, row: Row): void;
  /** As if it had never been there: devices are told to remove it. */
  remove(table: string, id: string): void;
  /** A row that devices are told to remove although the cloud still has it. */
  loseSight(table: string, id: string): void;
  addTeamSpace(space: { id: string; name: string; members: string[] }): void;
  /** Who is in which workspaces and channels, as the devices hear of it. */
  readonly teams: TeamRows;
  /** Refuses each upload that holds such a change, whole, with this status. */
  refuseUploads(matches: ((operation: Operation) => boolean) | null, status?: number): void;
}

/** One state behind all: what devices upload, what they download, and what the cloud says of removed rows. */
export function addSyncRoutes(server: ServiceServer, accounts: CloudAccounts, files: ObjectStore): CloudSync {
  const tables = new Map<string, Map<string, Row>>();
  let refusal: { matches: (operation: Operation) => boolean; status: number } | null = null;

  // These callbacks name `teams`, which is declared only after this call because it needs `sync`
  // itself. They must not run before both exist, or reading `teams` would throw.
  const sync = createSyncService({
    team_spaces: { buckets: (user) => teams.bucketsOf(user), priority: 1 },
    team_notes: { buckets: (user) => teams.spacesOf(user).map((id) => `space/${id}`) },
    personal_notes: { buckets: (user) => [`user/${user}`] },
  });
  const teams = createTeamRows(sync);

  // A name that is asked for the first time gets an empty table, so callers needn't check for one.
  function tableOf(name: string): Map<string, Row> {
    const table = tables.get(name) ?? new Map<string, Row>();
    tables.set(name, table);
    return table;
  }

  // The space wins over the owner: a row with space_id "s1" and user_id "u1" goes to "space/s1",
  // and only without a space to "user/u1".
  const bucketOf = (row: Row) => (row.space_id ? `space/${row.space_id}` : `user/${row.user_id}`);

  const isOpenTo = (user: CloudUser, row: Row) =>
    row.space_id ? teams.isMember(row.space_id, user.id) : row.user_id === user.id;

  function store(table: string, id: string, row: Row): void {
    const before = tableOf(table).get(id);
    // A row that moves to another bucket must be taken out of the old one, or devices that follow
    // only that one would keep it. The old row is therefore read before it is overwritten.
    if (before && bucketOf(before) !== bucketOf(row)) sync.remove(bucketOf(before), table, id);
    tableOf(table).set(id, row);
    sync.put(bucketOf(row), table, id, row);
  }

  function remove(table: string, id: string): void {
    // Read before it is deleted, because the bucket to tell can only be worked out from the row.
    // An unknown id changes nothing.
    const row = tableOf(table).get(id);
    if (!row) return;
    tableOf(table).delete(id);
    sync.remove(bucketOf(row), table, id);
  }

  /** Null, or why the change isn't taken. */
  function apply(user: CloudUser, { id, op, opData, table }: Operation): string | null {
    const before = tableOf(table).get(id);
    // Deleting an id that isn't there also counts as applied, so a repeated delete gets the same
    // answer.
    if (op === 'delete') {
      remove(table, id);
      return null;
    }
    // To a patch, a personal row of somebody else looks like a missing one.
    const isOthers = before && !before.space_id && before.user_id !== user.id;
    if ((!before || isOthers) && op === 'patch') return 'missing_row_patch';
    const stamp = String(opData.updated_hlc ?? '');
    // Stamps are compared as text, and an equal one is already too old: with "b" held, "a" and "b"
    // are skipped and "c" is taken. A missing stamp reads as "", so without one a row that exists
    // can't be changed.
    if (before && stamp <= String(before.updated_hlc ?? ''))
      return before.deleted_at ? 'tombstone_exists' : 'stale_hlc';
    // Rows hold no booleans: true is kept as 1 and false as 0.
    const data = Object.fromEntries(
      Object.entries(opData).map(([column, value]) => [
        column,
        typeof value === 'boolean' ? Number(value) : value,
      ]),
    );
    // Later spreads win: defaults first, then the row as held, then what was sent. Columns that
    // the operation doesn't name thus keep their values, for a put as well as a patch.
    const row: Row = { id, user_id: null, space_id: null, ...before, ...data };
    row.user_id ??= user.id;
    // Looks at the merged row, so it covers a row that moves into a space as well as one that
    // stays there. It comes before `store`, so a refused change leaves no trace.
    if (row.space_id && !teams.isMember(row.space_id, user.id)) return 'space_member_required';
    store(table, id, row);
    return null;
  }

  server.on('POST', '/sync/stream', sync.answer);
  server.on('GET', '/write-checkpoint2.json', sync.answer);
  server.on(
    'POST',
    '/sync/auth/token',
    accounts.asUser((user, request) => {
      const { token, expiresAt } = sync.signIn(user.id);
      // On the way on which it was asked.
      const endpoint = `http://${request.headers.get('host')}`;
      return Response.json({ endpoint, token, expires_at: expiresAt.toISOString() });
    }),
  );
  server.on(
    'POST',
    '/sync/upload-data',
    accounts.asUser(async (user, request) => {
      const { batch } = (await request.json()) as { batch: Operation[] };
      // The database takes no such letter, and with it nothing of the request.
      if (batch.some(({ opData }) => Object.values(opData).some((value) => String(value).includes('\0')))) {
        return Response.json({ code: 'internal_error' }, { status: 500 });
      }
      if (refusal && batch.some(refusal.matches)) {
        return Response.json({ code: 'sync_invalid_operation' }, { status: refusal.status });
      }
      // Operations run in their order and each sees the result of those before it, so a put may be
      // followed by a patch of the same row with a later stamp. A skipped one doesn't stop the
      // rest.
      const results = batch.map((operation, index) => {
        const { id, table, op } = operation;
        const reason = apply(user, operation);
        return { index, id, table, op, ...(reason ? { status: 'skipped', reason } : { status: 'applied' }) };
      });
      const skipped = results.filter(({ status }) => status === 'skipped').length;
      return Response.json({ ok: true, applied: batch.length - skipped, skipped, results });
    }),
  );
  server.on(
    'POST',
    '/sync/removals/verify',
    accounts.asUser(async (user, request) => {
      const { rows, personal } = (await request.json()) as {
        rows: { table: string; id: string }[];
        personal: boolean;
      };
      // With `personal` false, only rows in a space can count as served, so a personal row is
      // reported as removed even if it is held here.
      const isServed = ({ table, id }: { table: string; id: string }) => {
        const row = tableOf(table).get(id);
        return row !== undefined && (personal || row.space_id) && isOpenTo(user, row);
      };
      return Response.json({ removed: rows.filter((row) => !isServed(row)) });
    }),
  );
  server.on(
    'POST',
    '/sync/delete-all',
    accounts.asUser((user) => {
      for (const [name, table] of tables) {
        for (const [id, row] of table) {
          // Rows in a space stay, even those that this user wrote. Deleting from a Map while
          // looping over it is allowed and skips no other entry.
          if (row.user_id !== user.id || row.space_id) continue;
          remove(name, id);
          // `row` still holds the values after its removal, so the key of its file can be worked
          // out from it.
          if (name === 'file_refs') files.lose(objectKey(row));
        }
      }
      return Response.json({ ok: true, blobs_remaining: false });
    }),
  );
  addFileRoutes(server, accounts, {
    files,
    find(user, fileRefId) {
      const row = tableOf('file_refs').get(fileRefId);
      return row && isOpenTo(user, row) ? row : undefined;
    },
  });
  addTransferRoutes(server, accounts, (user, table, id) => {
    const row = tableOf(table).get(id);
    return row && isOpenTo(user, row) ? row : undefined;
  });

  return {
    requests: sync.requests,
    refuse: sync.refuse,
    cut: sync.cut,
    damage: sync.damage,
    delay: sync.delay,
    rebuild: sync.rebuild,
    rows: (table) => [...tableOf(table).values()],
    write(email, table, id, row) {
      const user = accounts.addUser(email);
      const before = tableOf(table).get(id);
      // An ISO time sorts as text in the order of time, which the comparison in `apply` relies on.
      const updated_hlc = `${new Date().toISOString()}-0000`;
      // The given row may override the owner, the space and even the fresh stamp, but not the id,
      // which comes last.
      store(table, id, { user_id: user.id, space_id: null, ...before, updated_hlc, ...row, id });
    },
    remove,
    loseSight(table, id) {
      const row = tableOf(table).get(id);
      // The row stays in the table, so the removals route can still count it as served.
      if (row) sync.remove(bucketOf(row), table, id);
    },
    addTeamSpace({ id, name, members }) {
      // Everybody gets the role "member", so such a space has no owner.
      const users = members.map((email) => ({ ...accounts.addUser(email), role: 'member' }));
      teams.setSpace({ id, name, workspace_id: null }, users);
    },
    teams,
    refuseUploads(matches, status = 422) {
      // Null lifts an earlier refusal.
      refusal = matches && { matches, status };
    },
  };
}
