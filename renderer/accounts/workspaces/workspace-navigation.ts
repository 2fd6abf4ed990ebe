import { createContext, useContext } from 'react';
import type { ListedWorkspace } from '#bridge/contract/workspaces.ts';
import type { Teamspace } from '#shared/notes/folder.ts';

/** A workspace, as one of the signed-in accounts is in it. */
export interface WorkspaceMembership {
  accountId: string;
  workspace: ListedWorkspace;
}

/** Which team workspace the window is in, and what is known of those of the signed-in accounts. */
export interface WorkspaceNavigation {
  memberships: readonly WorkspaceMembership[];
  /** That of the current place, for the place's account. */
  activeWorkspace: WorkspaceMembership | null;
  activeChannel: Teamspace | null;
  /** A workspace that was just made is being opened, and isn't in the account's list yet. */
  awaitingWorkspace: boolean;
  /** Accounts whose workspaces have been read. */
  readyAccountIds: readonly string[];
  failedAccountIds: readonly string[];
  /** Asks the cloud, too. Never fails. */
  refresh(): Promise<void>;
  /** These lead nowhere when the user has gone elsewhere since the caller got them. */
  openWorkspace(accountId: string, workspaceId: string): void;
  /** One that was just made or joined. */
  openNewWorkspace(accountId: string, workspaceId: string): void;
  /** One that was just made, as soon as it is there. */
  openCreatedChannel(accountId: string, workspaceId: string, channelId: string): void;
}

export const WorkspaceNavigationContext = createContext<WorkspaceNavigation | null>(null);

export function useWorkspaceNavigation(): WorkspaceNavigation {
  const navigation = useContext(WorkspaceNavigationContext);
  if (!navigation) throw new Error('WorkspaceNavigationProvider is required');
  return navigation;
}
