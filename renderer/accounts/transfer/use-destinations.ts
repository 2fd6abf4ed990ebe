import { useQuery } from '@tanstack/react-query';
import { useTranslation } from 'react-i18next';
import { api } from '#bridge/client/window.ts';
import { getAccountDataApi } from '#renderer/foundation/reads/account-data.ts';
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
  const listed = spaces.some(({ workspace_id }) => workspace_id) ? await workspaces.list() : [];
  return { accountId, email, spaces, workspaceNames: new Map(listed.map(({ id, name }) => [id, name])) };
}

async function readPlaces(): Promise<Place[]> {
  const { accounts } = await api.accounts.list();
  const places = await Promise.allSettled(
    accounts.filter(({ hasSession }) => hasSession).map(({ id, email }) => readPlace(id, email)),
  );
  // An account whose notes can't be opened takes none in either.
  const open = places.flatMap((place) => (place.status === 'fulfilled' ? [place.value] : []));
  return [...open, { accountId: null, email: null, spaces: [], workspaceNames: new Map() }];
}

/** Everywhere but in the account that the notes leave. */
export function useDestinations(from: string | null) {
  const { t } = useTranslation('sidebar');
  const nameOf = useChannelDisplayName();
  const { data, isPending, isError } = useQuery({
    queryKey: ['transferPlaces'],
    queryFn: readPlaces,
    // Who signed in since shall be among them.
    staleTime: 0,
    gcTime: 0,
    meta: { failure: 'Failed to read where notes can go:' },
  });
  const ownerOf = ({ email }: Place) => email ?? t('accounts.thisDevice');
  const source = data?.find(({ accountId }) => accountId === from);
  const destinations = data
    ?.filter((place) => place !== source)
    .flatMap((place): Destination[] => {
      const { accountId, spaces, workspaceNames } = place;
      const owner = ownerOf(place);
      const channels = spaces.map((space) => {
        const workspace =
          space.workspace_id && (workspaceNames.get(space.workspace_id) ?? space.workspace_id);
        return {
          accountId,
          spaceId: space.id,
          label: [owner, workspace, nameOf(space)].filter(Boolean).join(' · '),
        };
      });
      const personal = accountId === null ? owner : `${owner} · ${t('accounts.personalNotes')}`;
      return [{ accountId, spaceId: null, label: personal }, ...channels];
    });
  return { destinations, sourceLabel: source && ownerOf(source), isPending, isError };
}
