/*
 * Defines the tools that search, read, send, schedule, edit and delete Slack messages. Each run
 * function makes Web API calls through the SlackApi it is handed and returns a small object for
 * the caller. The two searches share search, the two readers share messagePage, and text that is
 * sent, scheduled or edited goes through textBody, which defuses broadcast mentions. A message
 * over the length limit is cut up by partsOf: its first part is posted on its own, then sendRest
 * puts the others into the thread.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import * as v from 'valibot';
import { MAX_SLACK_MESSAGE_CHARS, SLACK_MESSAGE_PAUSE_MS } from '../constants.ts';
import type { SlackApi, SlackData } from './api.ts';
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
} from './tool.ts';

const searchInput = v.object({
  query: text('Words to search for.'),
  limit: limit(20, 20),
  cursor,
  sort: v.optional(v.picklist(['score', 'timestamp'])),
  sort_dir: v.optional(v.picklist(['asc', 'desc'])),
  after: optionalText('Only from this day on, YYYY-MM-DD.'),
  before: optionalText('Only before this day, YYYY-MM-DD.'),
});

/**
 * Date.parse takes a bare day as midnight UTC and gives milliseconds, so 2026-03-02 becomes
 * 1772409600 seconds.
 */
const unixDay = (day: string | undefined): number | undefined => {
  // A missing or empty day sets no bound.
  if (!day) return undefined;
  const at = Date.parse(day);
  if (Number.isNaN(at)) throw new Error(`Invalid arguments: ${day} is not a day like 2026-03-02`);
  return at / 1000;
};

const REPLIES = "A thread reply carries reply_to, its parent's ts.";

async function search(slack: SlackApi, args: v.InferOutput<typeof searchInput>, channelTypes: string[]) {
  // The spread has to come first: after and before arrive in it as days and are replaced by Unix
  // seconds below.
  const reply = await slack.post('assistant.search.context', {
    ...args,
    after: unixDay(args.after),
    before: unixDay(args.before),
    channel_types: channelTypes,
    content_types: ['messages', 'files'],
    disable_semantic_search: true,
  });
  const { messages, files } = recordOf(reply.results);
  return {
    messages: recordsOf(messages).map((hit) => {
      const ts = idOf(hit.message_ts) ?? idOf(hit.ts);
      // The first message of a thread can carry its own ts as thread_ts, so only a different one
      // makes the hit a reply.
      const parent = idOf(hit.thread_ts);
      return {
        channel_id: idOf(hit.channel_id),
        ts,
        user: idOf(hit.author_user_id),
        text: textOf(hit.content),
        permalink: idOf(hit.permalink),
        ...(parent && parent !== ts && { reply_to: parent }),
      };
    }),
    files: recordsOf(files).map((file) => ({
      file_id: idOf(file.file_id),
      title: textOf(file.title),
      file_type: idOf(file.file_type),
      user: idOf(file.author_user_id),
      permalink: idOf(file.permalink),
    })),
    next_cursor: nextCursor(reply),
  };
}

/** What somebody has written; that somebody has joined, say, is no post. */
const POST_SUBTYPES = ['bot_message', 'me_message', 'file_share', 'thread_broadcast'];

/**
 * next_cursor comes from the whole reply, not from the filtered posts: a page can come out short,
 * or even empty, and still have another one after it.
 */
function messagePage(reply: SlackData) {
  // Ordinary posts have no subtype and stay.
  const posts = recordsOf(reply.messages).filter(
    ({ subtype }) => !subtype || POST_SUBTYPES.includes(String(subtype)),
  );
  // Only a message with replies gets thread_ts and reply_count; a missing count turns into NaN,
  // which is not above 0.
  return {
    messages: posts.map(({ ts, user, bot_id, text, thread_ts, reply_count }) => ({
      ts,
      user: idOf(user) ?? idOf(bot_id),
      text: textOf(text),
      ...(Number(reply_count) > 0 && { thread_ts, reply_count }),
    })),
    next_cursor: nextCursor(reply),
  };
}

/**
 * Apart from channel_id, these keys go to Slack under the same names, so the readers can spread
 * them into the query.
 */
const pageInput = {
  channel_id: channelId,
  limit: limit(50, 200),
  cursor,
  oldest: optionalText('Only after this ts.'),
  latest: optionalText('Only before this ts.'),
};

const message = text('The text, in Markdown. Mention people as <@USER_ID>.');
/**
 * thread_ts and reply_broadcast reach Slack unchanged, by way of the rest properties in textBody.
 */
const sendInput = {
  channel_id: channelId,
  message,
  thread_ts: optionalText('ts of the message to reply to.'),
  reply_broadcast: v.optional(v.pipe(v.boolean(), v.description('Show the reply in the channel as well.'))),
};

/** An automation has no business waking a whole workspace. */
const withoutBroadcasts = (written: string) =>
  written
    .replace(/<!(channel|here|everyone)(?:\|[^>]*)?>/gi, '$1')
    .replace(/(^|[^\w@])@(channel|here|everyone)\b/gi, '$1$2');

const textBody = ({ channel_id, message: written, ...more }: { channel_id: string; message: string }) => ({
  channel: channel_id,
  markdown_text: withoutBroadcasts(written),
  unfurl_links: false,
  ...more,
});

/** At the ends of lines, where there are some. */
function partsOf(written: string): string[] {
  // Ends the recursion, and means that there is at least one part, even for an empty text.
  if (written.length <= MAX_SLACK_MESSAGE_CHARS) return [written];
  const head = written.slice(0, MAX_SLACK_MESSAGE_CHARS);
  // The order is the preference: a line end wins over a space, even if the space comes later.
  const ends = [head.lastIndexOf('\n'), head.lastIndexOf(' ')];
  // A break in the first half would leave a needlessly short part, and -1 for none fails the same
  // test; then the cut is at the full limit. If the limit were 10, "abc defg hijk" would break at
  // the space at index 8, giving "abc defg" and "hijk".
  const end = ends.find((place) => place > head.length / 2) ?? head.length;
  // end is above 0, so the remainder shrinks with each call. trimStart drops the line end or space
  // at the cut.
  return [written.slice(0, end), ...partsOf(written.slice(end).trimStart())];
}

/** A whole transcript, or what was said during an outage, is longer than a message: the rest follows in its thread. */
async function sendRest(slack: SlackApi, parts: readonly string[], thread: SlackData): Promise<void> {
  try {
    // One after the other, since the order of posting is the order in the thread.
    for (const message of parts) {
      // The pause also precedes the first of these parts, as the beginning of the message has only
      // just been posted.
      await sleep(SLACK_MESSAGE_PAUSE_MS);
      // thread is spread last so that its channel replaces the one from textBody.
      await slack.post('chat.postMessage', { ...textBody({ channel_id: '', message }), ...thread });
    }
  } catch (error) {
    // Not the error itself: after some the whole message would be sent again.
    console.warn('[Automations] The rest of a long message did not get through:', (error as Error).message);
    throw new Error('Slack took only the beginning of the message');
  }
}

export const MESSAGE_TOOLS: readonly SlackTool[] = [
  slackTool({
    name: 'slack_search_public',
    description: `Searches messages and files in public channels, as the connected person. ${REPLIES}`,
    scope: 'search:read.public',
    input: searchInput,
    run: (slack, args) => search(slack, args, ['public_channel']),
  }),
  slackTool({
    name: 'slack_search_public_and_private',
    description: `Searches messages and files in everything that the connected person sees, direct messages too. ${REPLIES}`,
    scope: 'search:read.private',
    input: searchInput,
    run: (slack, args) => search(slack, args, ['public_channel', 'private_channel', 'mpim', 'im']),
  }),
];

/**
 * A list of its own because the name searches are offered between MESSAGE_TOOLS and these.
 */
export const CONVERSATION_READING: readonly SlackTool[] = [
  slackTool({
    name: 'slack_read_channel',
    description:
      'Reads the top-level messages of a channel that the connected person sees, newest first: the first is the latest post. Thread replies need slack_read_thread. Channel ids come from slack_search_channels.',
    scope: 'channels:history',
    input: v.object(pageInput),
    run: async (slack, { channel_id, ...page }) =>
      messagePage(await slack.get('conversations.history', { channel: channel_id, ...page })),
  }),
  slackTool({
    name: 'slack_read_thread',
    description: 'Reads a message and its thread replies, as the connected person.',
    scope: 'channels:history',
    input: v.object({ ...pageInput, message_ts: messageTs }),
    run: async (slack, { channel_id, message_ts, ...page }) =>
      messagePage(await slack.get('conversations.replies', { channel: channel_id, ts: message_ts, ...page })),
  }),
  slackTool({
    name: 'slack_send_message',
    description:
      'Sends a message as the connected person. Channel ids come from slack_search_channels, user ids for mentions and direct messages from slack_search_users.',
    scope: 'chat:write',
    writes: true,
    input: v.object(sendInput),
    async run(slack, args) {
      const [message = '', ...rest] = partsOf(args.message);
      // Slack's answer may name another channel id than the one asked for; the follow-ups and the
      // permalink use the answered one.
      const { channel = args.channel_id, ts } = await slack.post(
        'chat.postMessage',
        textBody({ ...args, message }),
      );
      // A reply stays in the thread it was meant for; otherwise the first part becomes the parent
      // of the rest. reply_broadcast is not repeated for them.
      await sendRest(slack, rest, { channel, thread_ts: args.thread_ts || ts });
      const place = { channel, message_ts: ts };
      // It is sent: that its address can't be had is no reason to send it again.
      const { permalink } = await slack.get('chat.getPermalink', place).catch((): SlackData => ({}));
      return { channel_id: place.channel, ts, ...(typeof permalink === 'string' && { permalink }) };
    },
  }),
  slackTool({
    name: 'slack_schedule_message',
    description: 'Has Slack send a message later, as the connected person.',
    scope: 'chat:write',
    writes: true,
    input: v.object({
      ...sendInput,
      post_at: v.pipe(v.number(), v.integer(), v.description('When, as Unix time in seconds.')),
    }),
    // The text goes out in one piece here, without partsOf, since there is no ts yet whose thread
    // could take the rest.
    async run(slack, args) {
      const { scheduled_message_id, post_at } = await slack.post('chat.scheduleMessage', textBody(args));
      return { channel_id: args.channel_id, scheduled_message_id, post_at };
    },
  }),
  slackTool({
    name: 'slack_edit_message',
    description: 'Changes the text of a message that the connected person has posted.',
    scope: 'chat:write',
    writes: true,
    input: v.object({ channel_id: channelId, message_ts: messageTs, message }),
    async run(slack, { channel_id, message_ts, message: written }) {
      // An edit passes through textBody as well, so it can't bring back a broadcast mention that
      // sending took out.
      await slack.post('chat.update', { ...textBody({ channel_id, message: written }), ts: message_ts });
      return { channel_id, ts: message_ts };
    },
  }),
  slackTool({
    name: 'slack_delete_message',
    description: 'Deletes a message that the connected person has posted.',
    scope: 'chat:write',
    writes: true,
    input: v.object({ channel_id: channelId, message_ts: messageTs }),
    async run(slack, { channel_id, message_ts }) {
      await slack.post('chat.delete', { channel: channel_id, ts: message_ts });
      return { channel_id, ts: message_ts, deleted: true };
    },
  }),
];
