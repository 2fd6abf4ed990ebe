import { useQuery } from '@tanstack/react-query';
import { useAccountId } from '#renderer/foundation/reads/account-data.ts';
import { accountRead } from '#renderer/foundation/reads/reads.ts';
import { type ChatMessagePart, getToolPartName, isToolPart } from '#shared/chat/message.ts';
import { isPlainObject } from '#shared/plain-object.ts';
import { SLACK_CHANNELS_TOOL_NAME } from '../messages/tool-call.ts';

/** The name of a channel, as the same answer has listed it before. */
export function findChannelName(parts: readonly ChatMessagePart[], channelId: unknown): string | undefined {
  for (const part of parts) {
    if (!isToolPart(part) || getToolPartName(part) !== SLACK_CHANNELS_TOOL_NAME) continue;
    const { output } = part;
    if (part.state !== 'output-available' || !isPlainObject(output) || !Array.isArray(output.channels))
      continue;
    const channel = output.channels.find((one) => isPlainObject(one) && one.id === channelId);
    if (channel) return String(channel.name);
  }
  return undefined;
}

/** The names by id, asked for once in each account. A failure is tried again by the next card. */
export function useSlackChannelNames(isWanted: boolean): ReadonlyMap<string, string> {
  const accountId = useAccountId();
  const { data } = useQuery({
    ...accountRead(accountId, {
      key: ['slack channels'],
      tables: [],
      failure: 'Failed to load the channels of Slack:',
      async read({ slack }) {
        const { success, channels, error } = await slack.listChannels();
        if (!success) throw new Error(error);
        return channels;
      },
    }),
    enabled: isWanted,
  });
  return new Map(data?.map(({ id, name }) => [id, name]));
}
