/*
 * Builds the service, the sync and the watchers once and ties them to the life of the program.
 * Opening accounts starts the sync, windows reach all three through the handlers, and coming
 * online makes the sync try again. What the watchers hear leads back to the service and the sync.
 */
import { currentAccountId } from '#main/accounts/current-account.ts';
import type { Room } from '#main/foundation/room.ts';
import type { SyncServices } from '#main/sync/service/sync-services.ts';
import { type MoveNeeds, setupTeamspaceHandlers } from './operations.ts';
import { TeamspaceService } from './teamspace-service.ts';
import { WorkspaceWatchRegistry } from './watch-registry.ts';
import { WorkspaceSync } from './workspace-sync.ts';

interface TeamspacesRoom extends Room {
  /** The account's sync has connected anew: it may be in other workspaces now. */
  refreshAccess(accountId: string): Promise<void>;
}

/** Workspaces and their channels: who is in them, and what they share. */
export function teamspaces(syncServices: SyncServices, needs: MoveNeeds): TeamspacesRoom {
  const service = new TeamspaceService();
  const sync = new WorkspaceSync(service, syncServices);
  const watchers = new WorkspaceWatchRegistry({
    invitesChanged: (account) => service.invalidateWorkspaceInvites(account),
    // Nobody waits for this, so a failure is swallowed here; it would otherwise be an unhandled
    // rejection.
    accessChanged: (accountId) => void sync.refreshAccess(accountId).catch(() => {}),
  });
  return {
    name: 'teamspaces',
    // Here the caller gets the promise, and with it any failure.
    refreshAccess: (accountId) => sync.refreshAccess(accountId),
    open: ({ accounts }) => sync.start(accounts),
    operations: () => setupTeamspaceHandlers(service, sync, watchers, needs),
    finishLeftWork: [
      () => {
        // Read when the work runs, not when the room is built: by then another account may be
        // signed in, or none.
        const accountId = currentAccountId();
        if (accountId !== null) void sync.join(accountId);
      },
    ],
    services: [
      {
        name: 'teamspaces',
        moment: 'withWindow',
        start: ({ desktop }) => desktop.system.onOnlineChanged((isOnline) => void (isOnline && sync.retry())),
      },
    ],
    cleanUps: {
      sync() {
        // The watchers go first, because their signals call into the sync.
        watchers.stop();
        sync.stop();
      },
    },
  };
}
