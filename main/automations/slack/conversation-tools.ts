/*
 * Builds the Slack tools that list, make, join and leave conversations, and that read or add
 * reactions. Each entry pairs a valibot input with a `run`, which makes one Web API call through
 * the `SlackApi` it is handed and cuts the reply down to a few fields. The two listing tools
 * differ only in the method they name: both go through `conversationsPage`. No `run` catches
 * anything, so a refusal by Slack reaches the caller as the error that `SlackApi` throws. Nothing
 * is kept between calls, so paging works only if the caller hands `next_cursor` back as `cursor`.
 */
import * as v from 'valibot';
import type { SlackApi, SlackData } from './api.ts';
import { userIds } from './people-tools.ts';
import {
  channelId,
  cursor,
  idOf,
  limit,
  messageTs,
  nextCursor,
  optionalText,
  recordOf,
  recordsOf,
  type SlackTool,
  slackTool,
  text,
  textOf,
  trimmed,
  wantedName,
} from './tool.ts';

/**
 * Optional fields appear only when they say something: `is_member` also as false, `is_archived`
 * only as true.
 */
function conversationOut(one: SlackData) {
  // The first match wins, so the order matters: a group message flagged both `is_mpim` and
  // `is_private` has to come out as `mpim`, not as `private_channel`. Private channels need a case
  // of their own because their flag is `is_private`. No match means a public channel.
  const type = ['im', 'mpim', 'private_channel'].find((kind) =>
    kind === 'private_channel' ? one.is_private : one[`is_${kind}`],
  );
  return {
    id: one.id,
    name: idOf(one.name),
    type: type ?? 'public_channel',
    ...(one.user !== undefined && { user: one.user }),
    ...(one.is_member !== undefined && { is_member: one.is_member }),
    ...(one.is_archived === true && { is_archived: true }),
  };
}

/**
 * Direct messages are listed only when `types` asks for them. An empty `types` is refused rather
 * than treated as absent.
 */
const pageInput = v.object({
  types: v.optional(
    v.pipe(v.array(v.picklist(['public_channel', 'private_channel', 'mpim', 'im'])), v.minLength(1)),
    ['public_channel', 'private_channel'],
  ),
  name_prefix: optionalText(
    'Only names that begin with it. A page may then be empty and still have a next one.',
  ),
  limit: limit(200, 999),
  cursor,
});

async function conversationsPage(
  slack: SlackApi,
  method: string,
  { types, name_prefix, ...page }: v.InferOutput<typeof pageInput>,
) {
  // `name_prefix` is taken out of `page` because the filter below runs here, not at Slack. What is
  // left goes along as it is, and `get` drops the undefined fields.
  const reply = await slack.get(method, { types: types.join(','), ...page });
  // Only the channel names are lowercased below, so `wantedName` has to return a lowercase prefix:
  // a capital in it could match nothing.
  const prefix = wantedName(name_prefix ?? '', '#');
  const channels = recordsOf(reply.channels).filter(({ name }) =>
    textOf(name).toLowerCase().startsWith(prefix),
  );
  // The cursor belongs to Slack's page, not to the filtered one. If 200 channels arrive and none
  // has the prefix, `channels` is empty but the cursor still leads on.
  return { channels: channels.map(conversationOut), next_cursor: nextCursor(reply) };
}

/**
 * Takes off one colon at each end, as people type emojis: `:thumbsup:` becomes `thumbsup`. Colons
 * inside stay, so `:wave::skin-tone-2:` becomes `wave::skin-tone-2`.
 */
const emojiName = (emoji: string) => emoji.replace(/^:|:$/g, '');

export const CONVERSATION_TOOLS: readonly SlackTool[] = [
  slackTool({
    name: 'slack_list_user_channels',
    description:
      'Lists the conversations that the connected person is in, archived ones too, with their ids.',
    scope: 'channels:read',
    input: pageInput,
    run: (slack, args) => conversationsPage(slack, 'users.conversations', args),
  }),
  slackTool({
    name: 'slack_list_user_conversations',
    description:
      'Lists all conversations that the connected person can see, public channels not joined too, to find real IDs.',
    scope: 'channels:read',
    input: pageInput,
    // Joined and other channels come mixed here; `is_member` in the output tells them apart where
    // Slack sends it.
    run: (slack, args) => conversationsPage(slack, 'conversations.list', args),
  }),
  slackTool({
    name: 'slack_list_channel_members',
    description:
      'Lists the user ids of those in a channel that the connected person sees. Not for direct messages.',
    scope: 'channels:read',
    input: v.object({ channel_id: channelId, limit: limit(200, 999), cursor }),
    async run(slack, { channel_id, ...page }) {
      const reply = await slack.get('conversations.members', { channel: channel_id, ...page });
      return { members: reply.members ?? [], next_cursor: nextCursor(reply) };
    },
  }),
  slackTool({
    name: 'slack_create_conversation',
    description:
      'As the connected person, makes a channel by name, or opens a direct message by user_ids from slack_search_users: with 1 person, or a group of 2 to 8.',
    scope: 'channels:write',
    writes: true,
    input: v.pipe(
      v.object({
        name: v.optional(trimmed(80, 'Lowercase letters, digits, "-" and "_".')),
        user_ids: v.optional(userIds(8)),
        is_private: v.optional(v.boolean()),
      }),
      v.check(
        ({ name, user_ids }) => (name === undefined) !== (user_ids === undefined),
        'Give either name (channel) or user_ids (DM), not both',
      ),
    ),
    async run(slack, { name, user_ids, is_private }) {
      // The input check lets exactly one of `name` and `user_ids` through, so past this branch
      // `name` is set. `is_private` has no effect on a direct message.
      if (user_ids) {
        const { channel } = await slack.post('conversations.open', { users: user_ids.join(',') });
        return { channel_id: recordOf(channel).id };
      }
      // An absent `is_private` disappears when `post` writes the JSON, which leaves the choice to
      // Slack. The name is taken from the reply, so it is the one the channel really got.
      const channel = recordOf((await slack.post('conversations.create', { name, is_private })).channel);
      return { channel_id: channel.id, name: channel.name };
    },
  }),
  slackTool({
    name: 'slack_invite_to_conversation',
    description:
      'Invites people to a channel, as the connected person. User ids come from slack_search_users.',
    scope: 'channels:write.invites',
    writes: true,
    input: v.object({ channel_id: channelId, user_ids: userIds(1000) }),
    async run(slack, { channel_id, user_ids }) {
      // The reply isn't read: `invited` repeats the input, and is reached only if `post` didn't
      // throw.
      await slack.post('conversations.invite', { channel: channel_id, users: user_ids.join(',') });
      return { channel_id, invited: user_ids };
    },
  }),
  slackTool({
    name: 'slack_join_conversation',
    description: 'The connected person joins a public channel, by an id from slack_search_channels.',
    scope: 'channels:write',
    writes: true,
    input: v.object({ channel_id: channelId }),
    async run(slack, { channel_id }) {
      const { channel } = await slack.post('conversations.join', { channel: channel_id });
      return { channel_id, name: idOf(recordOf(channel).name) };
    },
  }),
  slackTool({
    name: 'slack_leave_conversation',
    description: 'The connected person leaves a channel, by an id from slack_list_user_channels.',
    scope: 'channels:write',
    writes: true,
    input: v.object({ channel_id: channelId }),
    async run(slack, { channel_id }) {
      await slack.post('conversations.leave', { channel: channel_id });
      return { channel_id, left: true };
    },
  }),
  slackTool({
    name: 'slack_get_reactions',
    description: 'Reads who reacted to a message with which emojis, as the connected person sees it.',
    scope: 'reactions:read',
    input: v.object({ channel_id: channelId, message_ts: messageTs }),
    async run(slack, { channel_id, message_ts }) {
      const place = { channel: channel_id, timestamp: message_ts, full: true };
      const { reactions } = recordOf((await slack.get('reactions.get', place)).message);
      // `users` falls back to an empty list, so take the number of people from `count`, not from
      // its length.
      return {
        reactions: recordsOf(reactions).map(({ name, count, users = [] }) => ({ name, count, users })),
      };
    },
  }),
  slackTool({
    name: 'slack_add_reaction',
    description: 'Reacts to a message with an emoji, as the connected person.',
    scope: 'reactions:write',
    writes: true,
    input: v.object({
      channel_id: channelId,
      message_ts: messageTs,
      emoji: text('Its name, such as thumbsup.'),
    }),
    async run(slack, { channel_id, message_ts, emoji }) {
      // The bare name is both sent and returned, so the answer shows what Slack was given.
      const name = emojiName(emoji);
      await slack.post('reactions.add', { channel: channel_id, timestamp: message_ts, name });
      return { channel_id, message_ts, emoji: name };
    },
  }),
];
