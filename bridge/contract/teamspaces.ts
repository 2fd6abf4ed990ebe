import * as v from 'valibot';
import type { Teamspace } from '#shared/notes/folder.ts';
import type { TeamSummarySettings } from '#shared/notes/team-summary-settings.ts';
import { accountDomain, named, operation } from './operation.ts';
import { teamSummarySettingsOperation } from './workspaces.ts';

const spaceId = named('spaceId', v.string());
const userId = named('userId', v.string());
/** Null is the personal space. */
const target = v.nullable(spaceId);

/** Channels. Changes are made by the cloud for everybody in them; failures carry its codes, such as "owner_required". */
export const teamspaces = accountDomain().operations({
  list: operation([]).answers<Teamspace[]>(),
  /** One without a workspace, as they were before there were any. */
  create: operation([named('name', v.string())]).answers<Record<string, unknown>>(),
  rename: operation([spaceId, named('name', v.string())]).answers<void>(),
  delete: operation([spaceId]).answers<void>(),
  updateSummarySettings: operation([spaceId, teamSummarySettingsOperation]).answers<TeamSummarySettings>(),
  /** By an owner, or the member itself, who then leaves. */
  removeMember: operation([spaceId, userId]).answers<void>(),
  transferOwnership: operation([spaceId, userId]).answers<void>(),
  /** The invitations are those of a channel without a workspace. */
  invite: operation([spaceId, named('email', v.string())]).answers<Record<string, unknown>>(),
  revokeInvite: operation([spaceId, named('inviteId', v.string())]).answers<void>(),
  invitations: operation([spaceId]).answers<{ id: string; invitee_email: string }[]>(),
  /** Lets the team spaces of the account come to this device, if it is in any; answers whether they do. */
  ensureSync: operation([]).answers<boolean>(),
  moveNote: operation([named('noteId', v.string()), target]).answers<void>(),
  /** With all that is in it. */
  moveFolder: operation([named('folderId', v.string()), target]).answers<void>(),
});
