/*
 * Sends requests about workspaces and channels to the cloud and unpacks its JSON replies. Reads
 * and changes of workspaces first find out which version of the routes applies: reads may rely on
 * an answer up to ten minutes old, changes ask each time. All replies pass through `readReply`,
 * which throws on a refusal. Running reads of invitations are shared within an account, and
 * forgotten before and after each change so that nobody is handed an outdated one.
 */
import type {
  TeamSummarySettingsOperation,
  WorkspaceAction,
  WorkspaceActionInput,
} from '#bridge/contract/workspaces.ts';
import { currentAccount } from '#main/accounts/current-account.ts';
import { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { serviceSetting } from '#main/foundation/settings/services.ts';
import type { TeamSummarySettings } from '#shared/notes/team-summary-settings.ts';
import { READ_CAPABILITIES_TTL_MS, REQUEST_TIMEOUT_MS } from './constants.ts';
import { unversionedMutation, workspaceMutation } from './workspace-mutation.ts';

/** All that the cloud lets an account see. */
export interface WorkspaceAccessSnapshot {
  workspaces: string[];
  teams: string[];
}

type Reply = Record<string, unknown>;

/**
 * The cloud's workspaces, and the channels in them, as the account whose work is running. The cloud speaks one of two
 * versions of the routes, which it is asked for first. Refusals carry its code as their message.
 */
export class TeamspaceService {
  readonly #auth = new AuthService();
  /**
   * Kept by account id, so one account's answer isn't used for another.
   */
  readonly #capabilities = new Map<string, { v2: boolean; at: number }>();
  /**
   * Holds running requests, not answers: each entry goes once its request has ended. The weak keys
   * keep no account alive.
   */
  readonly #invitations = new WeakMap<AuthService, Promise<Reply>>();

  /** What is being read now was asked for before something changed: whoever asks next asks the cloud anew. */
  invalidateWorkspaceInvites(account: AuthService | null = currentAccount()): void {
    if (account) this.#invitations.delete(account);
  }

  async getWorkspaceAccessSnapshot(): Promise<WorkspaceAccessSnapshot> {
    const { workspaces, teams } = await this.#request('GET', '/workspace-access');
    // An empty list is valid, a missing one isn't: a malformed reply must not pass for an account
    // that may see nothing.
    const areIds = (ids: unknown): ids is string[] =>
      Array.isArray(ids) && ids.every((id) => typeof id === 'string');
    if (!areIds(workspaces) || !areIds(teams)) throw new Error('workspace_access_invalid');
    return { workspaces, teams };
  }

  async listMyWorkspaces(): Promise<unknown[]> {
    const { workspaces } = await this.#read('/workspaces');
    return (workspaces ?? []) as unknown[];
  }

  async workspaceDetails(workspaceId: string): Promise<Reply> {
    return this.#read(`/workspaces/${encodeURIComponent(workspaceId)}`);
  }

  /** Several screens ask at once: they share one request. */
  listWorkspaceInvites(): Promise<Reply> {
    // Without an account nothing is shared, and each call sends its own request.
    const account = currentAccount();
    const running = account && this.#invitations.get(account);
    if (running) return running;
    const reading = this.#readManagementV2()
      .then((v2) => this.#request('GET', v2 ? '/api/v2/invitations' : '/workspace-invites'))
      .finally(() => {
        // Removes only its own entry. If a change has dropped this read and a newer one has begun
        // since, the newer one must stay.
        if (account && this.#invitations.get(account) === reading) this.#invitations.delete(account);
      });
    // Nothing is awaited before this, so two callers at the same moment can't both start a
    // request.
    if (account) this.#invitations.set(account, reading);
    return reading;
  }

  async workspaceAction(
    workspaceId: string,
    action: WorkspaceAction,
    input: WorkspaceActionInput,
  ): Promise<Reply> {
    this.invalidateWorkspaceInvites();
    try {
      // Never from memory, and never again in the other version: the change would be made twice.
      const mutation = (await this.#managementV2()) ? workspaceMutation : unversionedMutation;
      const { method, path, body } = mutation(workspaceId, action, input);
      return await this.#request(method, path, body);
    } finally {
      // Also after a failure: the cloud may have made the change though its reply got lost. A read
      // begun during the change may be outdated, too.
      this.invalidateWorkspaceInvites();
    }
  }

  async updateWorkspaceSummarySettings(
    workspaceId: string,
    operation: TeamSummarySettingsOperation,
  ): Promise<TeamSummarySettings> {
    const path = `/api/v2/workspaces/${encodeURIComponent(workspaceId)}/summary-settings`;
    const { summarySettings } = await this.#request('PATCH', path, operation);
    return summarySettings as TeamSummarySettings;
  }

  async updateSummarySettings(
    spaceId: string,
    operation: TeamSummarySettingsOperation,
  ): Promise<TeamSummarySettings> {
    const { summarySettings } = await this.#request('PATCH', `${space(spaceId)}/summary-settings`, operation);
    // A reply without settings counts as one without templates.
    return (summarySettings as TeamSummarySettings | undefined) ?? { templates: [] };
  }

  createSpace(name: string): Promise<Reply> {
    return this.#request('POST', '/spaces', { name });
  }

  /** Of a channel, whose workspace the cloud names. */
  async teamAction(spaceId: string, action: WorkspaceAction, input: WorkspaceActionInput): Promise<Reply> {
    // A channel that the cloud doesn't list, or lists without a workspace, can't be changed this
    // way and is refused below.
    const spaces = await this.listMySpaces();
    const workspaceId = spaces.find(({ id }) => id === spaceId)?.workspace_id;
    if (!workspaceId) throw new Error('workspace_update_required');
    // `space_id` comes last, so it wins over one in the input.
    return this.workspaceAction(workspaceId, action, { ...input, space_id: spaceId });
  }

  /** From the cloud itself: this device may not have heard of them yet. */
  async listMySpaces(): Promise<{ id: string; workspace_id: string | null }[]> {
    const { spaces } = await this.#request('GET', '/spaces');
    return (spaces ?? []) as { id: string; workspace_id: string | null }[];
  }

  invite(spaceId: string, email: string): Promise<Reply> {
    return this.#request('POST', `${space(spaceId)}/invites`, { email });
  }

  async revokeInvite(spaceId: string, inviteId: string): Promise<void> {
    await this.#request('DELETE', `${space(spaceId)}/invites/${encodeURIComponent(inviteId)}`);
  }

  async listSpaceInvites(spaceId: string): Promise<{ id: string; invitee_email: string }[]> {
    const { invites } = await this.#request('GET', `${space(spaceId)}/invites`);
    return (invites ?? []) as { id: string; invitee_email: string }[];
  }

  async #read(path: string): Promise<Reply> {
    // The same path serves both versions: `/workspaces` becomes `/api/v2/workspaces` in the
    // second.
    return this.#request('GET', (await this.#readManagementV2()) ? `/api/v2${path}` : path);
  }

  async #readManagementV2(): Promise<boolean> {
    const accountId = getAccountOperationContext()?.accountId;
    // Without an account id there is nothing to remember the answer under, so the cloud is asked
    // each time.
    if (!accountId) return this.#managementV2();
    const known = this.#capabilities.get(accountId);
    if (known && Date.now() - known.at < READ_CAPABILITIES_TTL_MS) return known.v2;
    const v2 = await this.#managementV2();
    // Reached only with a clear answer. After a failure nothing is remembered, and the next read
    // asks again.
    this.#capabilities.set(accountId, { v2, at: Date.now() });
    return v2;
  }

  /** Whether the cloud speaks the second version. */
  async #managementV2(): Promise<boolean> {
    const reply = await this.#send('GET', '/api/capabilities');
    // Must come before `readReply`, which would throw. A cloud that lacks this route is taken to
    // speak the first version.
    if (reply.status === 404) return false;
    const { management } = await readReply(reply);
    const { versions, unversionedWorkspaceApi } = (management ?? {}) as Reply;
    if (!Array.isArray(versions)) throw new Error('workspace_capabilities_invalid');
    // The second version wins wherever it is offered. `[3]` with the unversioned routes still on
    // gives false; `[3]` without them means that this program can't talk to the cloud.
    if (versions.includes(2)) return true;
    if (unversionedWorkspaceApi === true) return false;
    throw new Error('workspace_update_required');
  }

  async #request(method: string, path: string, body?: object): Promise<Reply> {
    return readReply(await this.#send(method, path, body));
  }

  #send(method: string, path: string, body?: object): Promise<Response> {
    return this.#auth.authenticatedFetch(
      serviceSetting('llmApiUrl') + path,
      { method, ...(body && { body: JSON.stringify(body) }) },
      { timeoutMs: REQUEST_TIMEOUT_MS, includesBody: true },
    );
  }
}

/**
 * Encoded, so that a slash in an id can't lead to another route.
 */
const space = (spaceId: string) => `/spaces/${encodeURIComponent(spaceId)}`;

async function readReply(reply: Response): Promise<Reply> {
  // Read before the status is looked at, because a refusal carries its code in the body.
  const text = await reply.text();
  if (!reply.ok) throw new Error(parseTeamspaceApiError(text, reply.status));
  // An empty success, which `JSON.parse` would throw on, becomes an empty object.
  return text === '' ? {} : JSON.parse(text);
}

/** What windows and other programs tell refusals apart by. */
export function parseTeamspaceApiError(text: string, status: number): string {
  try {
    const { code, error } = JSON.parse(text);
    // `code` goes before `error`, and an empty one is passed over:
    // `{"code":"","error":"forbidden"}` gives "forbidden". With neither, or with text that isn't
    // JSON, a 502 becomes `teamspace_request_failed_502`.
    for (const word of [code, error]) if (typeof word === 'string' && word !== '') return word;
  } catch {
    // Something on the way has answered.
  }
  return `teamspace_request_failed_${status}`;
}
