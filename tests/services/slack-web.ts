/*
 * Implements Slack Web API methods over the in-memory workspace in `slack`, which they read and
 * change directly, so a message posted by one call shows up in the next history or search. A
 * method gets one input object and answers either an object of results or a bare string, which is
 * an error code. Listing methods share one cursor scheme. Canvases and lists live in maps made
 * anew by each `slackWebMethods` call, while canvas text also goes into `slack.files` for
 * download.
 */
import type { CloudSlack, WebMethod } from './slack.ts';

/** What the tools of automations ask of Slack's Web API. */

type Input = Readonly<Record<string, unknown>>;

/** Lists come in pages, whose next cursor is the place at which it begins. */
function page<Item>(items: readonly Item[], { limit, cursor }: Input) {
  const start = Number(cursor ?? 0);
  const end = start + Number(limit ?? 100);
  const next_cursor = end < items.length ? String(end) : '';
  return { items: items.slice(start, end), response_metadata: { next_cursor } };
}

/**
 * `me` is the user under whose id `chat.postMessage` writes and who appears in the reactions.
 */
export function slackWebMethods(slack: CloudSlack, me: string): [string, WebMethod][] {
  // Facts about canvases by id, for `files.info`. Their text is kept apart in `slack.files`, by
  // private address.
  const files = new Map<string, Input>();
  const lists = new Map<
    string,
    { name: unknown; schema: unknown[]; items: { id: string; fields: object[] }[] }
  >();
  // Gives -1 when there is no such message. Both parts are compared strictly, and a `ts` counts
  // within its channel only.
  const messageAt = (channel: unknown, ts: unknown) =>
    slack.messages.findIndex((one) => one.channel === channel && one.ts === ts);
  // `isMeant` picks the messages: channel history passes those without `thread_ts`, so replies
  // stay out of it, while a thread's parent is found by its own `ts` and its replies by their
  // `thread_ts`.
  const history = (input: Input, isMeant: (message: CloudSlack['messages'][number]) => boolean) => {
    const found = slack.messages.filter((one) => one.channel === input.channel && isMeant(one));
    // Messages are stored oldest first, so they are reversed before paging and the first page
    // holds the newest. `rest` carries the cursor along.
    const { items, ...rest } = page(found.toReversed(), input);
    return { messages: items, ...rest };
  };
  const conversations = (input: Input) => {
    const all = slack.channels.map(({ id, name, isPrivate, hasOrvo }) => ({
      ...{ id, name, is_private: isPrivate, is_member: hasOrvo },
    }));
    const { items, ...rest } = page(all, input);
    return { channels: items, ...rest };
  };
  // Checks run from channel to membership to length, and the first failure is the answer; nothing
  // is written then. A text of exactly 12,000 characters still passes.
  const sending: WebMethod = ({ channel, markdown_text, thread_ts }) => {
    const known = slack.channels.find(({ id }) => id === channel);
    if (!known) return 'channel_not_found';
    if (!known.hasOrvo) return 'not_in_channel';
    if (String(markdown_text).length > 12_000) return 'msg_too_long';
    const thread = thread_ts === undefined ? {} : { thread_ts: String(thread_ts) };
    const { ts } = slack.write({ channel: known.id, user: me, text: String(markdown_text), ...thread });
    return { channel, ts };
  };

  return [
    ['conversations.list', conversations],
    ['users.conversations', conversations],
    [
      'conversations.members',
      (input) => {
        const { items, ...rest } = page(slack.people, input);
        return { members: items.map(({ id }) => id), ...rest };
      },
    ],
    [
      'users.list',
      (input) => {
        const { items, ...rest } = page(slack.people, input);
        return { members: items, ...rest };
      },
    ],
    [
      'users.info',
      ({ user }) => {
        const found = slack.people.find(({ id }) => id === user);
        return found ? { user: found } : 'user_not_found';
      },
    ],
    ['users.profile.set', ({ profile }) => ({ profile })],
    [
      'usergroups.list',
      () => ({ usergroups: [{ id: 'S0TUTORS', handle: 'tutors', name: 'Tutors', user_count: 2 }] }),
    ],
    ['emoji.list', () => ({ emoji: { wave: 'https://emoji.test/wave.png', hello: 'alias:wave' } })],
    ['conversations.history', (input) => history(input, ({ thread_ts }) => !thread_ts)],
    [
      'conversations.replies',
      (input) => history(input, (one) => [one.ts, one.thread_ts].includes(String(input.ts))),
    ],
    ['chat.postMessage', sending],
    [
      'chat.getPermalink',
      ({ channel, message_ts }) =>
        messageAt(channel, message_ts) < 0
          ? 'message_not_found'
          : {
              permalink: `https://physics.slack.test/archives/${channel}/p${String(message_ts).replace('.', '')}`,
            },
    ],
    ['chat.scheduleMessage', ({ post_at }) => ({ scheduled_message_id: 'Q0LATER', post_at })],
    [
      'chat.update',
      ({ channel, ts, markdown_text }) => {
        // For an unknown message the place is -1, and reading index -1 of an array gives
        // undefined, which the check below catches.
        const place = messageAt(channel, ts);
        const message = slack.messages[place];
        if (!message) return 'message_not_found';
        // Messages are read-only, so a changed copy takes the same place. Its `ts`, user and
        // thread stay, and so does the order of the list.
        slack.messages[place] = { ...message, text: String(markdown_text) };
        return { channel, ts };
      },
    ],
    [
      'chat.delete',
      ({ channel, ts }) => {
        const place = messageAt(channel, ts);
        // This check must come before `splice`, which would take -1 as the last message and delete
        // that one.
        if (place < 0) return 'message_not_found';
        slack.messages.splice(place, 1);
        return { channel, ts };
      },
    ],
    [
      'assistant.search.context',
      ({ query }) => ({
        results: {
          messages: slack.messages
            .filter(({ text }) => text.includes(String(query)))
            .map(({ channel, ts, user, text, thread_ts }) => ({
              ...{ channel_id: channel, message_ts: ts, author_user_id: user, content: text, thread_ts },
            })),
          files: [],
        },
      }),
    ],
    ['conversations.open', () => ({ channel: { id: 'D0BEA' } })],
    [
      'conversations.create',
      ({ name, is_private }) => {
        // The id follows from the name: "lab" becomes "C0LAB".
        const channel = { id: `C0${String(name).toUpperCase()}`, name: String(name) };
        // Only the boolean true makes it private, not the text "true". The app is a member at
        // once, so posting there works without joining.
        slack.channels.push({ ...channel, isPrivate: is_private === true, hasOrvo: true });
        return { channel };
      },
    ],
    ['conversations.invite', () => ({})],
    [
      'conversations.join',
      ({ channel }) => {
        const known = slack.channels.find(({ id }) => id === channel);
        if (!known) return 'channel_not_found';
        // Changes the shared channel object, so `chat.postMessage` and the `post` route accept the
        // channel from now on.
        known.hasOrvo = true;
        return { channel: { id: known.id, name: known.name } };
      },
    ],
    [
      'conversations.leave',
      ({ channel }) => {
        const known = slack.channels.find(({ id }) => id === channel);
        // An unknown channel is no error here, unlike when joining.
        if (known) known.hasOrvo = false;
        return {};
      },
    ],
    ['reactions.get', () => ({ message: { reactions: [{ name: 'thumbsup', count: 1, users: [me] }] } })],
    ['reactions.add', () => ({})],
    [
      'canvases.create',
      ({ title, document_content }) => {
        // Nothing is removed from `files`, so its size gives a fresh number each time: F0CANVAS0,
        // then F0CANVAS1.
        const id = `F0CANVAS${files.size}`;
        const { markdown } = document_content as { markdown: string };
        // The key must equal the `url_private` below, since that address is what a caller gets
        // from `files.info` and then downloads.
        slack.files.set(`https://files.slack.test/${id}`, `<h1>${title}</h1><p>${markdown}</p>`);
        files.set(id, { id, title, filetype: 'quip', url_private: `https://files.slack.test/${id}` });
        return { canvas_id: id };
      },
    ],
    [
      'canvases.sections.lookup',
      ({ criteria }) => {
        const { contains_text } = criteria as { contains_text: string };
        return { sections: contains_text === 'Tasks' ? [{ id: 'temp:C:tasks' }] : [] };
      },
    ],
    ['canvases.edit', () => ({})],
    [
      'files.info',
      ({ file }) => {
        const found = files.get(String(file));
        return found ? { file: found } : 'file_not_found';
      },
    ],
    [
      'slackLists.create',
      ({ name, schema = [{ key: 'name', name: 'Name', type: 'text' }] }) => {
        // Columns are numbered from Col0 by position, but a column that brings its own `id` keeps
        // it, because it is spread last. Without a schema the list gets a single text column.
        const columns = (schema as object[]).map((column, place) => ({ id: `Col${place}`, ...column }));
        const id = `F0LIST${lists.size}`;
        lists.set(id, { name, schema: columns, items: [] });
        return { list_id: id, list_metadata: { schema: columns } };
      },
    ],
    ['slackLists.update', ({ id }) => (lists.has(String(id)) ? {} : 'list_not_found')],
    [
      'slackLists.items.create',
      ({ list_id, initial_fields }) => {
        const list = lists.get(String(list_id));
        if (!list) return 'list_not_found';
        // Item ids count within their list, so each list starts at Rec0. `initial_fields` must be
        // an array.
        const item = { id: `Rec${list.items.length}`, fields: (initial_fields as Input[]).map(withText) };
        list.items.push(item);
        return { item };
      },
    ],
    ['slackLists.items.update', ({ list_id }) => (lists.has(String(list_id)) ? {} : 'list_not_found')],
    [
      'slackLists.items.list',
      ({ list_id }) => {
        const list = lists.get(String(list_id));
        if (!list) return 'list_not_found';
        return { items: list.items, list: { title: list.name, list_metadata: { schema: list.schema } } };
      },
    ],
  ];
}

/** Slack tells the words of rich text beside it. */
function withText(field: Input): Input {
  // Looks only at the first text of the first block: a field whose `rich_text` begins with "Read"
  // there gets `text: "Read"` added. A field without `rich_text`, or with an empty one, comes back
  // unchanged.
  const [block] = (field.rich_text ?? []) as { elements: { elements: { text: string }[] }[] }[];
  const text = block?.elements[0]?.elements[0]?.text;
  return text === undefined ? field : { ...field, text };
}
