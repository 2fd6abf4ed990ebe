/** The cloud gives each workspace one, named in the language of whoever made it. */
const DEFAULT_CHANNEL_NAMES = ['General', '일반'];

export const isDefaultChannel = (channel: { name: string | null; workspace_id: string | null }): boolean =>
  channel.workspace_id !== null && DEFAULT_CHANNEL_NAMES.includes(channel.name ?? '');
