/*
 * Remembers who is in which workspace or space and hands the matching rows to the sync service.
 * Setting a team replaces its list of members as a whole; the same map then answers who is a
 * member and which buckets a user may read.
 */
import type { CloudUser } from './accounts.ts';
import type { SyncService } from './sync-service.ts';

type Value = string | number | null;

type Member = Pick<CloudUser, 'id' | 'email' | 'display_name'> & { role: string };

interface Team {
  readonly id: string;
  readonly name: string;
  readonly summary_settings?: string | null;
}

/** The workspaces and channels (the devices know them as spaces) that the sync service streams to their members. */
export interface TeamRows {
  setWorkspace(workspace: Team, members: readonly Member[]): void;
  setSpace(space: Team & { workspace_id: string | null }, members: readonly Member[]): void;
  remove(id: string): void;
  isMember(spaceId: Value | undefined, user: string): boolean;
  spacesOf(user: string): string[];
  /** Those that tell the user who is in them. */
  bucketsOf(user: string): string[];
}

export function createTeamRows(sync: Pick<SyncService, 'put' | 'remove'>): TeamRows {
  const teams = new Map<string, { isSpace: boolean; members: Map<string, string> }>();
  const bucketOf = (id: string) => `space/${id}/members`;

  function set(
    isSpace: boolean,
    { id, ...team }: Team & { workspace_id?: string | null },
    members: readonly Member[],
  ): void {
    const [table, memberTable, column] = isSpace
      ? ['teamspaces', 'teamspace_members', 'space_id']
      : ['workspaces', 'workspace_members', 'workspace_id'];
    // A team that isn't known yet has nobody before, so nothing is removed for it.
    const before = teams.get(id)?.members ?? new Map<string, string>();
    // Team "t1" and user "u1" give the row id "t1-u1". It is the same at each call, so setting a
    // team again overwrites its rows instead of adding more.
    const next = new Map(members.map((member) => [member.id, `${id}-${member.id}`]));
    sync.put(bucketOf(id), table as string, id, team);
    for (const [user, row] of before) {
      if (!next.has(user)) sync.remove(bucketOf(id), memberTable as string, row);
    }
    for (const { id: user, email, display_name, role } of members) {
      sync.put(bucketOf(id), memberTable as string, `${id}-${user}`, {
        [column as string]: id,
        user_id: user,
        role,
        email,
        display_name,
        ...(!isSpace && { status: 'active' }),
      });
    }
    teams.set(id, { isSpace, members: next });
  }

  const ofUser = (user: string) => [...teams].filter(([, { members }]) => members.has(user));
  return {
    setWorkspace: (workspace, members) => set(false, workspace, members),
    setSpace: (space, members) => set(true, space, members),
    // Sends no removals: the team's bucket just drops out of `bucketsOf` for its members.
    remove: (id) => void teams.delete(id),
    // Workspaces and spaces share one map, so the id of a workspace works here too. An unknown id
    // gives false.
    isMember: (id, user) => teams.get(String(id))?.members.has(user) === true,
    spacesOf: (user) => ofUser(user).flatMap(([id, { isSpace }]) => (isSpace ? [id] : [])),
    bucketsOf: (user) => ofUser(user).map(([id]) => bucketOf(id)),
  };
}
