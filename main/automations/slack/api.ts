import {
  SLACK_FREE_PLAN_MESSAGE,
  type SlackUserConnection,
} from '#main/sharing/integrations/slack-service.ts';
import { SLACK_CALL_TIMEOUT_MS } from '../constants.ts';

/** What Slack answers: records of its own. */
export type SlackData = Readonly<Record<string, unknown>>;

/** The Web API as the connected person. Reads are GETs but for some that Slack wants otherwise. */
export interface SlackApi {
  get(method: string, params?: SlackData): Promise<SlackData>;
  post(method: string, params: SlackData): Promise<SlackData>;
  /** A file's text, by its private address. */
  download(address: string): Promise<string>;
  readonly userId: string | undefined;
}

/** The user has taken Orvo's access back. */
export class SlackTokenRevokedError extends Error {}

export const slackError = (code: string) => new Error(`Slack error ${code}`);

const REVOKED = [
  'invalid_auth',
  'not_authed',
  'token_revoked',
  'token_expired',
  'account_inactive',
  'org_login_required',
];

export function createSlackApi({ call, user_id: userId }: SlackUserConnection): SlackApi {
  async function ask(what: string, path: string, init?: { method: string; body: string }): Promise<Response> {
    // The time is for the whole reply: one that freezes midway would hold everything that waits behind it.
    const signal = AbortSignal.timeout(SLACK_CALL_TIMEOUT_MS);
    const headers = { 'content-type': 'application/json; charset=utf-8' };
    const reply = await call(path, { signal, ...(init && { ...init, headers }) });
    if (reply.status === 409) throw new SlackTokenRevokedError('Slack is no longer connected');
    if (reply.status === 403) throw new Error(SLACK_FREE_PLAN_MESSAGE);
    if (!reply.ok) throw new Error(`Slack ${what} failed: ${reply.status}`);
    return reply;
  }
  async function read(reply: Promise<Response>): Promise<SlackData> {
    const data = (await (await reply).json()) as SlackData;
    if (data.ok !== false) return data;
    const code = typeof data.error === 'string' ? data.error : 'unknown_error';
    throw REVOKED.includes(code) ? new SlackTokenRevokedError(code) : slackError(code);
  }
  return {
    userId,
    get(method, params = {}) {
      const given = Object.entries(params).filter(([, value]) => value !== undefined);
      const query = new URLSearchParams(given.map(([name, value]) => [name, String(value)]));
      return read(ask(method, `web-api/${method}${given.length > 0 ? `?${query}` : ''}`));
    },
    post: (method, params) =>
      read(ask(method, `web-api/${method}`, { method: 'POST', body: JSON.stringify(params) })),
    download: async (address) =>
      (await ask('file download', `file?${new URLSearchParams({ url: address })}`)).text(),
  };
}
