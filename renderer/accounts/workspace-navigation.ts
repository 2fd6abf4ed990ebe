import { createContext, useContext } from 'react';
import type { Teamspace } from '#shared/notes/folder.ts';

export interface WorkspaceMembership {
  accountId: string;
  workspace: { id: string; name: string };
}

/** Which team workspace the window is in, and what is known of those of the signed-in accounts. */
export interface WorkspaceNavigation {
  /** That of the current place, for the place's account. */
  activeWorkspace: WorkspaceMembership | null;
  activeChannel: Teamspace | null;
  /** A workspace that was just made is being opened, and isn't in the account's list yet. */
  awaitingWorkspace: boolean;
  /** Accounts whose workspaces have been read. */
  readyAccountIds: readonly string[];
  failedAccountIds: readonly string[];
  refresh(): Promise<void>;
}

/** No account can be signed in yet, so nobody is in a workspace. */
const NO_WORKSPACES: WorkspaceNavigation = {
  activeWorkspace: null,
  activeChannel: null,
  awaitingWorkspace: false,
  readyAccountIds: [],
  failedAccountIds: [],
  refresh: async () => {},
};

export const WorkspaceNavigationContext = createContext(NO_WORKSPACES);

export const useWorkspaceNavigation = () => useContext(WorkspaceNavigationContext);
