/*
 * Answers what windows ask about workspaces and their channels, by way of the cloud service, the
 * sync, the watchers and the local store. Changes to membership go to the cloud first, and the
 * sync follows. Moves of notes happen in the local store: `moveActor` must allow them, pictures
 * are marked if the notes become personal, and only then are the notes moved. Without an account,
 * the lists of workspaces and invitations are empty instead of failing.
 */
import type { WorkspaceInvite } from '#bridge/contract/workspaces.ts';
import { createDomainHandlers, type DomainHandlers } from '#bridge/server/registry.ts';
import { currentAccountId } from '#main/accounts/current-account.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { getDataStore } from '#main/database/store/swappable-data-store.ts';
import { markPicturesOfOthers } from '#main/documents/pictures-of-others.ts';
import { DatabaseService } from '#main/notes/database-service.ts';
import { hasCode } from '#shared/coded-error.ts';
import { listChannelNotes } from './channel-notes.ts';
import { moveWorkspaceToPersonal, workspaceMoveFolderName } from './move-to-personal.ts';
import type { TeamspaceService } from './teamspace-service.ts';
import type { WorkspaceWatchRegistry } from './watch-registry.ts';
import type { WorkspaceSync } from './workspace-sync.ts';
import { listWorkspaces } from './workspaces-repository.ts';

export interface MoveNeeds {
  /** Whose notes a recording runs into; undefined while none does. */
  recordingAccount(): string | null | undefined;
  isRecordingActive(): boolean;
  /** Work goes on of which nobody knows yet which notes it is about. */
  isBackgroundMoveBlocked(): boolean;
}

export function setupTeamspaceHandlers(
  service: TeamspaceService,
  sync: WorkspaceSync,
  watchers: WorkspaceWatchRegistry,
  needs: MoveNeeds,
): void {
  // Looked up at each call, because the account whose work is running may be another one each
  // time.
  const store = () => getAccountOperationContext()?.dataStore ?? getDataStore();
  const { teamspaces } = DatabaseService.getInstance();

  /** Who moves notes, as long as nothing is going on that would lose them on the way. */
  const moveActor = (): string | null => {
    const context = getAccountOperationContext();
    // Without a context it is unknown whose notes these are. That must not pass for null, which is
    // a valid answer below.
    if (!context) throw new Error('move_account_context_required');
    const { accountId, auth } = context;
    // Work begun for an account may go on after somebody else has signed in; it must not move
    // notes in that one's name. A null account needs no sign-in.
    if (accountId !== null && auth?.getCurrentUserId() !== accountId) {
      throw new Error('move_account_authentication_mismatch');
    }
    // Null is a known answer, undefined isn't. A recording whose account is known doesn't hold up
    // the move here.
    const isUnknownRecording = needs.isRecordingActive() && needs.recordingAccount() === undefined;
    if (isUnknownRecording || needs.isBackgroundMoveBlocked()) throw new Error('move_background_work_active');
    return accountId;
  };

  const workspaceHandlers: DomainHandlers<'workspaces'> = {
    async list() {
      const accountId = currentAccountId();
      return accountId === null ? [] : listWorkspaces(store(), accountId);
    },
    details: (_caller, workspaceId) => service.workspaceDetails(workspaceId),
    async invitations() {
      if (currentAccountId() === null) return [];
      const { invites } = await service.listWorkspaceInvites();
      return (invites ?? []) as WorkspaceInvite[];
    },
    async action(_caller, workspaceId, action, input = {}) {
      // If the cloud refuses, this throws and the sync isn't touched.
      const reply = await service.workspaceAction(workspaceId, action, input);
      // The cloud has done it, whatever comes of this.
      await sync.activate().catch((error) => console.error('[Teamspaces] sync activation failed:', error));
      return reply;
    },
    updateSummarySettings: (_caller, ...change) => service.updateWorkspaceSummarySettings(...change),
    watch: ({ sender }, subscriptionId) => watchers.watch(sender, subscriptionId),
    unwatch: ({ sender }, subscriptionId) => watchers.unwatch(sender, subscriptionId),
    moveFolderName: (_caller, workspaceId) => workspaceMoveFolderName(store(), workspaceId),
    async moveToPersonal(_caller, workspaceId, defaultChannel) {
      // Comes first, so that a move that isn't allowed leaves no pictures marked.
      const actor = moveActor();
      // The notes are found by their channel, so they must be listed before the move takes them
      // out of it.
      await markPicturesOfOthers(await listChannelNotes(store(), { workspaceId }));
      return moveWorkspaceToPersonal(store(), workspaceId, actor, defaultChannel);
    },
  };
  createDomainHandlers('workspaces', workspaceHandlers, {
    // A window still lets go of an account that has just been signed out.
    isExpectedError: (error) => hasCode(error, 'account_store_unavailable'),
  });

  // For changes to a channel that may alter what the account itself can see. A refusal by the
  // cloud reaches the window; a failed refresh afterwards doesn't, as the change has been made.
  const change = async (...action: Parameters<TeamspaceService['teamAction']>) => {
    await service.teamAction(...action);
    const accountId = currentAccountId();
    if (accountId !== null) await sync.refreshAccess(accountId).catch(() => {});
  };
  createDomainHandlers('teamspaces', {
    list: () => teamspaces.listTeamspaces(),
    async create(_caller, name) {
      const space = await service.createSpace(name);
      // A failure is only logged: the space exists by now, and an error would invite the window to
      // create it again.
      await sync.activate().catch((error) => console.error('[Teamspaces] sync activation failed:', error));
      return space;
    },
    rename: (_caller, spaceId, name) => change(spaceId, 'rename_team', { name }),
    delete: (_caller, spaceId) => change(spaceId, 'delete_team', {}),
    updateSummarySettings: (_caller, ...settings) => service.updateSummarySettings(...settings),
    removeMember: (_caller, spaceId, user_id) => change(spaceId, 'remove_team_member', { user_id }),
    transferOwnership: (_caller, spaceId, user_id) => change(spaceId, 'transfer_team', { user_id }),
    invite: (_caller, ...invitation) => service.invite(...invitation),
    revokeInvite: (_caller, ...invitation) => service.revokeInvite(...invitation),
    invitations: (_caller, spaceId) => service.listSpaceInvites(spaceId),
    // False without an account, and the sync isn't asked then.
    ensureSync: async () => currentAccountId() !== null && sync.ensure(),
    async moveNote(_caller, noteId, spaceId) {
      const actor = moveActor();
      // Null means the personal space. A move into another channel marks no pictures.
      if (spaceId === null) await markPicturesOfOthers(await listChannelNotes(store(), { noteId }));
      await teamspaces.moveNoteToSpace(noteId, spaceId, actor);
    },
    async moveFolder(_caller, folderId, spaceId) {
      const actor = moveActor();
      // Covers the notes in the folders below as well, which move along.
      if (spaceId === null) await markPicturesOfOthers(await listChannelNotes(store(), { folderId }));
      await teamspaces.moveFolderToSpace(folderId, spaceId, actor);
    },
  });
}
