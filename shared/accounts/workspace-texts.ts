import type { TextLookup } from '../texts/text-lookup.ts';

export interface WorkspaceInvitation {
  workspaces?: { name?: string | null } | null;
  inviter_display_name?: string | null;
  inviter_email?: string | null;
}

export function inviteTitle(t: TextLookup, invitation: WorkspaceInvitation): string {
  const workspace = invitation.workspaces?.name || t('workspaces.title');
  const inviter = invitation.inviter_display_name || invitation.inviter_email;
  return inviter
    ? t('workspaces.invitedYou', { inviter, workspace })
    : t('workspaces.invitedYouNoInviter', { workspace });
}

/** Where a note or folder can be moved: a personal space, or a channel with the workspace it belongs to. */
export type MoveTarget = { email: string | null } & (
  | { channel?: undefined }
  | { channel: string; workspace?: string | undefined }
);

export function moveTargetLabel(target: MoveTarget, t: TextLookup): string {
  const owner = target.email ?? t('accounts.thisDevice');
  if (target.channel === undefined) return `${owner} · ${t('accounts.personalNotes')}`;
  return [owner, target.workspace, target.channel].filter(Boolean).join(' · ');
}

/** A move to another account as its dialog sees it. */
export interface TransferProgress {
  state: string;
  cancellationRequested: boolean;
  keptCopies: boolean;
}

export function transferStatusText(
  { state, cancellationRequested, keptCopies }: TransferProgress,
  t: TextLookup,
): string {
  if (state === 'cancelled') return t(keptCopies ? 'transfer.cancelledKeepingCopies' : 'transfer.cancelled');
  if (cancellationRequested) return t('transfer.cancelling');
  // What is ready goes on by itself.
  return t(state === 'completed' ? 'transfer.completed' : 'transfer.waiting');
}

/** The main button: it starts the move, and goes on with one that was interrupted. */
export function transferButtonText(
  { busy, started }: { busy: boolean; started: boolean },
  t: TextLookup,
): string {
  if (busy) return t('transfer.working');
  return t(started ? 'transfer.retry' : 'transfer.move');
}

/** An owner deletes a channel, and everyone else leaves it. */
export function channelRemovalTexts(isOwner: boolean, name: string, t: TextLookup) {
  return isOwner
    ? {
        action: t('delete'),
        title: t('teamspaceDeleteConfirmTitle', { name }),
        description: t('teamspaceDeleteConfirmDescription'),
        confirm: t('delete'),
      }
    : {
        action: t('teamspaceLeave'),
        title: t('teamspaceLeaveConfirmTitle', { name }),
        description: t('teamspaceLeaveConfirmDescription'),
        confirm: t('teamspaceLeaveConfirmAction'),
      };
}
