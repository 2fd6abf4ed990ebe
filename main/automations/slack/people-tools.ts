/*
 * Defines the tools that find channels and people by name, read and change profiles, and list user
 * groups and custom emojis. The name searches filter on this side: findPaged fetches page after
 * page and applies a test to each item until it has enough matches. Both user searches and profile
 * reads shape a person with userOut, which leaves out empty details. The tools come in two lists
 * so that slack-tools.ts can offer the name searches earlier than the rest.
 */
import * as v from 'valibot';
import { MAX_SLACK_PAGES, SLACK_PAGE_SIZE } from '../constants.ts';
import { type SlackApi, type SlackData, slackError } from './api.ts';
import {
  idOf,
  limit,
  nextCursor,
  optionalText,
  recordOf,
  recordsOf,
  type SlackTool,
  slackTool,
  text,
  textOf,
  wantedName,
} from './tool.ts';

/** Looks through some pages of a list, in Slack's order. */
async function findPaged(
  slack: SlackApi,
  { method, params, key }: { method: string; params?: SlackData; key: string },
  matches: (item: SlackData) => boolean,
  wanted: number,
): Promise<SlackData[]> {
  // Collects matches over pages, so wanted counts matches and not items looked at.
  const found: SlackData[] = [];
  // Has three states: undefined before the first page, a string while there are more, null after
  // the last.
  let next: string | null | undefined;
  // The cap on pages bounds the number of requests in a big workspace. The price is that an item
  // further back is not found, and the result doesn't tell this from no match.
  for (let page = 0; page < MAX_SLACK_PAGES && found.length < wanted && next !== null; page++) {
    const reply = await slack.get(method, { ...params, limit: SLACK_PAGE_SIZE, cursor: next });
    // A page is filtered whole and may bring more matches than wanted, hence the slice at the end.
    found.push(...recordsOf(reply[key]).filter(matches));
    next = nextCursor(reply);
  }
  return found.slice(0, wanted);
}

/**
 * id is passed on as it came and a missing name becomes null, but a detail that is empty or not a
 * string is dropped: a real_name of "Cy" with an empty display_name yields only real_name.
 */
function userOut({ id, name, profile, tz }: SlackData) {
  const { real_name, display_name, email, title, status_text } = recordOf(profile);
  const details = { real_name, display_name, email, title, status_text, tz };
  const given = Object.entries(details).filter(([, value]) => idOf(value));
  return { id, name: idOf(name), ...Object.fromEntries(given) };
}

/**
 * Every field is optional, and a field that is given is written. Strings may be empty here, unlike
 * those made with text(), because an empty one is how a field gets cleared.
 */
const profileFields = v.object({
  status_text: v.optional(
    v.pipe(
      v.string(),
      v.maxLength(100),
      v.description('Empty, with an empty status_emoji, clears the status.'),
    ),
  ),
  status_emoji: optionalText('Like :headphones:.'),
  status_expiration: v.optional(
    v.pipe(v.number(), v.integer(), v.minValue(0), v.description('Unix time in seconds; 0 for never.')),
  ),
  title: optionalText('What the person does.'),
  display_name: v.optional(v.pipe(v.string(), v.maxLength(80))),
  real_name: v.optional(v.pipe(v.string(), v.maxLength(50))),
  first_name: v.optional(v.string()),
  last_name: v.optional(v.string()),
  phone: v.optional(v.string()),
  pronouns: v.optional(v.string()),
});

export const NAME_SEARCH: readonly SlackTool[] = [
  slackTool({
    name: 'slack_search_channels',
    description: 'Finds channels by a part of their name, with their ids.',
    scope: 'channels:read',
    input: v.object({
      query: v.pipe(v.string(), v.description('A part of the name; empty for any.')),
      limit: limit(20, 100),
    }),
    async run(slack, { query, limit: wanted }) {
      // " #General" becomes "general". An empty query stays empty, which every name includes, so
      // it lists channels without filtering.
      const name = wantedName(query, '#');
      const params = { types: 'public_channel,private_channel', exclude_archived: true };
      const channels = await findPaged(
        slack,
        { method: 'conversations.list', params, key: 'channels' },
        (channel) => textOf(channel.name).toLowerCase().includes(name),
        wanted,
      );
      return {
        channels: channels.map((one) => ({
          id: one.id,
          name: one.name,
          is_private: one.is_private === true,
        })),
      };
    },
  }),
  slackTool({
    name: 'slack_search_users',
    description:
      'Finds people by name or email, as the connected person sees them. Returns user ids, for mentions written <@USER_ID>.',
    scope: 'users:read',
    input: v.object({
      query: v.pipe(v.string(), v.description('A part of the name or email.')),
      limit: limit(20, 100),
    }),
    async run(slack, { query, limit: wanted }) {
      const name = wantedName(query, '@');
      // Deactivated accounts, bots and Slackbot are left out before any name is compared; Slackbot
      // is told by its id.
      const isMeant = ({ id, deleted, is_bot, name: own, profile }: SlackData) => {
        if (deleted || is_bot || id === 'USLACKBOT') return false;
        const { real_name, display_name, email } = recordOf(profile);
        // One hit among the four is enough. A missing one counts as an empty text and so can't
        // match a query that has letters.
        return [own, real_name, display_name, email].some((one) => textOf(one).toLowerCase().includes(name));
      };
      const found = await findPaged(slack, { method: 'users.list', key: 'members' }, isMeant, wanted);
      return { users: found.map(userOut) };
    },
  }),
];

export const PEOPLE_TOOLS: readonly SlackTool[] = [
  slackTool({
    name: 'slack_read_user_profile',
    description:
      'Reads the profile of a person, by an id from slack_search_users. Without user_id: the person who connected Slack to Orvo.',
    scope: 'users:read',
    input: v.object({ user_id: optionalText('Like U0123456789.') }),
    async run(slack, { user_id }) {
      // An empty user_id counts as none given and also means the connected person.
      const user = user_id || slack.userId;
      // Without either id there is nobody to ask for, so this fails with Slack's own error code
      // before a request is made.
      if (!user) throw slackError('user_not_found');
      return userOut(recordOf((await slack.get('users.info', { user })).user));
    },
  }),
  slackTool({
    name: 'slack_update_user_profile',
    description:
      "Changes the connected person's own profile: sets a status while recording, say. Give only what changes.",
    scope: 'users.profile:write',
    writes: true,
    input: v.pipe(
      profileFields,
      v.check((fields) => Object.keys(fields).length > 0, 'Give at least one field'),
    ),
    async run(slack, fields) {
      // The answer holds the profile as Slack has stored it, which may differ from what was sent.
      const profile = recordOf((await slack.post('users.profile.set', { profile: fields })).profile);
      // Reports only the fields that were given. With ?? a cleared, empty field stays an empty
      // text, and null means that Slack returned nothing for it.
      return Object.fromEntries(Object.keys(fields).map((field) => [field, profile[field] ?? null]));
    },
  }),
  slackTool({
    name: 'slack_list_user_groups',
    description:
      'Lists the user groups of the workspace that the connected person sees. In a message, write the mention as it is returned to notify a group.',
    scope: 'usergroups:read',
    input: v.object({}),
    async run(slack) {
      // Without include_count there would be no user_count to report.
      const { usergroups } = await slack.get('usergroups.list', { include_count: true });
      return {
        usergroups: recordsOf(usergroups).map(({ id, handle, name, description, user_count }) => ({
          id,
          handle,
          name,
          description: textOf(description),
          // Slack sends it as a text now and then.
          user_count: user_count === undefined || user_count === null ? null : Number(user_count),
          mention: `<!subteam^${id}>`,
        })),
      };
    },
  }),
  slackTool({
    name: 'slack_search_emojis',
    description: "Finds the workspace's own emojis by a part of their name. Without a query: all of them.",
    scope: 'emoji:read',
    input: v.object({ query: optionalText('Like party.'), limit: limit(50, 500) }),
    // Colons are removed wherever they stand, so ":HELLO:" searches for "hello".
    async run(slack, { query = '', limit: wanted }) {
      const name = query.replaceAll(':', '').trim().toLowerCase();
      // Slack answers with one object from name to address, not a list, and it is asked for once:
      // limit only cuts the result.
      const emojis = Object.entries(recordOf((await slack.get('emoji.list')).emoji));
      return {
        emojis: emojis
          .filter(([own]) => own.toLowerCase().includes(name))
          .slice(0, wanted)
          .map(([own, address]) => {
            const url = textOf(address);
            // An alias has "alias:" and the other name in place of an address; slice(6) drops that
            // prefix, so "alias:wave" gives "wave".
            return url.startsWith('alias:') ? { name: own, alias_of: url.slice(6) } : { name: own, url };
          }),
      };
    },
  }),
];

/**
 * Takes from one to max ids, none of them empty.
 */
export const userIds = (max: number) =>
  v.pipe(v.array(text('Like U0123456789.')), v.minLength(1), v.maxLength(max));
