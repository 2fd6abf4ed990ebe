/*
 * Sets up a Slack workspace in memory and answers for it over HTTP in two ways: simple routes for
 * channels, users and posting, and a `web-api/:name` route that passes its input to the method of
 * that name. Both work on the one `slack` object that `addSlackRoutes` returns, so its holder sees
 * what was posted and can change channels or scopes between requests. New messages from either way
 * go through `write`, which gives them their time.
 */
import type { SlackChannel } from '#shared/slack/channel.ts';
import type { CloudAccounts } from './accounts.ts';
import { addIntegrationPages, type IntegrationConnections } from './integration-pages.ts';
import type { ServiceServer } from './server.ts';
import { slackWebMethods } from './slack-web.ts';

export interface SlackMessage {
  readonly channel: string;
  /** In seconds, with what makes it one of a kind in its channel. */
  readonly ts: string;
  readonly thread_ts?: string;
  readonly user: string;
  readonly text: string;
}

interface Channel extends SlackChannel {
  /** Whether the Orvo app was added to it: it can't write to others. */
  hasOrvo: boolean;
}

/** What a method of Slack's Web API answers beside `ok`; an error is told by its code alone. */
export type WebMethod = (input: Readonly<Record<string, unknown>>) => object | string;

export interface CloudSlack extends IntegrationConnections {
  /**
   * Not fixed: Web API methods add channels and switch `hasOrvo` while the server runs.
   */
  readonly channels: Channel[];
  readonly people: { id: string; name: string; real_name: string }[];
  /** Oldest first. */
  readonly messages: SlackMessage[];
  /** What the connected person may do. */
  readonly scopes: string[];
  /**
   * Appends the message and gives it back with its new `ts`.
   */
  write(message: Omit<SlackMessage, 'ts'>): SlackMessage;
  /** Methods by their names, such as "conversations.history", for `/api/slack/web-api/…`. */
  readonly webMethods: Map<string, WebMethod>;
  /** What lies at the private addresses of files. */
  readonly files: Map<string, string>;
}

export const SLACK_TEAM = { team_id: 'T0PHYSICS', name: 'Physics' } as const;
const ME = 'U0ANN';

/** A Slack workspace with channels, people and messages, and the cloud's two ways into it. */
export function addSlackRoutes(server: ServiceServer, accounts: CloudAccounts): CloudSlack {
  const pages = addIntegrationPages(server, accounts, {
    id: 'slack',
    name: 'Slack',
    place: { team: SLACK_TEAM.name },
    status: () => ({ teamId: SLACK_TEAM.team_id, teamName: SLACK_TEAM.name }),
  });
  // In microseconds, the time of the latest message.
  let lastTime = 0;
  const slack: CloudSlack = {
    ...pages,
    channels: [
      { id: 'C0GENERAL', name: 'general', isPrivate: false, hasOrvo: true },
      { id: 'C0LECTURES', name: 'lectures', isPrivate: true, hasOrvo: true },
      { id: 'C0RANDOM', name: 'random', isPrivate: false, hasOrvo: false },
    ],
    people: [
      { id: ME, name: 'ann', real_name: 'Ann' },
      { id: 'U0BEA', name: 'bea', real_name: 'Bea' },
    ],
    messages: [],
    scopes: ['channels:read', 'channels:history', 'chat:write', 'users:read'],
    write(message) {
      // Two messages in one millisecond would otherwise share a `ts`, by which they are found. The
      // second gets one microsecond more, ending in .000001 after .000000, and times keep growing
      // even if the clock steps back.
      lastTime = Math.max(Date.now() * 1000, lastTime + 1);
      const written = { ...message, ts: (lastTime / 1e6).toFixed(6) };
      slack.messages.push(written);
      return written;
    },
    webMethods: new Map(),
    files: new Map(),
  };
  // Filled in only now because the methods need the finished `slack` object to work on.
  for (const [name, method] of slackWebMethods(slack, ME)) slack.webMethods.set(name, method);

  const answer = (data: object) => Response.json({ data });
  pages.on('GET', 'channels', () =>
    answer({ channels: slack.channels.map(({ id, name, isPrivate }) => ({ id, name, isPrivate })) }),
  );
  pages.on('GET', 'users', () => answer({ users: slack.people }));
  pages.on('POST', 'post', async (request) => {
    const { channelId, threadTs, text, noteTitle, shareUrl, summary } = await request.json();
    const channel = slack.channels.find(({ id }) => id === channelId);
    // An error code, or false when the channel is known and has the app.
    const problem = !channel ? 'channel_not_found' : !channel.hasOrvo && 'not_in_channel';
    if (problem) return Response.json({ error: problem }, { status: 400 });
    // With an address the title becomes a link in Slack's own markup, otherwise bold text.
    const title = shareUrl ? `<${shareUrl}|${noteTitle}>` : `*${noteTitle}*`;
    // A given `text` replaces title and summary altogether, even when empty. The author is the
    // app's user here, while `chat.postMessage` writes as `ME`.
    const { ts } = slack.write({
      channel: channelId,
      user: 'U0ORVO',
      text: text ?? `${title}\n${summary}`,
      ...(threadTs && { thread_ts: threadTs }),
    });
    return answer({ ts });
  });
  pages.on('GET', 'user-connection', () =>
    Response.json({ team_id: SLACK_TEAM.team_id, user_id: ME, scopes: slack.scopes, search: true }),
  );
  for (const method of ['GET', 'POST']) {
    pages.on(method, 'web-api/:name', async (request, _user, { name = '' }) => {
      const query = Object.fromEntries(new URL(request.url).searchParams);
      // Values from a query are all strings, which the methods have to convert. In a POST the body
      // must be JSON, and its fields win over those of the query.
      const input = method === 'GET' ? query : { ...query, ...(await request.json()) };
      // A string means failure, so a missing method joins the same path. Such errors still answer
      // with status 200 and `ok: false`, unlike those of `post`, which use 400.
      const result = slack.webMethods.get(name)?.(input) ?? 'unknown_method';
      return Response.json(
        typeof result === 'string' ? { ok: false, error: result } : { ok: true, ...result },
      );
    });
  }
  pages.on('GET', 'file', (request) => {
    const text = slack.files.get(new URL(request.url).searchParams.get('url') ?? '');
    // Compared with undefined so that an empty file still counts as found.
    return text === undefined ? new Response(null, { status: 404 }) : new Response(text);
  });
  return slack;
}
