import { safeBroadcast } from '#bridge/server/events.ts';
import type { AuthService } from '#main/accounts/sign-in/auth-service.ts';
import { getAccountAuthServices } from '#main/accounts/sign-in/auth-service.ts';
import { getAccountOperationContext } from '#main/database/operation-context.ts';
import { revalidateRecordingPlayback } from '#main/database/recording-playback.ts';
import { getMeetingNotesService } from '#main/documents/registry.ts';
import type { OpenAccounts } from '#main/foundation/room.ts';
import type { SyncServices } from '#main/sync/service/sync-services.ts';
import { applyWorkspaceAccessSnapshot } from './access-snapshot.ts';
import { ACCESS_SAFETY_POLL_MS, FIRST_RETRY_MS, LONGEST_RETRY_MS } from './constants.ts';
import type { TeamspaceService } from './teamspace-service.ts';

/** What windows show of them depends on what the account may see. */
const ACCESS_TABLES = ['workspaces', 'workspace_members', 'channels', 'channel_members'];

interface Refresh {
  done: Promise<void>;
  /** The cloud's answer is on its way, or was taken in. */
  hasAsked: boolean;
  next?: Promise<void>;
}

/**
 * Lets the team spaces of every signed-in account come to this device, whether or not the account is on screen, and keeps
 * to what the cloud lets each of them see.
 */
export class WorkspaceSync {
  readonly #service: TeamspaceService;
  readonly #sync: SyncServices;
  readonly #refreshes = new Map<string, Refresh>();
  /** Accounts of which the cloud hasn't told yet whether they are in a workspace. */
  readonly #unasked = new Map<string, { timer: NodeJS.Timeout; delayMs: number }>();
  #accounts: OpenAccounts | null = null;
  #safetyTimer: NodeJS.Timeout | undefined;

  constructor(service: TeamspaceService, sync: SyncServices) {
    this.#service = service;
    this.#sync = sync;
  }

  start(accounts: OpenAccounts): void {
    this.#accounts = accounts;
    this.#safetyTimer = setInterval(() => {
      for (const accountId of signedInAccounts()) void this.refreshAccess(accountId).catch(() => {});
    }, ACCESS_SAFETY_POLL_MS);
    this.#safetyTimer.unref();
  }

  stop(): void {
    clearInterval(this.#safetyTimer);
    for (const { timer } of this.#unasked.values()) clearTimeout(timer);
    this.#unasked.clear();
    this.#accounts = null;
  }

  /** An account's notes have opened. One that is in no workspace needs nothing. */
  async join(accountId: string): Promise<void> {
    if (!this.#accounts) return;
    clearTimeout(this.#unasked.get(accountId)?.timer);
    try {
      await this.#accounts.run(accountId, () => this.#joinIfMember());
      this.#unasked.delete(accountId);
    } catch (error) {
      if (!signedInAccounts().includes(accountId) || !this.#accounts) return;
      console.warn('[Teamspaces] The cloud was not asked for workspaces:', (error as Error).message);
      // Else the account's team spaces would stay away until the next start.
      const delayMs = Math.min(
        (this.#unasked.get(accountId)?.delayMs ?? FIRST_RETRY_MS / 2) * 2,
        LONGEST_RETRY_MS,
      );
      const timer = setTimeout(() => void this.join(accountId), delayMs);
      timer.unref();
      this.#unasked.set(accountId, { timer, delayMs });
    }
  }

  /** The network is back. */
  retry(): void {
    for (const accountId of [...this.#unasked.keys()]) void this.join(accountId);
  }

  /** Of the running account. Answers whether its team spaces come. */
  async ensure(): Promise<boolean> {
    try {
      return await this.#joinIfMember();
    } catch (error) {
      console.warn('[Teamspaces] ensureSync skipped:', (error as Error).message);
      return false;
    }
  }

  /** The running account is in a workspace. */
  async activate(): Promise<boolean> {
    const result = await (await this.#sync.current()).ensureTeamspaceSync();
    if (!result.ok) console.error('[Teamspaces] sync activation failed:', result.error ?? 'unknown');
    const accountId = getAccountOperationContext()?.accountId;
    // Whoever has just left a workspace sees nothing of it any more, also while nothing syncs.
    if (accountId) await this.refreshAccess(accountId).catch(() => {});
    return result.ok;
  }

  /** Several who ask at the same moment share one answer. */
  refreshAccess(accountId: string): Promise<void> {
    const running = this.#refreshes.get(accountId);
    if (running && !running.hasAsked) return running.done;
    if (running) {
      // What the cloud answers now may be older than what this caller has heard of.
      running.next ??= running.done.catch(() => {}).then(() => this.refreshAccess(accountId));
      return running.next;
    }
    if (!this.#accounts) return Promise.resolve();
    const refresh: Refresh = { hasAsked: false, done: Promise.resolve() };
    this.#refreshes.set(accountId, refresh);
    refresh.done = this.#accounts
      .run(accountId, () => this.#refreshAccess(accountId, refresh))
      .finally(() => this.#refreshes.delete(accountId));
    return refresh.done;
  }

  async #joinIfMember(): Promise<boolean> {
    const { enabled, networkBlocked, claim } = await (await this.#sync.current()).getStatus();
    if (!enabled || networkBlocked) return false;
    const isIn = claim.status === 'claimed' || (await this.#service.listMyWorkspaces()).length > 0;
    return isIn && this.activate();
  }

  async #refreshAccess(accountId: string, refresh: Refresh): Promise<void> {
    const context = getAccountOperationContext();
    if (!context || !(context.auth as AuthService | null)?.isAuthenticated()) return;
    refresh.hasAsked = true;
    const snapshot = await this.#service.getWorkspaceAccessSnapshot();
    const hasChanged = await applyWorkspaceAccessSnapshot(context.dataStore, snapshot);
    await revalidateRecordingPlayback();
    if (hasChanged) {
      getMeetingNotesService().onStoredNoteComponentsChanged();
      safeBroadcast('desktopSync:storeChanged', { accountId, tables: ACCESS_TABLES });
    }
    const service = await this.#sync.of(accountId);
    const { connected, claim } = await service.getStatus();
    if (connected) {
      if (!hasChanged) return;
      // The streams are those that the account could see when it connected.
      await service.renewConnection();
    } else if (claim.status === 'never' && snapshot.workspaces.length + snapshot.teams.length > 0) {
      // It has joined its first workspace on another device, or its sync couldn't be set up the last time.
      await service.ensureTeamspaceSync();
    }
  }
}

function signedInAccounts(): string[] {
  const accounts = getAccountAuthServices()?.store.listAccounts() ?? [];
  return accounts.flatMap(({ user, hasSession }) => (hasSession ? [user.id] : []));
}
