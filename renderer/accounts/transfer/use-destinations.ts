/*
 * Collects the places a note or folder can move to and gives each a label. All signed-in accounts
 * are read side by side, with the device added as one more place; the hook then takes out the
 * source and spreads each other place into its personal notes and its channels. Labels are made at
 * render, not in the query, so they follow the language.
 */
import { useQuery } from '@tanstack/react-query';
import { api } from '#bridge/client/window.ts';
import { useTextLookup } from '#renderer/foundation/language/use-text-lookup.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
import { moveTargetLabel } from '#shared/accounts/workspace-texts.ts';
import type { Teamspace } from '#shared/notes/folder.ts';
import { useChannelDisplayName } from '../channel-names.ts';

export interface Destination {
  readonly accountId: string | null;
  /** Null: among the personal notes. */
  readonly spaceId: string | null;
  readonly label: string;
}

interface Place {
  /** Null is the device. */
  readonly accountId: string | null;
  readonly email: string | null;
  readonly spaces: readonly Teamspace[];
  readonly workspaceNames: ReadonlyMap<string, string | null>;
}

async function readPlace(accountId: string, email: string): Promise<Place> {
  const { teamspaces, workspaces } = getAccountDataApi(accountId);
  const spaces = await teamspaces.list();
  // Names of workspaces are needed only for channels that belong to one, so the second call is
  // skipped when no space does.
  const listed = spaces.some(({ workspace_id }) => workspace_id) ? await workspaces.list() : [];
  return { accountId, email, spaces, workspaceNames: new Map(listed.map(({ id, name }) => [id, name])) };
}

async function readPlaces(): Promise<Place[]> {
  const { accounts } = await api.accounts.list();
  // One account that fails must not take the others with it. The query as a whole therefore fails
  // only when the list of accounts can't be read.
  const places = await Promise.allSettled(
    accounts.filter(({ hasSession }) => hasSession).map(({ id, email }) => readPlace(id, email)),
  );
  // An account whose notes can't be opened takes none in either.
  const open = places.flatMap((place) => (place.status === 'fulfilled' ? [place.value] : []));
  // The device is there even when no account could be read.
  return [...open, { accountId: null, email: null, spaces: [], workspaceNames: new Map() }];
}

/** Everywhere but in the account that the notes leave. */
export function useDestinations(from: string | null) {
  const lookup = useTextLookup('sidebar');
  const nameOf = useChannelDisplayName();
  const { data, isPending, isError } = useQuery({
    queryKey: ['transferPlaces'],
    queryFn: readPlaces,
    // Who signed in since shall be among them.
    staleTime: 0,
    gcTime: 0,
    meta: { failure: 'Failed to read where notes can go:' },
  });
  // Null equals null, so notes on the device find the device's entry.
  const source = data?.find(({ accountId }) => accountId === from);
  // With accounts A and B and a move out of A, B and the device remain. If the source isn't among
  // the places, nothing is taken out.
  const destinations = data
    ?.filter((place) => place !== source)
    .flatMap(({ accountId, email, spaces, workspaceNames }): Destination[] => {
      const channels = spaces.map((space) => {
        // A workspace with no known name goes by its id, so its channels can still be told apart.
        const workspace = space.workspace_id
          ? (workspaceNames.get(space.workspace_id) ?? space.workspace_id)
          : undefined;
        const label = moveTargetLabel({ email, channel: nameOf(space), workspace }, lookup);
        return { accountId, spaceId: space.id, label };
      });
      return [{ accountId, spaceId: null, label: moveTargetLabel({ email }, lookup) }, ...channels];
    });
  // Both stay undefined until the places are read; the label also does when the source's account
  // isn't among them.
  return {
    destinations,
    sourceLabel: source && (source.email ?? lookup('accounts.thisDevice')),
    isPending,
    isError,
  };
}
