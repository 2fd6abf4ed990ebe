/*
 * Gives the window's workspace state, and the ways to change it, to its children through a
 * context. useWorkspaceLists reads the workspaces of the signed-in accounts, useActiveChannel
 * finds the channel from the place, and the two together yield the active workspace. The ways lead
 * to a place of section 'workspace', which useFirstChannel replaces with a channel once one is
 * known. An expected arrival carries the wish for a new workspace or channel between them; it is
 * set before navigating and cleared on getting there.
 */
import { useQueries } from '@tanstack/react-query';
import { type ReactNode, useCallback, useEffect, useMemo, useRef } from 'react';
import type { NavigationLocation } from '#renderer/foundation/navigation/location.ts';
import { useNavigation } from '#renderer/foundation/navigation/navigation-provider.tsx';
import { getAccountDataApi, useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { joinedChannels } from '#renderer/notes/channels.ts';
import { useNotePart } from '#renderer/notes/note-provider.tsx';
import { useSidebarPart } from '#renderer/notes/sidebar-provider.tsx';
import { channelOfPlace } from './active-channel.ts';
import { type Arrival, expectArrival, lastChannel, rememberLastChannel, useArrival } from './arrival.ts';
import {
  type WorkspaceMembership,
  type WorkspaceNavigation,
  WorkspaceNavigationContext,
} from './workspace-navigation.ts';
import {
  readWorkspacesAgain,
  useAfterFirstNotes,
  useSignedInAccounts,
  workspacesRead,
} from './workspaces-read.ts';

/** Knows the workspaces of all signed-in accounts and the one that the window is in, and leads to others. */
export function WorkspaceNavigationProvider({ children }: { children: ReactNode }) {
  const { currentLocation: place } = useNavigation();
  const accountId = useAccountId() ?? null;
  const lists = useWorkspaceLists(accountId);
  const { memberships } = lists;
  const activeChannel = useActiveChannel(place, accountId);
  const arrival = useArrival();

  // These two places name their workspace themselves; elsewhere it follows from the active
  // channel.
  const workspaceId =
    place.section === 'workspace' || place.section === 'chat'
      ? place.workspaceId
      : (activeChannel?.workspace_id ?? undefined);
  // Both ids must match, as two signed-in accounts can be in the same workspace.
  const activeWorkspace = useMemo(
    () => memberships.find((one) => one.accountId === accountId && one.workspace.id === workspaceId) ?? null,
    [memberships, accountId, workspaceId],
  );
  // Without an arrival the left sides are undefined, while accountId is a string or null, so this
  // is false also when nobody is signed in.
  const isArriving = arrival?.accountId === accountId && arrival?.workspaceId === workspaceId;
  const awaitingWorkspace = place.section === 'workspace' && isArriving;
  useFirstChannel(place, accountId, isArriving ? arrival : null);

  const channelId = activeChannel?.id;
  const ownWorkspaceId = activeChannel?.workspace_id;
  // Depends on the ids and not on activeChannel, so a new object for the same channel doesn't
  // store it again.
  useEffect(() => {
    if (accountId && ownWorkspaceId && channelId) rememberLastChannel(accountId, ownWorkspaceId, channelId);
  }, [accountId, ownWorkspaceId, channelId]);

  const ways = useWays();
  const navigation = useMemo<WorkspaceNavigation>(
    () => ({ ...lists, ...ways, activeWorkspace, activeChannel, awaitingWorkspace }),
    [lists, ways, activeWorkspace, activeChannel, awaitingWorkspace],
  );
  return (
    <WorkspaceNavigationContext.Provider value={navigation}>{children}</WorkspaceNavigationContext.Provider>
  );
}

type Lists = Pick<WorkspaceNavigation, 'memberships' | 'readyAccountIds' | 'failedAccountIds' | 'refresh'>;

function useWorkspaceLists(shownAccountId: string | null): Lists {
  const accounts = useSignedInAccounts();
  const areOthersWanted = useAfterFirstNotes();
  // The shown account is read at once, the others when areOthersWanted turns true. combine keeps
  // data and isError alone and stays the same function, so that other news of a query doesn't
  // rebuild the lists below.
  const found = useQueries({
    queries: accounts.map(({ id }) => ({
      ...workspacesRead(id),
      enabled: areOthersWanted || id === shownAccountId,
    })),
    combine: useCallback(
      (results: { data: WorkspaceMembership['workspace'][] | undefined; isError: boolean }[]) =>
        results.map(({ data, isError }) => ({ data, isError })),
      [],
    ),
  });
  return useMemo(() => {
    const idsOf = (isMeant: (result: (typeof found)[number]) => boolean) =>
      accounts.flatMap(({ id }, index) => (found[index] && isMeant(found[index]) ? [id] : []));
    // A failed account is among the ready ones too: ready means that there is data or an error to
    // go by. One whose query hasn't answered is in neither list.
    return {
      memberships: accounts.flatMap(({ id: accountId }, index) =>
        (found[index]?.data ?? []).map((workspace) => ({ accountId, workspace })),
      ),
      readyAccountIds: idsOf(({ data, isError }) => data !== undefined || isError),
      failedAccountIds: idsOf(({ isError }) => isError),
      async refresh() {
        // allSettled, so one account that fails doesn't keep the others from being read
        // afterwards.
        const ids = accounts.map(({ id }) => id);
        // One whose team spaces didn't come the last time is tried again.
        await Promise.allSettled(ids.map((id) => getAccountDataApi(id).teamspaces.ensureSync()));
        await readWorkspacesAgain(ids);
      },
    };
  }, [accounts, found]);
}

function useActiveChannel(place: NavigationLocation, accountId: string | null) {
  const trees = useSidebarPart(({ teamspaceTrees }) => teamspaceTrees);
  const selectedNote = useNotePart((note) => note.selectedNote);
  const last = useRef<string | null>(null);
  return useMemo(() => {
    if (accountId === null) return null;
    const channelId = channelOfPlace(place, trees, selectedNote);
    // Between two notes of a channel its sidebar stays.
    if (channelId !== undefined) last.current = channelId;
    // Looked up anew in trees, so a channel that is gone from them gives null even if its id is
    // still remembered.
    return trees.find(({ space }) => space.id === last.current)?.space ?? null;
  }, [place, accountId, trees, selectedNote]);
}

/** A workspace is no place of its own: it opens with the channel that was open last, or with its first. */
function useFirstChannel(place: NavigationLocation, accountId: string | null, arrival: Arrival | null): void {
  const { replace } = useNavigation();
  const trees = useSidebarPart(({ teamspaceTrees }) => teamspaceTrees);
  useEffect(() => {
    if (place.section !== 'workspace' || accountId === null) return;
    const { workspaceId } = place;
    const channels = joinedChannels({ accountId, workspaceId }, trees).map(({ space }) => space.id);
    // With channels a and b and b open last, b opens; if the last one is gone, a does. An arrival
    // for channel c opens nothing until c is in trees, whose change runs this effect again.
    const wanted = arrival?.channelId ?? lastChannel(accountId, workspaceId);
    const known = channels.find((id) => id === wanted);
    const spaceId = arrival?.channelId ? known : (known ?? channels[0]);
    if (!spaceId) return;
    // Cleared only now that the channel is found; earlier, the wait for it would be forgotten.
    if (arrival) expectArrival(null);
    replace({ section: 'teamspace', accountId, spaceId, folderPathIds: [] });
  }, [place, accountId, trees, arrival, replace]);
}

type Ways = Pick<WorkspaceNavigation, 'openWorkspace' | 'openNewWorkspace' | 'openCreatedChannel'>;

function useWays(): Ways {
  const { currentLocation: place, navigate } = useNavigation();
  const latestPlace = useRef(place);
  // Set at each render, while the ways below keep the place they were made for. A caller that
  // holds openWorkspace across an await thus leads nowhere if the place has changed since.
  latestPlace.current = place;
  return useMemo(() => {
    const open = (accountId: string, workspaceId: string, arrival: Arrival | null) => {
      // What was asked for takes its time, and the user may have gone on meanwhile.
      if (latestPlace.current !== place) return;
      // null clears an older arrival, so a plain opening doesn't wait for a channel asked for
      // before.
      expectArrival(arrival);
      navigate({ section: 'workspace', accountId, workspaceId });
    };
    return {
      openWorkspace: (accountId, workspaceId) => open(accountId, workspaceId, null),
      openNewWorkspace: (accountId, workspaceId) => open(accountId, workspaceId, { accountId, workspaceId }),
      openCreatedChannel: (accountId, workspaceId, channelId) =>
        open(accountId, workspaceId, { accountId, workspaceId, channelId }),
    };
  }, [place, navigate]);
}
