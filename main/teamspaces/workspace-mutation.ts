/*
 * Translates a workspace action into the method, path and body of a cloud request, without sending
 * it. The second version of the cloud addresses workspaces, channels and invitations as resources,
 * so each action has its own shape there; the first takes a POST to a route named after the
 * action.
 */
import type { WorkspaceAction, WorkspaceActionInput } from '#bridge/contract/workspaces.ts';

export interface CloudRequest {
  readonly method: string;
  readonly path: string;
  readonly body: Readonly<Record<string, unknown>>;
}

/** An id as one segment of a path, whatever is in it. */
function segment(id: string | undefined): string {
  // An empty id would leave a path that names something else, such as the whole list of members
  // instead of one of them.
  if (!id) throw new Error('invalid_workspace_request');
  return encodeURIComponent(id);
}

/** How the second version of the cloud's workspaces wants to hear of a change. */
export function workspaceMutation(
  workspaceId: string,
  action: WorkspaceAction,
  input: WorkspaceActionInput,
): CloudRequest {
  const workspace = `/api/v2/workspaces/${segment(workspaceId)}`;
  // Callers may use either name for the channel; channel_id wins when both are given.
  const channelId = input.channel_id ?? input.space_id;
  const { name, locale, email, user_id } = input;
  // Built only when a case calls it, since segment throws on a missing id and a rename, for one,
  // has no channel.
  const channel = () => `${workspace}/channels/${segment(channelId)}`;
  const invitation = () => `${workspace}/invitations/${segment(input.invite_id)}`;
  switch (action) {
    case 'create':
      // In a body the id stays as it is: 'lab/1' here, but 'lab%2F1' in a path.
      return { method: 'POST', path: '/api/v2/workspaces', body: { id: workspaceId, name, locale } };
    case 'rename':
      return { method: 'PATCH', path: workspace, body: { name } };
    case 'delete':
      return { method: 'DELETE', path: workspace, body: {} };
    case 'transfer':
      return { method: 'POST', path: `${workspace}/ownership`, body: { user_id } };
    case 'remove_member':
      return { method: 'DELETE', path: `${workspace}/members/${segment(user_id)}`, body: {} };
    case 'invite':
      return { method: 'POST', path: `${workspace}/invitations`, body: { email, locale } };
    case 'revoke_invite':
      return { method: 'DELETE', path: invitation(), body: {} };
    case 'accept_invite':
      return { method: 'POST', path: `${invitation()}/accept`, body: {} };
    case 'decline_invite':
      return { method: 'POST', path: `${invitation()}/decline`, body: {} };
    case 'create_team':
      return { method: 'POST', path: `${workspace}/channels`, body: { id: channelId, name } };
    case 'rename_team':
      return { method: 'PATCH', path: channel(), body: { name } };
    case 'delete_team':
      return { method: 'DELETE', path: channel(), body: {} };
    case 'assign_team':
      return { method: 'PUT', path: `${channel()}/members/${segment(user_id)}`, body: {} };
    case 'remove_team_member':
      return { method: 'DELETE', path: `${channel()}/members/${segment(user_id)}`, body: {} };
    case 'transfer_team':
      return { method: 'POST', path: `${channel()}/ownership`, body: { user_id } };
    case 'recover_team':
      return { method: 'POST', path: `${channel()}/recovery`, body: { user_id } };
    case 'appoint_team_owner':
      return { method: 'POST', path: `${channel()}/owner`, body: { user_id } };
    default:
      throw new Error('invalid_workspace_action');
  }
}

/** The first version has one route for each action, and calls a channel a space. */
export function unversionedMutation(
  workspaceId: string,
  action: WorkspaceAction,
  { channel_id, ...input }: WorkspaceActionInput,
): CloudRequest {
  // Assigning user u to channel papers in 'lab/1' becomes a POST to
  // /workspaces/lab%2F1/assign_team with user_id u and space_id papers. Without a channel_id, a
  // space_id in the input is kept.
  return {
    method: 'POST',
    path: `/workspaces/${encodeURIComponent(workspaceId)}/${encodeURIComponent(action)}`,
    body: { ...input, ...(channel_id !== undefined && { space_id: channel_id }) },
  };
}
