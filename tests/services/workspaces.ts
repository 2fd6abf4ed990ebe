/*
 * Keeps workspaces with their members, channels and invites in memory and serves them under two
 * sets of routes. Nearly all changes from both end in the inner `act`, which checks what the user
 * may do, changes the maps, streams the new rows through `publish` and signals those concerned. A
 * refusal is thrown from wherever it arises, and `route` turns it into a status and a code. The
 * returned object reaches the same `act` without a request.
 */
import { randomUUID } from 'node:crypto';
import type { CloudAccounts, CloudUser } from './accounts.ts';
import { addChangeFeed, type ChangeFeed } from './change-feed.ts';
import type { ServiceServer } from './server.ts';
import type { TeamRows } from './team-rows.ts';
import { changeSummarySettings, type SummarySettings } from './team-summary-settings.ts';

interface Channel {
  readonly id: string;
  name: string;
  /** By user: "owner" or "member". */
  readonly members: Map<string, string>;
}

interface Workspace {
  readonly id: string;
  name: string;
  readonly members: Map<string, string>;
  /**
   * The order counts: whoever accepts an invite joins the channel that was added first among those
   * still here.
   */
  readonly channels: Map<string, Channel>;
  readonly invites: Map<string, { id: string; email: string; inviter: CloudUser; created_at: string }>;
  summarySettings: SummarySettings;
}

export interface CloudWorkspaces {
  readonly feed: ChangeFeed;
  /** Without the second version of its routes, as the cloud once was. */
  speaksVersionOneOnly: boolean;
  readonly all: ReadonlyMap<string, Workspace>;
  /** As another client of the user would: `act('ann@example.com', id, 'invite', { email })`. */
  act(email: string, workspaceId: string, action: string, input?: Input): Record<string, unknown>;
}

type Input = Partial<Record<string, string>>;

/**
 * The message is the code that clients get in the answer.
 */
class Refusal extends Error {
  readonly status: number;

  constructor(status: number, code: string) {
    super(code);
    this.status = status;
  }
}

/**
 * Since it never returns, it can stand behind `??` or in a conditional without changing the type
 * of the expression.
 */
const refuse = (code: string, status = 403): never => {
  throw new Refusal(status, code);
};

/** One state behind both versions of the routes, what the sync service streams, and the change feed. */
export function addWorkspaceRoutes(
  server: ServiceServer,
  accounts: CloudAccounts,
  rows: TeamRows,
): CloudWorkspaces {
  const workspaces = new Map<string, Workspace>();
  const feed = addChangeFeed(server);
  // The cast holds only for ids of users that the accounts know; any other gives undefined.
  const userOf = (id: string) => [...accounts.users.values()].find((user) => user.id === id) as CloudUser;

  const membersOf = ({ members }: Pick<Workspace, 'members'>) =>
    [...members].map(([id, role]) => ({ ...userOf(id), role }));

  // Sends the workspace and all its channels anew, and `rows` finds out who has left. It can't
  // tell of a channel that is gone, so whoever deletes one must call `rows.remove` as well.
  function publish(workspace: Workspace): void {
    const { id, name, summarySettings, channels } = workspace;
    rows.setWorkspace({ id, name, summary_settings: JSON.stringify(summarySettings) }, membersOf(workspace));
    for (const channel of channels.values()) {
      rows.setSpace({ id: channel.id, name: channel.name, workspace_id: id }, membersOf(channel));
    }
  }

  const tellAccess = (users: Iterable<string>) => {
    // The Set makes sure that each user is told once, even if named twice.
    for (const user of new Set(users)) feed.tell('workspace_access_signals', user);
  };
  const tellInvited = (email: string) => feed.tell('workspace_invite_signals', accounts.addUser(email).id);

  const requireWorkspace = (id: string, user: CloudUser): Workspace => {
    const workspace = workspaces.get(id);
    // Somebody who isn't a member gets the same answer as for a workspace that doesn't exist.
    return workspace?.members.has(user.id) ? workspace : refuse('workspace_not_found', 404);
  };
  // Fits workspaces and channels alike, but looks only at the one it is given: owning the
  // workspace doesn't make a user the owner of its channels.
  const requireOwner = ({ members }: { members: Map<string, string> }, user: CloudUser) => {
    if (members.get(user.id) !== 'owner') refuse('owner_required');
  };
  const handOver = ({ members }: { members: Map<string, string> }, from: string, to: string) => {
    if (!members.has(to)) refuse('not_member', 409);
    // The order matters when owners hand over to themselves: they become "member" first and then
    // "owner" again, so the owner isn't lost.
    members.set(from, 'member').set(to, 'owner');
  };

  function leaveChannel(workspace: Workspace, channel: Channel, user: string): void {
    channel.members.delete(user);
    // A channel lives as long as somebody is in it; the last one to leave takes it along.
    if (channel.members.size > 0) return;
    workspace.channels.delete(channel.id);
    rows.remove(channel.id);
  }

  function act(user: CloudUser, workspaceId: string, action: string, input: Input): Record<string, unknown> {
    const { name = '', user_id = '', email = '', invite_id = '' } = input;
    // The channel may come under either name; channel_id wins if both are there.
    const channelId = input.channel_id ?? input.space_id ?? '';
    if (action === 'create') {
      const workspace: Workspace = {
        id: workspaceId,
        name,
        members: new Map([[user.id, 'owner']]),
        channels: new Map(),
        invites: new Map(),
        summarySettings: { templates: [] },
      };
      // The creator's locale picks the name: "ko-KR" gives the Korean one, and a missing locale
      // gives "General".
      const first = { id: randomUUID(), name: input.locale?.startsWith('ko') ? '일반' : 'General' };
      workspace.channels.set(first.id, { ...first, members: new Map([[user.id, 'owner']]) });
      workspaces.set(workspaceId, workspace);
      publish(workspace);
      tellAccess([user.id]);
      return { id: workspaceId, name };
    }
    // Comes before `requireWorkspace`, because the invited user isn't a member yet and would be
    // told that there is no such workspace.
    if (action === 'accept_invite' || action === 'decline_invite') {
      const workspace = workspaces.get(workspaceId);
      const invite = workspace?.invites.get(invite_id);
      // The `return` lets TypeScript know that both exist from here on; a bare call of `refuse`
      // wouldn't narrow them.
      if (!workspace || !invite) return refuse('invite_not_found', 404);
      // Throws before the invite is deleted, so the right user can still answer it.
      if (invite.email !== user.email) refuse('invite_mismatch');
      // Either answer uses the invite up; a second try ends in "invite_not_found".
      workspace.invites.delete(invite_id);
      if (action === 'decline_invite') return {};
      workspace.members.set(user.id, 'member');
      // Everybody is in the first channel.
      [...workspace.channels.values()][0]?.members.set(user.id, 'member');
      publish(workspace);
      // Read after the change, so the new member is told too.
      tellAccess(workspace.members.keys());
      return {};
    }

    const workspace = requireWorkspace(workspaceId, user);
    // Noted before anything changes, so that those who are removed, or whose workspace is deleted,
    // still hear of it.
    const concerned = [...workspace.members.keys()];
    // Looked up only when called: most actions name no channel, and for "create_team" it doesn't
    // exist yet.
    const channel = (): Channel => workspace.channels.get(channelId) ?? refuse('space_not_found', 404);
    const ownChannel = (): Channel => {
      const one = channel();
      requireOwner(one, user);
      return one;
    };
    switch (action) {
      case 'rename':
        requireOwner(workspace, user);
        workspace.name = name;
        break;
      case 'delete':
        requireOwner(workspace, user);
        // The case returns without `publish`, so the workspace and each of its channels must be
        // taken out of `rows` here.
        for (const id of [workspace.id, ...workspace.channels.keys()]) rows.remove(id);
        workspaces.delete(workspace.id);
        tellAccess(concerned);
        return {};
      case 'transfer':
        requireOwner(workspace, user);
        handOver(workspace, user.id, user_id);
        break;
      case 'remove_member':
        // Members may remove themselves, but others only as the owner. An owner has to transfer
        // the workspace before leaving.
        if (user_id !== user.id) requireOwner(workspace, user);
        else if (workspace.members.get(user.id) === 'owner') refuse('owner_cannot_leave', 409);
        workspace.members.delete(user_id);
        // Goes over a copy, since `leaveChannel` may delete from the map. Channels in which the
        // user was alone disappear.
        for (const one of [...workspace.channels.values()]) leaveChannel(workspace, one, user_id);
        break;
      case 'invite': {
        requireOwner(workspace, user);
        const isMember = [...workspace.members.keys()].some((id) => userOf(id).email === email);
        if (isMember) refuse('already_member', 409);
        const invite = { id: randomUUID(), email, inviter: user, created_at: new Date().toISOString() };
        workspace.invites.set(invite.id, invite);
        tellInvited(email);
        // Returns early because no streamed row has changed; only the invited user needs a signal.
        return { id: invite.id };
      }
      case 'revoke_invite': {
        requireOwner(workspace, user);
        const invite = workspace.invites.get(invite_id) ?? refuse('invite_not_found', 404);
        workspace.invites.delete(invite_id);
        // The invite was fetched before its deletion, so its address is still at hand.
        tellInvited(invite.email);
        return {};
      }
      case 'create_team':
        // Each member may open a channel and becomes its owner; the id comes from the caller.
        workspace.channels.set(channelId, { id: channelId, name, members: new Map([[user.id, 'owner']]) });
        break;
      case 'rename_team':
        ownChannel().name = name;
        break;
      case 'delete_team':
        // `ownChannel` throws before the deletion starts, so a refused request leaves the channel
        // in place.
        workspace.channels.delete(ownChannel().id);
        rows.remove(channelId);
        break;
      case 'assign_team': {
        const { members } = ownChannel();
        // Only those who are already in the workspace can be added to a channel.
        if (!workspace.members.has(user_id)) refuse('member_required');
        if (members.has(user_id)) refuse('already_member', 409);
        members.set(user_id, 'member');
        break;
      }
      case 'remove_team_member':
        if (user_id !== user.id) requireOwner(channel(), user);
        else if (channel().members.get(user.id) === 'owner') refuse('owner_cannot_leave', 409);
        leaveChannel(workspace, channel(), user_id);
        break;
      case 'transfer_team':
        handOver(ownChannel(), user.id, user_id);
        break;
      case 'recover_team':
      case 'appoint_team_owner':
        requireOwner(workspace, user);
        // The owner of the workspace decides here, even without being in the channel, and the
        // named user is added if not in it yet.
        channel().members.set(user_id, 'owner');
        break;
      default:
        refuse('invalid_workspace_action', 400);
    }
    // Reached only by the cases that end in `break`; the others have already told whom they must.
    publish(workspace);
    tellAccess(concerned);
    return {};
  }

  const workspacesOf = (user: CloudUser) =>
    [...workspaces.values()].filter(({ members }) => members.has(user.id));
  const channelsOf = (user: CloudUser) =>
    workspacesOf(user).flatMap((workspace) =>
      [...workspace.channels.values()]
        .filter(({ members }) => members.has(user.id))
        .map(({ id, name }) => ({ id, name, workspace_id: workspace.id })),
    );
  const list = (user: CloudUser) => ({
    workspaces: workspacesOf(user).map(({ id, name }) => ({ id, name })),
  });
  const details = (user: CloudUser, id: string) => {
    const workspace = requireWorkspace(id, user);
    const invites = [...workspace.invites.values()].map((invite) => ({ id: invite.id, email: invite.email }));
    // Members carry their id twice, as `id` and as `user_id`.
    const members = membersOf(workspace).map((member) => ({ ...member, user_id: member.id }));
    return { id, name: workspace.name, members, invites };
  };
  // Goes by the address, across all workspaces, since the invited user isn't a member of them yet.
  const invitations = (user: CloudUser) => ({
    invites: [...workspaces.values()].flatMap(({ id, name, invites }) =>
      [...invites.values()]
        .filter(({ email }) => email === user.email)
        .map(({ inviter, ...invite }) => ({
          id: invite.id,
          workspace_id: id,
          workspaces: { name },
          inviter_display_name: inviter.display_name,
          inviter_email: inviter.email,
          created_at: invite.created_at,
        })),
    ),
  });

  type Parameters = Readonly<Record<string, string | undefined>>;
  // Path parts arrive encoded; a missing one becomes an empty string.
  const decoded = (parameters: Parameters): Parameters =>
    Object.fromEntries(Object.entries(parameters).map(([name, id]) => [name, decodeURIComponent(id ?? '')]));
  function route(
    method: string,
    path: string,
    answer: (user: CloudUser, input: Input, parameters: Parameters) => object,
  ): void {
    server.on(
      method,
      path,
      accounts.asUser(async (user, request, parameters) => {
        // Checked at each request, so a test can switch the second version off and on while the
        // server runs. `workspacesRoutes` is declared further down, which works because this runs
        // only when a request comes in.
        if (workspacesRoutes.speaksVersionOneOnly && path.startsWith('/api/v2')) {
          return new Response('No such route', { status: 404 });
        }
        const text = await request.text();
        try {
          // An empty body counts as an input without fields.
          return Response.json(answer(user, text ? JSON.parse(text) : {}, decoded(parameters)));
        } catch (error) {
          // Only refusals become answers; other errors are passed on, so that a mistake in the
          // code doesn't look like one.
          if (!(error instanceof Refusal)) throw error;
          return Response.json({ code: error.message }, { status: error.status });
        }
      }),
    );
  }

  route('GET', '/workspace-access', (user) => ({
    workspaces: workspacesOf(user).map(({ id }) => id),
    teams: rows.spacesOf(user.id),
  }));
  route('GET', '/spaces', (user) => ({ spaces: channelsOf(user) }));
  route('GET', '/workspaces', list);
  route('GET', '/workspaces/:id', (user, _input, { id = '' }) => details(user, id));
  route('GET', '/workspace-invites', invitations);
  // The action is simply part of the path: POST /workspaces/w1/rename calls `act` with "w1" and
  // "rename", and "create" works the same way.
  route('POST', '/workspaces/:id/:action', (user, input, { id = '', action = '' }) =>
    act(user, id, action, input),
  );

  const v2 = '/api/v2/workspaces';
  route('GET', v2, list);
  route('GET', `${v2}/:id`, (user, _input, { id = '' }) => details(user, id));
  route('GET', '/api/v2/invitations', invitations);
  // There is no id in the path yet, so the body brings the one for the new workspace.
  route('POST', v2, (user, input) => act(user, input.id ?? '', 'create', input));
  for (const [method, path, action] of [
    ['PATCH', '', 'rename'],
    ['DELETE', '', 'delete'],
    ['POST', '/ownership', 'transfer'],
    ['DELETE', '/members/:user_id', 'remove_member'],
    ['POST', '/invitations', 'invite'],
    ['DELETE', '/invitations/:invite_id', 'revoke_invite'],
    ['POST', '/invitations/:invite_id/accept', 'accept_invite'],
    ['POST', '/invitations/:invite_id/decline', 'decline_invite'],
    ['PATCH', '/channels/:channel_id', 'rename_team'],
    ['DELETE', '/channels/:channel_id', 'delete_team'],
    ['PUT', '/channels/:channel_id/members/:user_id', 'assign_team'],
    ['DELETE', '/channels/:channel_id/members/:user_id', 'remove_team_member'],
    ['POST', '/channels/:channel_id/ownership', 'transfer_team'],
    ['POST', '/channels/:channel_id/recovery', 'recover_team'],
    ['POST', '/channels/:channel_id/owner', 'appoint_team_owner'],
  ] as const) {
    // Ids from the path win over fields of the same name in the body. DELETE on /members/u2
    // becomes "remove_member" with user_id "u2", while `id` is kept apart as the workspace.
    route(method, `${v2}/:id${path}`, (user, input, { id = '', ...ids }) =>
      act(user, id, action, { ...input, ...ids }),
    );
  }
  // Both ids are called `id`: the one in the body means the channel, the one in the path the
  // workspace. Hence the new name before `act`.
  route('POST', `${v2}/:id/channels`, (user, { id: channel_id, name }, { id = '' }) =>
    act(user, id, 'create_team', { channel_id, name }),
  );
  route('PATCH', `${v2}/:id/summary-settings`, (user, operation, { id = '' }) => {
    const workspace = requireWorkspace(id, user);
    requireOwner(workspace, user);
    const changed = changeSummarySettings(
      workspace.summarySettings,
      operation,
      user.display_name ?? user.email,
    );
    // On a conflict `refuse` throws before the assignment, so the held settings stay. Otherwise
    // `publish` streams the new ones within the workspace's row.
    workspace.summarySettings = changed ?? refuse('template_conflict', 409);
    publish(workspace);
    return { summarySettings: workspace.summarySettings };
  });
  route('GET', '/api/v2/workspace-events/config', () => ({ url: server.url, publicKey: 'public' }));
  // Registered without `asUser`, so it answers without an account.
  server.on('GET', '/api/capabilities', () =>
    workspacesRoutes.speaksVersionOneOnly
      ? new Response('No such route', { status: 404 })
      : Response.json({ management: { versions: [1, 2], unversionedWorkspaceApi: true } }),
  );

  const workspacesRoutes: CloudWorkspaces = {
    feed,
    speaksVersionOneOnly: false,
    all: workspaces,
    // No route catches a refusal here: it reaches the caller as a thrown error with the code as
    // its message.
    act: (email, workspaceId, action, input = {}) => act(accounts.addUser(email), workspaceId, action, input),
  };
  return workspacesRoutes;
}
