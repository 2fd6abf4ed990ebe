import { setTimeout as sleep } from 'node:timers/promises';
import { safeBroadcast } from '#bridge/server/events.ts';
import { currentAccount, currentAccountId } from '#main/accounts/current-account.ts';
import type { App } from '#main/foundation/app.ts';
import { NETWORK_REQUEST_TIMEOUT_MS } from '#main/foundation/constants.ts';
import type { IntegrationAnswer, SlackConnectionStatus } from '#shared/sharing/integrations.ts';
import type { SlackChannel } from '#shared/slack/channel.ts';
import { CHAT_STATUS_WAIT_MS, USER_CONNECTION_TTL_MS } from './constants.ts';
import { answerOf, askIntegration, type CodeOf, RefusedError } from './integration-cloud.ts';
import { IntegrationConnection } from './integration-connection.ts';

/** Slack lets the apps of a free workspace do less than an automation may need. */
export const SLACK_FREE_PLAN_MESSAGE =
  'Slack refused. On its free plan, apps may not do this: the workspace needs a paid plan, or another step.';

export interface SlackPostOptions {
  channelId: string;
  /** The message, as the user wants it. */
  summary: string;
  /** Only an explicit false leaves the note's link out. */
  withNoteLink?: boolean | undefined;
  /** For notes without a title. */
  fallbackTitle?: string | undefined;
  format?: string | undefined;
}

/** `ts` names the message in its channel: answers to it go there. */
export type SlackPosted = IntegrationAnswer<{ ts?: string | undefined }>;

/** What the signed-in person may do in Slack, with the way there. */
export interface SlackUserConnection {
  readonly team_id?: string;
  readonly user_id?: string;
  readonly scopes?: readonly string[];
  /** Whether messages can be searched. */
  readonly search?: boolean;
  readonly [field: string]: unknown;
  /** `call('web-api/conversations.history?channel=C1')`: the raw reply, always for the account that asked first. */
  call(path: string, init?: { method?: string; body?: string; signal?: AbortSignal }): Promise<Response>;
}

export const SLACK_DISCONNECTED: SlackConnectionStatus = { connected: false, teamId: null, teamName: '' };

const notConnected: CodeOf = (status) => (status === 409 ? 'not_connected' : undefined);

/** Slack, through the cloud, for the account whose work is running. */
export class SlackService {
  readonly #connection: IntegrationConnection;
  readonly #userConnections = new Map<string, { connection: SlackUserConnection; expiresAt: number }>();
  /** What the cloud said last, by account. */
  readonly #wasConnected = new Map<string | null, boolean>();

  constructor(app: Pick<App, 'openExternalHttps'>) {
    this.#connection = new IntegrationConnection('slack', app);
  }

  /** Errors: "not_authenticated", "network_error", "connect_failed_" and the cloud's status. */
  connect(): Promise<IntegrationAnswer> {
    return this.#connection.connect();
  }

  handleConnectCallback(url: string): void {
    if (this.#connection.handleLink(url)) this.forgetUserConnection();
  }

  async disconnect(): Promise<void> {
    this.forgetUserConnection();
    const answer = await answerOf('[Slack] Disconnect', async () => {
      await askIntegration('slack/disconnect', { method: 'POST' });
      return {};
    });
    if (answer.success) this.#wasConnected.set(currentAccountId(), false);
  }

  /** Disconnected, too, while nobody can say. */
  async getStatus(): Promise<SlackConnectionStatus> {
    const accountId = currentAccountId();
    const answer = await answerOf('[Slack] Status check', async () => {
      const { connected, teamId, teamName } = await readData('slack/status');
      const status = { connected: connected === true, teamId: text(teamId), teamName: text(teamName) ?? '' };
      return { status };
    });
    if (!answer.success) return SLACK_DISCONNECTED;
    this.#wasConnected.set(accountId, answer.status.connected);
    return answer.status;
  }

  /** For whoever can't wait for a slow cloud: what it said last counts then. */
  async isConnected(): Promise<boolean> {
    const accountId = currentAccountId();
    return Promise.race([
      this.getStatus().then(({ connected }) => connected),
      sleep(CHAT_STATUS_WAIT_MS, undefined, { ref: false }).then(
        () => this.#wasConnected.get(accountId) ?? false,
      ),
    ]);
  }

  /** Null when Slack isn't connected. Fails when the cloud can't say, or Slack refuses. */
  async userConnection(): Promise<SlackUserConnection | null> {
    const account = currentAccount();
    const accountId = account?.getCurrentUserId();
    if (!account || !accountId) return null;
    const known = this.#userConnections.get(accountId);
    if (known && known.expiresAt > Date.now()) return known.connection;
    const call: SlackUserConnection['call'] = (path, init) =>
      account.authenticatedFetch(`${account.apiUrl}/api/slack/${path}`, init);
    // The time is for the whole reply: automations of all accounts wait behind one that freezes midway.
    const reply = await call('user-connection', { signal: AbortSignal.timeout(NETWORK_REQUEST_TIMEOUT_MS) });
    if (reply.status === 409) return null;
    if (reply.status === 403) throw new Error(SLACK_FREE_PLAN_MESSAGE);
    if (!reply.ok) throw new Error(`Slack connection request failed: ${reply.status}`);
    const connection = { ...((await reply.json()) as object), call };
    this.#userConnections.set(accountId, { connection, expiresAt: Date.now() + USER_CONNECTION_TTL_MS });
    return connection;
  }

  /** The next one is asked for anew: a call was refused, or the connection is another now. */
  forgetUserConnection(): void {
    this.#userConnections.clear();
  }

  /** "missing_scope": whoever connected before Orvo asked for members has to connect again. */
  async listUsers(): Promise<{ success: boolean; users: unknown[]; error?: string }> {
    const answer = await answerOf('[Slack] listUsers', async () => ({
      users: list(
        await readData('slack/users', (status) =>
          status === 403 ? 'missing_scope' : notConnected(status, undefined),
        ),
        'users',
      ),
    }));
    return answer.success ? answer : { ...answer, users: [] };
  }

  async listChannels(): Promise<{ success: boolean; channels: SlackChannel[]; error?: string }> {
    const answer = await answerOf('[Slack] listChannels', async () => ({
      channels: list(await readData('slack/channels', notConnected), 'channels') as SlackChannel[],
    }));
    return answer.success ? answer : { ...answer, channels: [] };
  }

  /** A proposal for the message. Errors: "note_not_found", "no_content", "extra_ai_off", "quota_exceeded", "generation_failed". */
  async generateSummary(noteId: string): Promise<IntegrationAnswer<{ summary: string }>> {
    const { summarizeForSlack } = await import('./slack-summary.ts');
    return summarizeForSlack(noteId);
  }

  /** Errors: "note_not_found", "share_failed", "not_connected", or what Slack says, such as "not_in_channel". */
  post(noteId: string, options: SlackPostOptions): Promise<SlackPosted> {
    const { channelId, summary, withNoteLink, fallbackTitle = '', format } = options;
    return answerOf('[Slack] Post', async () => {
      if (!currentAccount()?.isAuthenticated()) throw new RefusedError('not_authenticated');
      const note = await (await import('../collect-note.ts')).collectNoteData(noteId);
      if (!note) throw new RefusedError('note_not_found');
      const shareUrl = withNoteLink === false ? undefined : await this.ensureShareUrl(noteId);
      if (shareUrl === null) throw new RefusedError('share_failed');
      return send({ channelId, noteTitle: note.noteTitle || fallbackTitle, shareUrl, summary, format });
    });
  }

  /** Below an earlier message. */
  reply(channelId: string, threadTs: string, message: string): Promise<SlackPosted> {
    return answerOf('[Slack] Reply', () => send({ channelId, threadTs, text: message }));
  }

  /** The link that the note has, or a new one. Null when there may be one that the cloud can't be asked for now. */
  async ensureShareUrl(noteId: string): Promise<string | null> {
    const { createShare, getShareByNoteId } = await import('../note-shares.ts');
    const { share, error } = await getShareByNoteId(noteId);
    if (share) return share.shareUrl;
    // A new link would open up what a private one hides.
    if (error !== undefined) return null;
    const made = await createShare(noteId);
    if (!made.success) return null;
    safeBroadcast('shares:changed', { accountId: currentAccountId() });
    return made.shareUrl;
  }
}

async function send(message: object): Promise<{ ts?: string | undefined }> {
  const reply = (await askIntegration('slack/post', {
    method: 'POST',
    body: message,
    codeOf: (status, said) => (status === 400 ? (said ?? 'post_failed') : notConnected(status, said)),
  })) as { data?: { ts?: unknown } } | null;
  return { ts: text(reply?.data?.ts) ?? undefined };
}

async function readData(path: string, codeOf?: CodeOf): Promise<Record<string, unknown>> {
  const reply = (await askIntegration(path, { codeOf })) as { data?: Record<string, unknown> } | null;
  return reply?.data ?? {};
}

const text = (value: unknown) => (typeof value === 'string' ? value : null);
const list = (data: Record<string, unknown>, name: string) => (Array.isArray(data[name]) ? data[name] : []);
