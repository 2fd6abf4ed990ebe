import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { isDefaultChannel } from '#shared/accounts/channel-names.ts';
import type { Teamspace } from '#shared/notes/folder.ts';

type NamedSpace = Pick<Teamspace, 'name' | 'workspace_id'>;

/** What the interface calls a team space: a workspace's first channel has its name in the user's language. */
export function useChannelDisplayName(): (space: NamedSpace) => string {
  const { t } = useTranslation('sidebar');
  return useCallback((space) => (isDefaultChannel(space) ? t('workspaces.defaultChannel') : space.name), [t]);
}
