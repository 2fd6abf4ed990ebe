import type { TextLookup } from '../texts/text-lookup.ts';

/** Codes that stand somewhere in a failure's message, tried in order, each with its text. */
type CodeKeys = readonly (readonly [code: string, key: string])[];

function textOfCode(message: string, codes: CodeKeys, otherwise: string, t: TextLookup): string {
  return t(codes.find(([code]) => message.includes(code))?.[1] ?? otherwise);
}

const MOVE_CODES: CodeKeys = [
  ['move_contains_locked_notes', 'teamspaceMoveLockedError'],
  ['move_shared_attachment_requires_copy', 'teamspaceMoveSharedAttachmentError'],
  ['move_background_work_active', 'teamspaceMoveBackgroundWorkError'],
  ['move_contains_others_content', 'moveContainsOthersContent'],
];

/** Why a note or folder stayed where it was instead of going to another space. */
export function spaceMoveErrorText(message: string, t: TextLookup): string {
  return textOfCode(message, MOVE_CODES, 'teamspaceMoveError', t);
}

const WORKSPACE_MOVE_CODES: CodeKeys = [['move_contains_others_content', 'moveContainsOthersContent']];

export function workspaceMoveErrorText(message: string, t: TextLookup): string {
  return textOfCode(message, WORKSPACE_MOVE_CODES, 'workspaceMoveFailed', t);
}

// A missing invitation stands before everything else that is missing.
const TEAMSPACE_CODES: CodeKeys = [
  ['workspace_update_required', 'workspaceUpdateRequiredError'],
  ['owner_cannot_leave', 'teamspaceOwnerCannotLeaveError'],
  ['owner_required', 'teamspaceOwnerRequiredError'],
  ['already_member', 'teamspaceInviteAlreadyMemberError'],
  ['invite_mismatch', 'teamspaceInviteMismatchError'],
  ['invite_not_found', 'teamspaceInviteNotFoundError'],
  ['not_member', 'teamspaceTransferNotMemberError'],
  ['member_required', 'teamspaceNotFoundError'],
  ['not_found', 'teamspaceNotFoundError'],
];

/** Why a change to a channel, a workspace or its members was refused. */
export function teamspaceErrorText(message: string, t: TextLookup): string {
  return textOfCode(message, TEAMSPACE_CODES, 'teamspaceActionError', t);
}
