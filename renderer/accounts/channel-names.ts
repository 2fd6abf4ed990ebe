import type { Teamspace } from '#shared/notes/folder.ts';

const nameOfChannel = (space: Pick<Teamspace, 'name'>) => space.name;

/** What the interface calls a team space. */
export function useChannelDisplayName(): (space: Pick<Teamspace, 'name'>) => string {
  return nameOfChannel;
}
