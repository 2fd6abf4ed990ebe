import * as v from 'valibot';
import type { TeamSummarySettings } from '#shared/notes/team-summary-settings.ts';
import { accountDomain, named, operation, unchecked } from './operation.ts';

export interface WorkspaceMember {
  id: string;
  workspace_id: string;
  user_id: string;
  role: string | null;
  status: string | null;
  email: string | null;
  display_name: string | null;
  created_at: string | null;
}

/** A workspace that the account is in, with the members that take part. */
export interface ListedWorkspace {
  id: string;
  name: string | null;
  /** JSON of `TeamSummarySettings`. */
  summary_settings: string | null;
  deleted_at: string | null;
  members: WorkspaceMember[];
}

/** As the cloud has it now. */
export interface WorkspaceDetails {
  members?: { user_id: string; email: string; display_name?: string | null; role?: string }[];
  /** Not answered yet. */
  invites?: { id: string; email: string }[];
}

export interface WorkspaceInvite {
  id: string;
  workspace_id: string;
  workspaces?: { name?: string | null } | null;
  inviter_display_name?: string | null;
  inviter_email?: string | null;
  created_at: string;
}

const action = v.picklist([
  'create',
  'rename',
  'delete',
  'transfer',
  'remove_member',
  'invite',
  'revoke_invite',
  'accept_invite',
  'decline_invite',
  'create_team',
  'rename_team',
  'delete_team',
  'assign_team',
  'remove_team_member',
  'transfer_team',
  'recover_team',
  'appoint_team_owner',
]);
export type WorkspaceAction = v.InferOutput<typeof action>;

const input = v.object({
  name: v.optional(v.string()),
  locale: v.optional(v.string()),
  user_id: v.optional(v.string()),
  email: v.optional(v.string()),
  invite_id: v.optional(v.string()),
  /** The channel; `space_id` is its older name. */
  channel_id: v.optional(v.string()),
  space_id: v.optional(v.string()),
});
export type WorkspaceActionInput = v.InferOutput<typeof input>;

const templateId = named('templateId', v.string());

/** One change to the summaries that all members of a workspace or channel get. */
export const teamSummarySettingsOperation = v.variant('op', [
  v.object({
    op: v.literal('upsertTemplate'),
    /** Absent for a new one. */
    templateId: v.optional(templateId),
    name: v.string(),
    prompt: v.string(),
    makeDefault: v.boolean(),
    /** The time of the version that was edited: the cloud refuses when somebody else was faster. */
    baseUpdatedAt: v.optional(v.string()),
  }),
  v.object({ op: v.literal('deleteTemplate'), templateId }),
  v.object({ op: v.literal('setDefault'), templateId }),
  v.object({ op: v.literal('setKeywords'), keywords: v.string() }),
  v.object({ op: v.literal('inheritWorkspace') }),
]);
export type TeamSummarySettingsOperation = v.InferOutput<typeof teamSummarySettingsOperation>;

const workspaceId = named('workspaceId', v.string());
const subscriptionId = named('subscriptionId', unchecked<string>());

/** Changes are made by the cloud for everybody; failures carry its codes, such as "owner_required". */
export const workspaces = accountDomain<WorkspacesEvents>().operations({
  list: operation([]).answers<ListedWorkspace[]>(),
  details: operation([workspaceId]).answers<WorkspaceDetails>(),
  /** To the account, not answered yet. */
  invitations: operation([]).answers<WorkspaceInvite[]>(),
  /** `create` takes the id that the workspace will have. */
  action: operation([workspaceId, action, v.optional(input, {})]).answers<Record<string, unknown>>(),
  updateSummarySettings: operation([
    workspaceId,
    teamSummarySettingsOperation,
  ]).answers<TeamSummarySettings>(),
  /** Starts telling this window, under an id of its choice, about invitations and changed access. */
  watch: operation([subscriptionId]).answers<void>({ windowOnly: true }),
  unwatch: operation([subscriptionId]).answers<void>({ windowOnly: true }),
  /** The folder that `moveToPersonal` would make; null for a workspace that is gone. */
  moveFolderName: operation([workspaceId]).answers<string | null>(),
  /** All that a workspace with one member holds; `moved` counts its folders and notes at the top. */
  moveToPersonal: operation([workspaceId, v.optional(v.string())]).answers<{
    folderName: string;
    moved: number;
  }>(),
});

export interface WorkspacesEvents {
  changed: { accountId: string | null; subscriptionId: string };
}
